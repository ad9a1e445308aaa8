/*
 * Converts 24-bit rows to 32 bits or to grey with AVX2. Both loops begin with Spread, which gives
 * each pixel four bytes; one then fills the fourth, the other weighs the three channels into one
 * value. The exported functions ask for AVX2 before they enter such code, and the pixels beyond
 * the answered count are left to the caller.
 */
#include "imaging/conversion/WideRows.h"
#include "platform/Wide.h"

#ifdef __x86_64__

#include <immintrin.h>

namespace {

// Eight pixels of three bytes, each spread to four with an empty one behind. Reads 28 bytes.
AVX2 inline __m256i Spread(const uint8_t* from) {
  const __m256i kPlaces = _mm256_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1,  //
                                           0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1);
  // The shuffle can't cross the 128-bit halves, so each half loads its own four pixels: 12 bytes
  // of use out of 16. A place of -1 gives 0.
  __m128i low = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
  __m128i high = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + 12));
  return _mm256_shuffle_epi8(_mm256_set_m128i(high, low), kPlaces);
}

AVX2 int To32(const uint8_t* from, uint8_t* to, int width) {
  const __m256i kOpaque = _mm256_set1_epi32(static_cast<int>(0xFF000000));
  int x = 0;
  // The last group reads beyond its own pixels.
  for (; x + 10 <= width; x += 8)
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to + 4 * x),
                        _mm256_or_si256(Spread(from + 3 * x), kOpaque));
  // A width of 17 answers 8: a second group would read up to byte 24 + 28 = 52 of a row that has
  // 51.
  return x;
}

AVX2 inline __m256i Greys(const uint8_t* from) {
  // Blue 117, green 601 and red 306 add up to 1024, which the shift by 10 takes out again, so
  // white stays 255.
  const __m256i kShares = _mm256_set1_epi64x(306LL << 32 | 601 << 16 | 117),
                kNothing = _mm256_setzero_si256();
  __m256i pixels = Spread(from);
  __m256i first = _mm256_madd_epi16(_mm256_unpacklo_epi8(pixels, kNothing), kShares);
  __m256i second = _mm256_madd_epi16(_mm256_unpackhi_epi8(pixels, kNothing), kShares);
  // The horizontal sum adds red to blue and green, and brings the eight pixels back in order.
  return _mm256_srli_epi32(_mm256_hadd_epi32(first, second), 10);
}

AVX2 int ToGrey(const uint8_t* from, uint8_t* to, int width) {
  // After packing, the groups of four start at pixels 0, 8, 16, 24, then 4, 12, 20, 28.
  const __m256i kOrder = _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7);
  int x = 0;
  for (; x + 34 <= width; x += 32) {
    const uint8_t* pixels = from + 3 * x;
    __m256i left = _mm256_packus_epi32(Greys(pixels), Greys(pixels + 24));
    __m256i right = _mm256_packus_epi32(Greys(pixels + 48), Greys(pixels + 72));
    // Packing works in halves, which are put in order at the end.
    __m256i greys = _mm256_permutevar8x32_epi32(_mm256_packus_epi16(left, right), kOrder);
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to + x), greys);
  }
  // The last Spread of a group reads to byte 72 + 28 = 100, which takes 34 pixels.
  return x;
}

}  // namespace

int Convert24To32Wide(const uint8_t* from, uint8_t* to, int width) {
  return HasAvx2() ? To32(from, to, width) : 0;
}
int Convert24ToGrey8Wide(const uint8_t* from, uint8_t* to, int width) {
  return HasAvx2() ? ToGrey(from, to, width) : 0;
}

#else

int Convert24To32Wide(const uint8_t*, uint8_t*, int) { return 0; }
int Convert24ToGrey8Wide(const uint8_t*, uint8_t*, int) { return 0; }

#endif
