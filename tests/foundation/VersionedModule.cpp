// A module that tells its version.
#include <cstdint>

extern "C" int32_t DllGetVersion(uint32_t* info) {
  if (info[0] != 20) return -1;
  info[1] = 6;
  info[2] = 10;
  return 0;
}
