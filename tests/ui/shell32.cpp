#include "platform/Types.h"

namespace {

// One list, in block 1234 of process 5678.
WORD s_list[] = {4, 7, 0};
int s_blocks = 1;

}  // namespace

extern "C" {
void* ordinal521(HANDLE block, DWORD process) {
  bool isThere = s_blocks > 0 && reinterpret_cast<uintptr_t>(block) == 1234 && process == 5678;
  return isThere ? s_list : nullptr;
}
BOOL ordinal522(void* list) { return list == s_list; }
BOOL ordinal523(HANDLE, DWORD) { return s_blocks-- > 0; }
}
