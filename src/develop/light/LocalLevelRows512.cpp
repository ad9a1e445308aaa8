// With 512-bit registers, which hold 32 levels as words, and of which 8 hold all weights.
#include "develop/light/LocalLevelRows.h"

#if defined(__x86_64__)

// The header of GCC 12 leaves registers unset where their value doesn't matter.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#include <immintrin.h>
#pragma GCC diagnostic pop

#include <algorithm>

// Only functions marked so may use these instructions, so the processor has to be asked before the
// first of them is called.
#define WIDE512 __attribute__((target("avx512f,avx512bw")))
#define WIDE512_INLINE __attribute__((target("avx512f,avx512bw"), always_inline)) inline

namespace {

constexpr int kLanes = 32;

// The 256 weights fill eight registers. The loads in MixRow need the alignment to 64 bytes.
struct WeightTable {
  alignas(64) uint16_t words[256];
};

WIDE512_INLINE __m512i LoadLevels(const uint8_t* from) {
  return _mm512_cvtepu8_epi16(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(from)));
}

// Each permutation picks from 64 weights by the low six bits of the distance and ignores the
// others; bits 64 and 128 then choose among the four results. A distance of 200 is 128 + 64 + 8,
// so it takes entry 8 of the last quarter, which is weight 200.
WIDE512_INLINE __m512i LookUp(const __m512i (&table)[8], __m512i level, __m512i own) {
  const __m512i distance = _mm512_abs_epi16(_mm512_sub_epi16(level, own));
  const __mmask32 odd = _mm512_test_epi16_mask(distance, _mm512_set1_epi16(64));
  const __mmask32 far = _mm512_test_epi16_mask(distance, _mm512_set1_epi16(128));
  __m512i quarters[4];
#pragma GCC unroll 4
  for (int i = 0; i < 4; ++i)
    quarters[i] = _mm512_permutex2var_epi16(table[2 * i], distance, table[2 * i + 1]);
  return _mm512_mask_blend_epi16(far, _mm512_mask_blend_epi16(odd, quarters[0], quarters[1]),
                                 _mm512_mask_blend_epi16(odd, quarters[2], quarters[3]));
}

struct Sums {
  __m512i weights, levels[2];  // the halves as registers are unpacked
};
// Takes two neighbours at once, because the multiplication adds up adjacent pairs of words into 32
// bits. It reads words as signed, hence the limit of 32767 for single weights. The sums of weights
// stay in 16 bits and would wrap above 65535.
WIDE512_INLINE void Add(Sums& sums, __m512i a, __m512i weightOfA, __m512i b, __m512i weightOfB) {
  sums.weights = _mm512_add_epi16(sums.weights, _mm512_add_epi16(weightOfA, weightOfB));
  sums.levels[0] = _mm512_add_epi32(
      sums.levels[0],
      _mm512_madd_epi16(_mm512_unpacklo_epi16(a, b), _mm512_unpacklo_epi16(weightOfA, weightOfB)));
  sums.levels[1] = _mm512_add_epi32(
      sums.levels[1],
      _mm512_madd_epi16(_mm512_unpackhi_epi16(a, b), _mm512_unpackhi_epi16(weightOfA, weightOfB)));
}

// Floats hold all these numbers exactly, and a quotient below a whole number doesn't reach it.
WIDE512_INLINE __m512i Divide(__m512i levels, __m512i weights) {
  // Half the weights round to the nearest level. The largest sum is 65535 * 255 + 32767 =
  // 16744192, just below 2^24, up to which floats hold each whole number.
  const __m512i sum = _mm512_add_epi32(levels, _mm512_srli_epi32(weights, 1));
  return _mm512_cvttps_epi32(_mm512_div_ps(_mm512_cvtepi32_ps(sum), _mm512_cvtepi32_ps(weights)));
}

WIDE512 void MixRow(const LevelRow& row, const WeightTable& weights, int weightOfOwn) {
  __m512i table[8];
  for (int i = 0; i < 8; ++i) table[i] = _mm512_load_si512(weights.words + 32 * i);
  const __m512i none = _mm512_setzero_si512(),
                ownWeight = _mm512_set1_epi16(static_cast<int16_t>(weightOfOwn));
  for (int next = 0; next < row.count; next += kLanes) {
    // Steps back at the end to fill a register: 40 pixels are mixed from 0 and from 8. This needs
    // at least 32 pixels, and a target that isn't one of the rows read.
    const int x = std::min(next, row.count - kLanes);  // the last ones may be mixed twice
    const __m512i own = LoadLevels(row.own + x);
    Sums sums = {none, {none, none}};
    const size_t count = row.neighbours.size();
    for (size_t i = 0; i + 1 < count; i += 2) {
      const __m512i a = LoadLevels(row.neighbours[i] + x), b = LoadLevels(row.neighbours[i + 1] + x);
      Add(sums, a, LookUp(table, a, own), b, LookUp(table, b, own));
    }
    // An odd neighbour left over shares the last step with the pixel itself; with an even number
    // zeros of no weight take its place.
    const __m512i last = count % 2 ? LoadLevels(row.neighbours[count - 1] + x) : none;
    Add(sums, own, ownWeight, last, count % 2 ? LookUp(table, last, own) : none);
    // Unpacking with zeros widens the weights without a sign, so totals above 32767 stay positive.
    // Unpacking and packing both work within 128-bit lanes, so the pixels come back in their
    // order.
    const __m512i means =
        _mm512_packs_epi32(Divide(sums.levels[0], _mm512_unpacklo_epi16(sums.weights, none)),
                           Divide(sums.levels[1], _mm512_unpackhi_epi16(sums.weights, none)));
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(row.to + x), _mm512_cvtepi16_epi8(means));
  }
}

}  // namespace

bool MixLevels512(const LevelRow& row, const LevelWeights& weights) {
  if (!__builtin_cpu_supports("avx512bw") || row.count < kLanes) return false;
  WeightTable table;
  // Narrows to 16 bits, which loses nothing within the limits that MixLevels checks.
  std::copy(weights.neighbour.begin(), weights.neighbour.end(), table.words);
  MixRow(row, table, weights.own);
  return true;
}
#else
bool MixLevels512(const LevelRow&, const LevelWeights&) { return false; }
#endif
