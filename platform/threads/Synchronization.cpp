#include "platform/threads/Synchronization.h"

#include "platform/threads/Threads.h"
#include "platform/threads/Waitable.h"

namespace platform {
namespace {

class Semaphore : public Waitable {
 public:
  Semaphore(LONG count, LONG maximum) : m_count(count), m_maximum(maximum) {}

  bool Release(LONG count, LONG* previous) {
    std::lock_guard guard(m_lock);
    if (count > m_maximum - m_count) return false;
    if (previous) *previous = m_count;
    m_count += count;
    m_changed.notify_all();
    return true;
  }

 private:
  bool TryTake() override { return m_count > 0 && m_count--; }

  LONG m_count;
  const LONG m_maximum;
};

}  // namespace

bool Waitable::Wait(DWORD milliseconds) {
  std::unique_lock lock(m_lock);
  auto taken = [this] { return TryTake(); };
  if (milliseconds != INFINITE)
    return m_changed.wait_for(lock, std::chrono::milliseconds(milliseconds), taken);
  m_changed.wait(lock, taken);
  return true;
}

}  // namespace platform

HANDLE CreateSemaphoreW(void*, LONG initialCount, LONG maximumCount, const char16_t* name) {
  if (name) return platform::Fail(ERROR_NOT_SUPPORTED, HANDLE{});
  if (initialCount < 0 || maximumCount <= 0 || initialCount > maximumCount)
    return platform::Fail(ERROR_INVALID_PARAMETER, HANDLE{});
  return platform::NewHandle(std::make_shared<platform::Semaphore>(initialCount, maximumCount));
}

BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previousCount) {
  auto object = platform::FromHandle<platform::Semaphore>(semaphore);
  if (!object) return FALSE;
  if (count <= 0) return platform::Fail(ERROR_INVALID_PARAMETER, FALSE);
  if (!object->Release(count, previousCount)) return platform::Fail(ERROR_TOO_MANY_POSTS, FALSE);
  return TRUE;
}

DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds) {
  auto waitable = platform::FromHandle<platform::Waitable>(object);
  if (!waitable) return WAIT_FAILED;
  if (!waitable->Wait(milliseconds)) return WAIT_TIMEOUT;
  // Who waited for a thread may count on it.
  platform::UnloadLeftModules(__builtin_return_address(0));
  return WAIT_OBJECT_0;
}
