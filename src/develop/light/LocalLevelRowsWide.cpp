// With 256-bit registers, which hold 32 levels as bytes, and look weights up in groups of 16.
#include "develop/light/LocalLevelRows.h"
#include "platform/Wide.h"

#ifdef __x86_64__
#include <immintrin.h>

#include <algorithm>

namespace {

constexpr int kLanes = 32;

AVX2_INLINE __m256i Load(const uint8_t* from) {
  return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(from));
}
AVX2_INLINE __m256i Group(const uint8_t* table) {
  return _mm256_broadcastsi128_si256(_mm_load_si128(reinterpret_cast<const __m128i*>(table)));
}

struct WeightBytes {
  __m256i low, high;
};

// Tables in groups of 16 levels, each as what distinguishes it from the one before. Both halves are looked up
// by themselves.
struct GroupedWeights {
  alignas(32) uint8_t low[256], high[256];
  int own;
  explicit GroupedWeights(const LevelWeights& weights) : own(weights.own) {
    for (int i = 0; i < 256; ++i) {
      const int before = i % 128 < 16 ? 0 : weights.neighbour[i - 16], change = weights.neighbour[i] ^ before;
      low[i] = static_cast<uint8_t>(change), high[i] = static_cast<uint8_t>(change >> 8);
    }
  }
};

// The instruction looks a byte up in 16 others, and answers 0 for negative ones. So all groups up to that of
// the distance add their share, and those behind it none.
template <int Groups>
AVX2_INLINE WeightBytes LookUp(__m256i distances, const uint8_t* low, const uint8_t* high) {
  if constexpr (Groups == 16) {
    const __m256i further = _mm256_xor_si256(distances, _mm256_set1_epi8(-128));
    const WeightBytes near = LookUp<8>(distances, low, high), far = LookUp<8>(further, low + 128, high + 128);
    return {_mm256_blendv_epi8(near.low, far.low, distances),
            _mm256_blendv_epi8(near.high, far.high, distances)};
  }
  WeightBytes weights = {_mm256_shuffle_epi8(Group(low), distances),
                         _mm256_shuffle_epi8(Group(high), distances)};
#pragma GCC unroll 8
  for (int i = 1; i < Groups; ++i) {
    distances = _mm256_sub_epi8(distances, _mm256_set1_epi8(16));
    weights.low = _mm256_xor_si256(weights.low, _mm256_shuffle_epi8(Group(low + 16 * i), distances));
    weights.high = _mm256_xor_si256(weights.high, _mm256_shuffle_epi8(Group(high + 16 * i), distances));
  }
  return weights;
}

// Weights and weighted levels of 32 pixels. Their order is that in which registers are unpacked.
class Sums {
 public:
  AVX2_INLINE Sums(__m256i own, int weight) {
    const __m256i weights = _mm256_set1_epi16(static_cast<int16_t>(weight)), none = _mm256_setzero_si256();
    m_weights[0] = m_weights[1] = none;
    for (__m256i& sum : m_levels) sum = none;
    AddWords(own, none, {weights, weights}, {none, none});
  }

  AVX2_INLINE void Add(__m256i a, __m256i b, const WeightBytes& ofA, const WeightBytes& ofB) {
    AddWords(a, b, {_mm256_unpacklo_epi8(ofA.low, ofA.high), _mm256_unpackhi_epi8(ofA.low, ofA.high)},
             {_mm256_unpacklo_epi8(ofB.low, ofB.high), _mm256_unpackhi_epi8(ofB.low, ofB.high)});
  }

  // Floats hold all these numbers exactly, and a quotient below a whole number doesn't reach it.
  AVX2_INLINE __m256i Divide() const {
    __m256i means[4];
    for (int i = 0; i < 4; ++i) {
      const __m256i none = _mm256_setzero_si256(), half = m_weights[i / 2];
      const __m256i weights = i % 2 ? _mm256_unpackhi_epi16(half, none) : _mm256_unpacklo_epi16(half, none);
      const __m256i sum = _mm256_add_epi32(m_levels[i], _mm256_srli_epi32(weights, 1));
      means[i] = _mm256_cvttps_epi32(_mm256_div_ps(_mm256_cvtepi32_ps(sum), _mm256_cvtepi32_ps(weights)));
    }
    return _mm256_packus_epi16(_mm256_packs_epi32(means[0], means[1]),
                               _mm256_packs_epi32(means[2], means[3]));
  }

 private:
  struct Words {
    __m256i half[2];
  };
  AVX2_INLINE void AddWords(__m256i a, __m256i b, const Words& ofA, const Words& ofB) {
    const __m256i none = _mm256_setzero_si256();
    const __m256i levels[] = {_mm256_unpacklo_epi8(a, b), _mm256_unpackhi_epi8(a, b)};
    for (int i = 0; i < 2; ++i) {
      const __m256i p = ofA.half[i], q = ofB.half[i];
      m_weights[i] = _mm256_add_epi16(m_weights[i], _mm256_add_epi16(p, q));
      const __m256i low =
          _mm256_madd_epi16(_mm256_unpacklo_epi8(levels[i], none), _mm256_unpacklo_epi16(p, q));
      const __m256i high =
          _mm256_madd_epi16(_mm256_unpackhi_epi8(levels[i], none), _mm256_unpackhi_epi16(p, q));
      m_levels[2 * i] = _mm256_add_epi32(m_levels[2 * i], low);
      m_levels[2 * i + 1] = _mm256_add_epi32(m_levels[2 * i + 1], high);
    }
  }

  __m256i m_weights[2], m_levels[4];
};

AVX2_INLINE __m256i Distance(__m256i a, __m256i b) {
  return _mm256_or_si256(_mm256_subs_epu8(a, b), _mm256_subs_epu8(b, a));
}

template <int Groups>
AVX2_INLINE void MixPixels(const LevelRow& row, int x, const GroupedWeights& weights) {
  const __m256i own = Load(row.own + x), none = _mm256_setzero_si256();
  Sums sums(own, weights.own);
  for (size_t i = 0, count = row.neighbours.size(); i < count; i += 2) {
    const __m256i a = Load(row.neighbours[i] + x);
    const WeightBytes ofA = LookUp<Groups>(Distance(a, own), weights.low, weights.high);
    if (i + 1 == count) {
      sums.Add(a, none, ofA, {none, none});
    } else {
      const __m256i b = Load(row.neighbours[i + 1] + x);
      sums.Add(a, b, ofA, LookUp<Groups>(Distance(b, own), weights.low, weights.high));
    }
  }
  _mm256_storeu_si256(reinterpret_cast<__m256i*>(row.to + x), sums.Divide());
}

// The more alike the levels are, the fewer groups of weights are looked at.
AVX2 void MixRow(const LevelRow& row, const GroupedWeights& weights) {
  for (int next = 0; next < row.count; next += kLanes) {
    const int x = std::min(next, row.count - kLanes);  // the last ones may be mixed twice
    const __m256i own = Load(row.own + x);
    __m256i least = own, most = own;
    for (const uint8_t* neighbour : row.neighbours) {
      least = _mm256_min_epu8(least, Load(neighbour + x));
      most = _mm256_max_epu8(most, Load(neighbour + x));
    }
    const __m256i distance = _mm256_or_si256(_mm256_sub_epi8(own, least), _mm256_sub_epi8(most, own));
    if (_mm256_testz_si256(distance, _mm256_set1_epi8(-64)))
      MixPixels<4>(row, x, weights);
    else if (_mm256_testz_si256(distance, _mm256_set1_epi8(-128)))
      MixPixels<8>(row, x, weights);
    else
      MixPixels<16>(row, x, weights);
  }
}

}  // namespace

bool MixLevelsWide(const LevelRow& row, const LevelWeights& weights) {
  if (!HasAvx2() || row.count < kLanes) return false;
  MixRow(row, GroupedWeights(weights));
  return true;
}
#else
bool MixLevelsWide(const LevelRow&, const LevelWeights&) { return false; }
#endif
