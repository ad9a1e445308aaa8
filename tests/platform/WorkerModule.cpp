// A module with work for threads.
#include <atomic>

#include "platform/threads/Synchronization.h"
#include "platform/threads/ThreadPool.h"

extern "C" unsigned WaitForLeave(void* leave) {
  WaitForSingleObject(leave, INFINITE);
  return 0;
}

extern "C" int SumInParallel(int count) {
  std::atomic<int> next = 0, sum = 0;
  platform::ShareWork(8, [&](int) {
    for (int i = next++; i < count; i = next++) sum += i;
  });
  return sum;
}
