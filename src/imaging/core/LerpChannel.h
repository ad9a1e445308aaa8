// Mixes one channel value into another.
#pragma once

#include "platform/Types.h"

// A weight of 0 answers b, one of 256 answers a.
inline uint8_t LerpChannel8(uint8_t a, uint8_t b, int weight) {
  return static_cast<uint8_t>(((a - b) * weight >> 8) + b);
}

// The same with weights up to 65536.
inline WORD LerpChannel16(WORD a, WORD b, int weight) {
  return static_cast<WORD>((int64_t{a - b} * weight >> 16) + b);
}
