// The correction of a row for the processor's 256-bit registers.
#include "filters/edges/UnsharpPasses.h"
#include "platform/Wide.h"

#ifdef __x86_64__

#include <immintrin.h>

namespace {

// 32 samples at a time. The table lies in registers, 16 entries in each: a register answers for the sizes
// that have its number in their upper half, and for others with 0.
AVX2 int Correct(const uint8_t* luma, const uint8_t* blurred, const uint8_t* table, uint8_t* to, int count) {
  __m256i parts[16];
  int used = 0;
  for (int i = 0; i < 16; ++i) {
    __m128i part = _mm_loadu_si128(reinterpret_cast<const __m128i*>(table) + i);
    parts[i] = _mm256_broadcastsi128_si256(part);
    if (!_mm_testz_si128(part, part)) used = i + 1;
  }
  int x = 0;
  for (; x + 32 <= count; x += 32) {
    __m256i own = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(luma + x));
    __m256i other = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(blurred + x));
    __m256i above = _mm256_subs_epu8(own, other), below = _mm256_subs_epu8(other, own);
    __m256i size = _mm256_or_si256(above, below), correction = _mm256_setzero_si256();
    for (int i = 0; i < used; ++i) {
      __m256i place = _mm256_xor_si256(size, _mm256_set1_epi8(static_cast<char>(i << 4)));
      place = _mm256_adds_epu8(place, _mm256_set1_epi8(0x70));  // from 16 on the sign is set
      correction = _mm256_or_si256(correction, _mm256_shuffle_epi8(parts[i], place));
    }
    __m256i isDarker = _mm256_cmpeq_epi8(above, _mm256_setzero_si256());
    __m256i result =
        _mm256_blendv_epi8(_mm256_adds_epu8(own, correction), _mm256_subs_epu8(own, correction), isDarker);
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to + x), result);
  }
  return x;
}

}  // namespace

int CorrectRowWide(const uint8_t* luma, const uint8_t* blurred, const uint8_t* table, uint8_t* to,
                   int count) {
  return HasAvx2() ? Correct(luma, blurred, table, to, count) : 0;
}

#else

int CorrectRowWide(const uint8_t*, const uint8_t*, const uint8_t*, uint8_t*, int) { return 0; }

#endif
