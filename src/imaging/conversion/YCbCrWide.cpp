// Brightness and colours of 32 pixels at a time. The results are those of the plain form, bit by bit.
#include "imaging/conversion/WideRows.h"
#include "platform/Wide.h"

#ifdef __x86_64__

#include <immintrin.h>

namespace {

// 16 pixels are three blocks of 16 bytes. `apart` has the places of a channel's bytes in each of them, and
// `together` the places of a block's bytes in each channel; the sign keeps others out.
struct Places {
  // Pick uses aligned loads, so each run of 16 places has to begin on a 16-byte boundary.
  alignas(16) int8_t apart[3][3][16], together[3][3][16];
};
constexpr Places kPlaces = [] {
  Places places = {};
  for (int channel = 0; channel < 3; ++channel) {
    for (int block = 0; block < 3; ++block) {
      for (int i = 0; i < 16; ++i) {
        // The red of pixel 5 is byte 17, at place 1 of block 1. For channel 2 and i 5, `from` is 1
        // in block 1, but 17 and -15 in the others, which become -1. Back again, block 1 with i 1
        // is place 17: channel 2, pixel 5.
        int from = 3 * i + channel - 16 * block, place = 16 * block + i;
        places.apart[channel][block][i] = static_cast<int8_t>(from >= 0 && from < 16 ? from : -1);
        places.together[block][channel][i] = static_cast<int8_t>(place % 3 == channel ? place / 3 : -1);
      }
    }
  }
  return places;
}();

AVX2 inline __m256i Load(const uint8_t* from) {
  return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(from));
}
AVX2 inline void Store(uint8_t* to, __m256i bytes) {
  _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), bytes);
}

// Gathers bytes from three registers. Both halves use the same places, and each place is filled
// from one register while the others give 0 there, so that or joins them. It serves both
// directions, depending on the table.
AVX2 inline __m256i Pick(const __m256i (&from)[3], const int8_t (&places)[3][16]) {
  __m256i picked[3];
  for (int i = 0; i < 3; ++i) {
    __m128i half = _mm_load_si128(reinterpret_cast<const __m128i*>(places[i]));
    picked[i] = _mm256_shuffle_epi8(from[i], _mm256_broadcastsi128_si256(half));
  }
  return _mm256_or_si256(_mm256_or_si256(picked[0], picked[1]), picked[2]);
}

// The factors of two channels that stand side by side.
AVX2 inline __m256i Pair(int first, int second) {
  // Without the cast to 16 bits, the sign of a negative first factor would spread over the second.
  return _mm256_set1_epi32(
      static_cast<int>(static_cast<uint32_t>(second) << 16 | static_cast<uint16_t>(first)));
}

// Sums of channels by their factors, in 1 << 14.
struct Shares {
  // The second factor of blueHalf meets a constant 1 and so adds the rounding term within the same
  // multiplication.
  __m256i redGreen, blueHalf;
};
AVX2 inline __m256i Sum(__m256i redGreen, __m256i blueOne, const Shares& shares) {
  __m256i sum = _mm256_add_epi32(_mm256_madd_epi16(redGreen, shares.redGreen),
                                 _mm256_madd_epi16(blueOne, shares.blueHalf));
  // The shift keeps the sign, as sums of colours can be negative.
  return _mm256_srai_epi32(sum, 14);
}

// Bytes of both side by side, as words; packing puts them back in order.
AVX2 inline void PairUp(__m256i a, __m256i b, __m256i (&pairs)[4]) {
  // Each result has the pairs of eight pixels, four in each half, since unpacking stays within the
  // halves. PackSigned packs within them as well, so the order returns without a permutation.
  const __m256i kNothing = _mm256_setzero_si256();
  __m256i low = _mm256_unpacklo_epi8(a, b), high = _mm256_unpackhi_epi8(a, b);
  pairs[0] = _mm256_unpacklo_epi8(low, kNothing), pairs[1] = _mm256_unpackhi_epi8(low, kNothing);
  pairs[2] = _mm256_unpacklo_epi8(high, kNothing), pairs[3] = _mm256_unpackhi_epi8(high, kNothing);
}
AVX2 inline __m256i PackSigned(const __m256i (&sums)[4]) {
  return _mm256_packs_epi16(_mm256_packs_epi32(sums[0], sums[1]), _mm256_packs_epi32(sums[2], sums[3]));
}

AVX2 int Split(const uint8_t* row, uint8_t* y, uint8_t* cb, uint8_t* cr, int width) {
  // The same factors as in the plain form, with 8192 as the rounding half for brightness and 8191
  // for the colours. The middle is left out because 128 << 14 doesn't fit a 16-bit factor. Adding
  // 128 after the shift gives the same result, as it is a whole multiple of the divisor.
  const Shares kLuma = {Pair(4899, 9617), Pair(1868, 8192)};
  const Shares kBlue = {Pair(-2765, -5427), Pair(8192, 8191)};
  const Shares kRed = {Pair(8192, -6860), Pair(-1332, 8191)};
  // Flipping the top bit adds 128 to a signed byte: -128 becomes 0, 0 becomes 128 and 127 becomes
  // 255.
  const __m256i kMiddle = _mm256_set1_epi8(-128);
  int x = 0;
  for (; x + 32 <= width; x += 32) {
    __m256i blocks[3], channels[3];
    for (int i = 0; i < 3; ++i) {
      const auto* from = reinterpret_cast<const __m128i*>(row + 3 * x) + i;
      // The low half holds a block of pixels 0 to 15 and the high half the matching block of
      // pixels 16 to 31, three blocks later. That is why one table of places serves both.
      blocks[i] = _mm256_set_m128i(_mm_loadu_si128(from + 3), _mm_loadu_si128(from));
    }
    for (int i = 0; i < 3; ++i) channels[i] = Pick(blocks, kPlaces.apart[i]);

    __m256i redGreen[4], blueOne[4], luma[4], blue[4], red[4];
    // Channels are in memory order, so 2 is red and 0 is blue.
    PairUp(channels[2], channels[1], redGreen);
    PairUp(channels[0], _mm256_set1_epi8(1), blueOne);
    for (int i = 0; i < 4; ++i) {
      luma[i] = Sum(redGreen[i], blueOne[i], kLuma);
      blue[i] = Sum(redGreen[i], blueOne[i], kBlue);
      red[i] = Sum(redGreen[i], blueOne[i], kRed);
    }
    // Colours lie around 0 until here.
    Store(y + x,
          _mm256_packus_epi16(_mm256_packs_epi32(luma[0], luma[1]), _mm256_packs_epi32(luma[2], luma[3])));
    Store(cb + x, _mm256_xor_si256(PackSigned(blue), kMiddle));
    Store(cr + x, _mm256_xor_si256(PackSigned(red), kMiddle));
  }
  // 100 pixels answer 96; a group reads exactly its 96 bytes, so a full last group needs no spare
  // pixels.
  return x;
}

// Doubles the colour, since this multiplication rounds at 15 bits.
AVX2 inline __m256i Scale(__m256i color, short factor) {
  // The instruction computes (a * b + (1 << 14)) >> 15. With a doubled colour that equals (color *
  // factor + (1 << 13)) >> 14, the plain rounding: 127 and 22970 give 178 either way.
  return _mm256_mulhrs_epi16(_mm256_add_epi16(color, color), _mm256_set1_epi16(factor));
}
AVX2 inline __m256i GetGreen(__m256i colors) {
  // Both products are added before rounding, as in the plain form. Rounding each by Scale could
  // differ by one, so this sum takes 32 bits.
  __m256i sum = _mm256_madd_epi16(colors, Pair(-5638, -11700));
  return _mm256_srai_epi32(_mm256_add_epi32(sum, _mm256_set1_epi32(1 << 13)), 14);
}

// Brightness and colours of 16 pixels, in words; the colours lie around 0.
AVX2 inline void Join(__m256i y, __m256i cb, __m256i cr, __m256i (&bgr)[3]) {
  // The pairs are unpacked and packed within the same halves, which keeps the pixels in order. The
  // sums below can leave the range of a byte but not of a word; the caller cuts them.
  __m256i greens =
      _mm256_packs_epi32(GetGreen(_mm256_unpacklo_epi16(cb, cr)), GetGreen(_mm256_unpackhi_epi16(cb, cr)));
  bgr[0] = _mm256_add_epi16(y, Scale(cb, 29032));
  bgr[1] = _mm256_add_epi16(y, greens);
  bgr[2] = _mm256_add_epi16(y, Scale(cr, 22970));
}

AVX2 int Join(const uint8_t* y, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int width) {
  const __m256i kNothing = _mm256_setzero_si256(), kMiddle = _mm256_set1_epi16(128);
  int x = 0;
  for (; x + 32 <= width; x += 32) {
    __m256i lumas = Load(y + x), blues = Load(cb + x), reds = Load(cr + x), low[3], high[3], channels[3];
    Join(_mm256_unpacklo_epi8(lumas, kNothing),
         _mm256_sub_epi16(_mm256_unpacklo_epi8(blues, kNothing), kMiddle),
         _mm256_sub_epi16(_mm256_unpacklo_epi8(reds, kNothing), kMiddle), low);
    Join(_mm256_unpackhi_epi8(lumas, kNothing),
         _mm256_sub_epi16(_mm256_unpackhi_epi8(blues, kNothing), kMiddle),
         _mm256_sub_epi16(_mm256_unpackhi_epi8(reds, kNothing), kMiddle), high);
    // Packing with unsigned saturation is the clamp to 0 and 255, and it undoes the unpacking of
    // low and high.
    for (int i = 0; i < 3; ++i) channels[i] = _mm256_packus_epi16(low[i], high[i]);
    for (int i = 0; i < 3; ++i) {
      auto* to = reinterpret_cast<__m128i*>(row + 3 * x) + i;
      // One register holds block i of the first 16 pixels and of the second, which therefore go
      // three blocks apart.
      __m256i block = Pick(channels, kPlaces.together[i]);
      _mm_storeu_si128(to, _mm256_castsi256_si128(block));
      _mm_storeu_si128(to + 3, _mm256_extracti128_si256(block, 1));
    }
  }
  return x;
}

// Extends with zeros, so that words above 32767 don't turn negative.
AVX2 inline __m256i LoadWords(const WORD* from) {
  return _mm256_cvtepu16_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(from)));
}
AVX2 inline __m256i ScaleWide(__m256i color, int factor) {
  // A 16-bit colour doubled would no longer fit the word that Scale works on. Here the largest
  // product, 29032 * 32768, stays below 1 << 31.
  return _mm256_mullo_epi32(color, _mm256_set1_epi32(factor));
}
// Brightness and a share of colours that is still in 1 << 14.
AVX2 inline __m256i AddShare(__m256i y, __m256i share) {
  return _mm256_add_epi32(y, _mm256_srai_epi32(_mm256_add_epi32(share, _mm256_set1_epi32(1 << 13)), 14));
}

AVX2 int Join(const WORD* y, const WORD* cb, const WORD* cr, const WORD* from, WORD* row, int width) {
  const __m256i kMiddle = _mm256_set1_epi32(32768);
  int x = 0;
  for (; x + 8 <= width; x += 8) {
    __m256i luma = LoadWords(y + x);
    __m256i blue = _mm256_sub_epi32(LoadWords(cb + x), kMiddle);
    __m256i red = _mm256_sub_epi32(LoadWords(cr + x), kMiddle);
    __m256i green = AddShare(luma, _mm256_add_epi32(ScaleWide(blue, -5638), ScaleWide(red, -11700)));
    // In each half the reds of four pixels, then their blues; and their greens beside them.
    __m256i redBlue =
        _mm256_packus_epi32(AddShare(luma, ScaleWide(red, 22970)), AddShare(luma, ScaleWide(blue, 29032)));
    // The saturation clamps to 0 and 65535. The zeros packed behind the greens end up as the
    // fourth channel, ready to take the alpha.
    __m256i greens = _mm256_packus_epi32(green, _mm256_setzero_si256());
    __m256i redGreen = _mm256_unpacklo_epi16(redBlue, greens);
    __m256i blueNone = _mm256_unpackhi_epi16(redBlue, greens);
    // `low` now has pixels 0 and 1 in one half and 4 and 5 in the other, `high` has 2, 3 and 6, 7.
    // The permutations below pick the first halves for pixels 0 to 3 and the second ones for 4 to
    // 7.
    __m256i low = _mm256_unpacklo_epi32(redGreen, blueNone), high = _mm256_unpackhi_epi32(redGreen, blueNone);
    const __m256i kAlpha = _mm256_set1_epi64x(static_cast<int64_t>(uint64_t{0xFFFF} << 48));
    const auto* old = reinterpret_cast<const __m256i*>(from + 4 * x);
    // Both old halves of the group are read before the first store, which would overwrite them
    // when `from` is the row itself.
    __m256i oldFirst = _mm256_and_si256(_mm256_loadu_si256(old), kAlpha);
    __m256i oldSecond = _mm256_and_si256(_mm256_loadu_si256(old + 1), kAlpha);
    auto* to = reinterpret_cast<__m256i*>(row + 4 * x);
    _mm256_storeu_si256(to, _mm256_or_si256(_mm256_permute2x128_si256(low, high, 0x20), oldFirst));
    _mm256_storeu_si256(to + 1, _mm256_or_si256(_mm256_permute2x128_si256(low, high, 0x31), oldSecond));
  }
  return x;
}

}  // namespace

// The check has to come before the call: a processor without AVX2 can't run the code behind it.
int Split24ToYCbCrWide(const uint8_t* row, uint8_t* y, uint8_t* cb, uint8_t* cr, int width) {
  return HasAvx2() ? Split(row, y, cb, cr, width) : 0;
}
int JoinYCbCrTo24Wide(const uint8_t* y, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int width) {
  return HasAvx2() ? Join(y, cb, cr, row, width) : 0;
}
int JoinYCbCrTo64Wide(const WORD* y, const WORD* cb, const WORD* cr, const WORD* from, WORD* row, int width) {
  return HasAvx2() ? Join(y, cb, cr, from, row, width) : 0;
}

#else

// Answering 0 leaves whole rows to the plain loops.
int Split24ToYCbCrWide(const uint8_t*, uint8_t*, uint8_t*, uint8_t*, int) { return 0; }
int JoinYCbCrTo24Wide(const uint8_t*, const uint8_t*, const uint8_t*, uint8_t*, int) { return 0; }
int JoinYCbCrTo64Wide(const WORD*, const WORD*, const WORD*, const WORD*, WORD*, int) { return 0; }

#endif
