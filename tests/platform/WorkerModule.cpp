// A module with work for threads.
#include "platform/threads/Synchronization.h"

extern "C" unsigned WaitForLeave(void* leave) {
  WaitForSingleObject(leave, INFINITE);
  return 0;
}

extern "C" int SumInParallel(int count) {
  int sum = 0;
#ifdef _OPENMP
#pragma omp parallel for reduction(+ : sum)
#endif
  for (int i = 0; i < count; ++i) sum += i;
  return sum;
}
