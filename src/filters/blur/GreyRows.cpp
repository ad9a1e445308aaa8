/*
 * Mixes two rows of grey samples by weight, with one template behind the versions for 8 and 16
 * bits.
 */
#include "filters/blur/GreyRows.h"

#include "platform/Wide.h"

template <class Sample>
[[gnu::always_inline]] inline void Mix(const Sample* from, Sample* to, int count, uint32_t weight) {
  // Both weights add up to 65536, and 32768 rounds to the nearest. The largest 16-bit sum, 65535 *
  // 65536 + 32768, still fits 32 bits.
  uint32_t rest = 65536 - weight;
  for (int x = 0; x < count; ++x)
    to[x] = static_cast<Sample>((to[x] * weight + from[x] * rest + 32768) >> 16);
}

WIDE void MixRow(const uint8_t* from, uint8_t* to, int count, uint32_t weight) {
  Mix(from, to, count, weight);
}
WIDE void MixRow(const WORD* from, WORD* to, int count, uint32_t weight) { Mix(from, to, count, weight); }
