// A semaphore of the platform that closes itself.
#pragma once

#include "platform/Handles.h"
#include "platform/threads/Synchronization.h"

class ThreadSemaphore {
 public:
  explicit ThreadSemaphore(LONG initialCount = 0, LONG maximumCount = 1)
      : m_hSemaphore(CreateSemaphoreW(nullptr, initialCount, maximumCount, nullptr)) {}
  ~ThreadSemaphore() { CloseHandle(m_hSemaphore); }
  ThreadSemaphore(const ThreadSemaphore&) = delete;
  ThreadSemaphore& operator=(const ThreadSemaphore&) = delete;

  bool Wait() { return WaitTimeout(INFINITE); }
  // Whether the semaphore was signalled in time.
  bool WaitTimeout(DWORD milliseconds) {
    return WaitForSingleObject(m_hSemaphore, milliseconds) == WAIT_OBJECT_0;
  }
  bool Release() { return ReleaseSemaphore(m_hSemaphore, 1, nullptr); }

  // So that the standard guards can hold it.
  void lock() { Wait(); }
  void unlock() { Release(); }

 private:
  HANDLE m_hSemaphore;
};
