// What WaitForSingleObject can wait for.
#pragma once

#include <condition_variable>
#include <mutex>

#include "platform/Handles.h"

namespace platform {

class Waitable : public Object {
 public:
  bool IsKernelObject() const override { return true; }

  // Whether the object was signalled before the time ran out.
  bool Wait(DWORD milliseconds);

 protected:
  // Asked under the lock: whether a wait may end now. A semaphore gives one of its counts away here.
  virtual bool TryTake() = 0;

  std::mutex m_lock;
  std::condition_variable m_changed;
};

}  // namespace platform
