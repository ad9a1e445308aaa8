// A module with nothing but the start routine of a thread.
#include "platform/Synchronization.h"

extern "C" unsigned WaitForLeave(void* leave) {
  WaitForSingleObject(leave, INFINITE);
  return 0;
}
