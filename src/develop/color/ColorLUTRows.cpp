#include "develop/color/ColorLUTRows.h"

#include <cassert>

#include "platform/Wide.h"

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

Bgr24 MapPixel(const CColorLUT& table, Bgr24 pixel) {
  const auto widen = [](int level) { return static_cast<uint16_t>(level * 256 + 127); };
  uint16_t values[] = {widen(pixel.red), widen(pixel.green), widen(pixel.blue)};
  table.Evaluate(values, values);
  const auto narrow = [](uint16_t value) { return static_cast<uint8_t>(value >> 8); };
  return {narrow(values[2]), narrow(values[1]), narrow(values[0])};
}
Rgba64 MapPixel(const CColorLUT& table, Rgba64 pixel) {
  table.Evaluate(&pixel.red, &pixel.red);
  return pixel;
}

#ifdef __x86_64__

using Nodes = std::vector<std::array<uint32_t, 4>>;

AVX2_INLINE void Store(uint32_t* to, __m256i values) {
  _mm256_store_si256(reinterpret_cast<__m256i*>(to), values);
}

// The colours at a node of each of two pixels.
AVX2_INLINE __m256i LoadNodes(const Nodes& nodes, uint32_t first, uint32_t second) {
  return _mm256_set_m128i(_mm_load_si128(reinterpret_cast<const __m128i*>(&nodes[second])),
                          _mm_load_si128(reinterpret_cast<const __m128i*>(&nodes[first])));
}

// How often 65535 goes into numbers below 2^32 - 2^16.
AVX2_INLINE __m256i DivideBy65535(__m256i numbers) {
  const __m256i more = _mm256_add_epi32(numbers, _mm256_srli_epi32(numbers, 16));
  return _mm256_srli_epi32(_mm256_add_epi32(more, _mm256_set1_epi32(1)), 16);
}

AVX2_INLINE __m128i Load(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }
AVX2_INLINE void Store(void* to, __m128i values) { _mm_storeu_si128(static_cast<__m128i*>(to), values); }

// Eight pixels as levels of 16 bits: blue, green and red.
AVX2_INLINE void LoadLevels(const Bgr24* from, __m256i levels[3]) {
  const __m256i kSpread = _mm256_setr_epi8(-1, 0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11,  //
                                           -1, 0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11);
  const __m256i pixels = _mm256_shuffle_epi8(_mm256_set_m128i(Load(from + 4), Load(from)), kSpread);
  for (int i = 0; i < 3; ++i)
    levels[i] = _mm256_or_si256(_mm256_and_si256(_mm256_srli_epi32(pixels, 8 * i), _mm256_set1_epi32(0xFF00)),
                                _mm256_set1_epi32(127));
}
// Takes the same half of each 64-bit pixel out of both registers.
template <int half>
AVX2_INLINE __m256i TakeHalves(__m256 first, __m256 second) {
  const __m256 pairs = _mm256_shuffle_ps(first, second, half == 0 ? 0x88 : 0xDD);  // of each in turn
  return _mm256_permute4x64_epi64(_mm256_castps_si256(pairs), 0xD8);
}
AVX2_INLINE void LoadLevels(const Rgba64* from, __m256i levels[3]) {
  const __m256 first = _mm256_loadu_ps(reinterpret_cast<const float*>(from)),
               second = _mm256_loadu_ps(reinterpret_cast<const float*>(from + 4));
  const __m256i redGreen = TakeHalves<0>(first, second), blueAlpha = TakeHalves<1>(first, second);
  levels[0] = _mm256_and_si256(blueAlpha, _mm256_set1_epi32(0xFFFF));
  levels[1] = _mm256_srli_epi32(redGreen, 16);
  levels[2] = _mm256_and_si256(redGreen, _mm256_set1_epi32(0xFFFF));
}

// `colors[i]` has the 16-bit colours of pixels i and i + 4.
AVX2_INLINE void StorePixels(const __m256i colors[4], const Bgr24*, Bgr24* to) {
  const __m128i kTogether = _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1);
  __m256i bytes[4];
  for (int i = 0; i < 4; ++i) bytes[i] = _mm256_srli_epi32(colors[i], 8);
  const __m256i packed =
      _mm256_packus_epi16(_mm256_packus_epi32(bytes[0], bytes[1]), _mm256_packus_epi32(bytes[2], bytes[3]));
  const __m128i low = _mm_shuffle_epi8(_mm256_castsi256_si128(packed), kTogether),
                high = _mm_shuffle_epi8(_mm256_extracti128_si256(packed, 1), kTogether);
  uint8_t* result = &to->blue;
  Store(result, _mm_or_si128(low, _mm_slli_si128(high, 12)));
  _mm_storel_epi64(reinterpret_cast<__m128i*>(result + 16), _mm_srli_si128(high, 4));
}
AVX2_INLINE void StorePixels(const __m256i colors[4], const Rgba64* from, Rgba64* to) {
  for (int i = 0; i < 4; i += 2) {
    __m256i words = _mm256_packus_epi32(colors[i], colors[i + 1]);  // blue, green, red and nothing
    words = _mm256_shufflehi_epi16(_mm256_shufflelo_epi16(words, 0xC6), 0xC6);
    Store(to + i, _mm_blend_epi16(_mm256_castsi256_si128(words), Load(from + i), 0x88));
    Store(to + i + 4, _mm_blend_epi16(_mm256_extracti128_si256(words, 1), Load(from + i + 4), 0x88));
  }
}

// Eight pixels at a time, with the sums of the plain form: the shares of the way through a cell are sorted
// for all of them at once, then each pixel weighs its four corners.
template <class Pixel>
AVX2 int MapWide(const InterpolationParams<uint16_t>& params, const Nodes& nodes, const Pixel* from,
                 Pixel* to, int count) {
  const __m256i kLow = _mm256_set1_epi32(0xFFFF), kHalf = _mm256_set1_epi32(32767);
  const int read = sizeof(Pixel) == 3 ? 10 : 8;  // bytes are read four behind their pixels
  int x = 0;
  for (; x + read <= count; x += 8) {
    __m256i levels[3];
    LoadLevels(from + x, levels);
    __m256i lowest = _mm256_setzero_si256();
    __m256i ways[3];               // for each input the share, and below it the step to the next node
    for (int i = 0; i < 3; ++i) {  // blue first
      const __m256i scaled =
          _mm256_mullo_epi32(levels[i], _mm256_set1_epi32(static_cast<int>(params.domain[2 - i])));
      const __m256i place = _mm256_add_epi32(scaled, DivideBy65535(_mm256_add_epi32(scaled, kHalf)));
      const __m256i stride = _mm256_set1_epi32(static_cast<int>(params.stride[i] / 3));
      lowest = _mm256_add_epi32(lowest, _mm256_mullo_epi32(_mm256_srli_epi32(place, 16), stride));
      ways[i] = _mm256_or_si256(_mm256_slli_epi32(place, 16), stride);
    }
    const __m256i more = _mm256_max_epu32(ways[0], ways[1]), less = _mm256_min_epu32(ways[0], ways[1]),
                  rest = _mm256_min_epu32(more, ways[2]);
    const __m256i first = _mm256_max_epu32(more, ways[2]), second = _mm256_max_epu32(less, rest),
                  third = _mm256_min_epu32(less, rest);
    alignas(32) uint32_t corners[4][8];
    Store(corners[0], lowest);
    Store(corners[1], lowest = _mm256_add_epi32(lowest, _mm256_and_si256(first, kLow)));
    Store(corners[2], lowest = _mm256_add_epi32(lowest, _mm256_and_si256(second, kLow)));
    Store(corners[3], _mm256_add_epi32(lowest, _mm256_and_si256(third, kLow)));
    const __m256i shares[3] = {_mm256_srli_epi32(first, 16), _mm256_srli_epi32(second, 16),
                               _mm256_srli_epi32(third, 16)};
    __m256i mapped[4];  // of pixels i and i + 4
    for (int i = 0; i < 4; ++i) {
      const __m256i both = _mm256_setr_epi32(i, i, i, i, i + 4, i + 4, i + 4, i + 4);
      __m256i corner = LoadNodes(nodes, corners[0][i], corners[0][i + 4]);
      // The lowest corner 65535 times, and the sum of the differences.
      const __m256i start = _mm256_sub_epi32(_mm256_slli_epi32(corner, 16), corner);
      __m256i sum = start;
      for (int k = 0; k < 3; ++k) {
        const __m256i next = LoadNodes(nodes, corners[k + 1][i], corners[k + 1][i + 4]);
        sum = _mm256_add_epi32(sum, _mm256_mullo_epi32(_mm256_sub_epi32(next, corner),
                                                       _mm256_permutevar8x32_epi32(shares[k], both)));
        corner = next;
      }
      // Half goes up, and on the way down so does one more.
      const __m256i isUp = _mm256_cmpeq_epi32(_mm256_max_epu32(sum, start), sum);
      sum = _mm256_add_epi32(_mm256_add_epi32(sum, _mm256_set1_epi32(32768)), isUp);
      mapped[i] = DivideBy65535(sum);
    }
    StorePixels(mapped, from + x, to + x);
  }
  return x;
}

#endif

}  // namespace

ColorLUTRows::ColorLUTRows(const CColorLUT& table) : m_table(table) {
  assert(table.GetParams().inputs == 3 && table.GetParams().outputs == 3);
#ifdef __x86_64__
  const InterpolationParams<uint16_t>& params = table.GetParams();
  // Steps are counted in 16 bits.
  const size_t count = size_t{params.points[0]} * params.points[1] * params.points[2];
  const bool hasSteps = params.domain[0] > 0 && params.domain[1] > 0 && params.domain[2] > 0;
  if (!HasAvx2() || !hasSteps || count > 65536) return;
  // At the last node the next ones are read, too, though they don't count.
  m_nodes.resize(count + size_t{params.points[1]} * params.points[2] + params.points[2] + 1);
  for (size_t i = 0; i < count; ++i)
    m_nodes[i] = {params.table[3 * i + 2], params.table[3 * i + 1], params.table[3 * i], 0};
#endif
}

template <class Pixel>
void ColorLUTRows::MapPixels(const Pixel* from, Pixel* to, int count) const {
  int x = 0;
#ifdef __x86_64__
  if (!m_nodes.empty()) x = MapWide(m_table.GetParams(), m_nodes, from, to, count);
#endif
  for (; x < count; ++x) to[x] = MapPixel(m_table, from[x]);
}

void ColorLUTRows::Map(const Bgr24* from, Bgr24* to, int count) const { MapPixels(from, to, count); }
void ColorLUTRows::Map(const Rgba64* from, Rgba64* to, int count) const { MapPixels(from, to, count); }
