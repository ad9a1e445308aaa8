// Four neighbouring pixels of 4 or 3 bytes lie in 16 bytes; two such quads, of two rows or two columns, fill
// a register. Products are added in pairs of 16-bit values, which is exact.
#include "imaging/processing/RowFilter.h"

#if defined(__x86_64__)

#include <immintrin.h>

#include <algorithm>
#include <cstring>

#define AVX2 __attribute__((target("avx2")))

namespace {

constexpr int kQuad = 4;

// The weights of one output pixel, in the order of the source's pixels.
struct Taps {
  int start;  // where the first quad begins
  int quads;
  int first, count;  // the pixels that contribute
  int total;         // of the weights
};

class PackedTaps {
 public:
  // Where the source's pixels come in fours, `aligned` quads begin at every fourth one.
  PackedTaps(const ContributionTable& table, bool aligned);

  // A weight that is too large for 16 bits comes in parts.
  int GetParts() const { return m_parts; }
  const Taps& operator[](int i) const { return m_taps[i]; }
  // For each quad four weights, and as many more for each further part.
  const int16_t* GetWeights(int i) const { return &m_weights[i * m_stride]; }

 private:
  std::vector<Taps> m_taps;
  std::vector<int16_t> m_weights;
  size_t m_stride = 0;
  int m_parts = 1;
};

PackedTaps::PackedTaps(const ContributionTable& table, bool aligned) : m_taps(table.GetLength()) {
  int longest = 0;
  for (int i = 0; i < table.GetLength(); ++i) {
    auto [first, last] = table.GetRange(i);
    int start = aligned ? first / kQuad * kQuad : first;
    m_taps[i] = {start, (last - start) / kQuad + 1, first, last - first + 1, 0};
    longest = std::max(longest, m_taps[i].quads * kQuad);
  }
  std::vector<int32_t> sums(size_t{1} * longest * table.GetLength());
  for (int i = 0; i < table.GetLength(); ++i) {
    for (auto [pixel, weight] : table[i]) {
      int32_t& sum = sums[size_t{1} * i * longest + pixel - m_taps[i].start];
      sum += weight;  // a mirrored pixel comes twice
      m_taps[i].total += weight;
    }
  }
  for (int32_t sum : sums) m_parts = std::max(m_parts, (std::abs(sum) + INT16_MAX - 1) / INT16_MAX);
  m_stride = size_t{1} * longest * m_parts;
  m_weights.resize(m_stride * table.GetLength());
  for (size_t i = 0; i < sums.size(); ++i) {
    int16_t* weight = &m_weights[i / kQuad * kQuad * m_parts + i % kQuad];
    for (int part = 0; part < m_parts; ++part) {
      int32_t share = sums[i] / (m_parts - part);
      weight[part * kQuad] = static_cast<int16_t>(share);
      sums[i] -= share;
    }
  }
}

// What a quad's shuffles pick: pixels 0 and 1, then 2 and 3, as pairs of 16-bit values for each channel.
template <int kBytes>
struct Shuffles {
  static constexpr char Index(int pixel, int channel) {
    return channel < kBytes ? static_cast<char>(pixel * kBytes + channel) : -1;
  }
  AVX2 static __m256i Pair(int pixel) {
    alignas(16) char bytes[16];
    for (int c = 0; c < 4; ++c) {
      bytes[c * 4] = Index(pixel, c), bytes[c * 4 + 2] = Index(pixel + 1, c);
      bytes[c * 4 + 1] = bytes[c * 4 + 3] = -1;
    }
    return _mm256_broadcastsi128_si256(*reinterpret_cast<const __m128i*>(bytes));
  }
  // One pixel, as 32-bit values.
  AVX2 static __m256i Single(int pixel) {
    alignas(16) char bytes[16];
    for (int i = 0; i < 16; ++i) bytes[i] = i % 4 ? -1 : Index(pixel, i / 4);
    return _mm256_broadcastsi128_si256(*reinterpret_cast<const __m128i*>(bytes));
  }
};

AVX2 inline __m256i LoadTwo(const uint8_t* low, const uint8_t* high) {
  __m128i first = _mm_loadu_si128(reinterpret_cast<const __m128i*>(low));
  __m128i second = _mm_loadu_si128(reinterpret_cast<const __m128i*>(high));
  return _mm256_inserti128_si256(_mm256_castsi128_si256(first), second, 1);
}

AVX2 inline __m256i WeightPair(const int16_t* weights) {
  int32_t pair;
  std::memcpy(&pair, weights, sizeof pair);
  return _mm256_set1_epi32(pair);
}

// The sums of four pixels, two in each register.
struct Sums {
  __m256i low, high;
};

template <bool kSplit>
AVX2 inline void AddQuads(Sums& sums, __m256i low, __m256i high, __m256i pair0, __m256i pair2,
                          const int16_t*& weights, int parts) {
  __m256i low0 = _mm256_shuffle_epi8(low, pair0), low2 = _mm256_shuffle_epi8(low, pair2);
  __m256i high0 = _mm256_shuffle_epi8(high, pair0), high2 = _mm256_shuffle_epi8(high, pair2);
  for (int part = 0; part < (kSplit ? parts : 1); ++part, weights += kQuad) {
    __m256i weights0 = WeightPair(weights), weights2 = WeightPair(weights + 2);
    sums.low = _mm256_add_epi32(sums.low, _mm256_madd_epi16(low0, weights0));
    sums.high = _mm256_add_epi32(sums.high, _mm256_madd_epi16(high0, weights0));
    sums.low = _mm256_add_epi32(sums.low, _mm256_madd_epi16(low2, weights2));
    sums.high = _mm256_add_epi32(sums.high, _mm256_madd_epi16(high2, weights2));
  }
}

// Whether one of the four may come from pixels that are all alike: its sum is then the total of the weights
// times that pixel. Hardly any other has all of its channels like this.
AVX2 inline bool MayBeFlat(const Sums& sums, __m256i low, __m256i high, int total) {
  __m256i factor = _mm256_set1_epi32(total);
  __m256i lowRest = _mm256_sub_epi32(sums.low, _mm256_mullo_epi32(low, factor));
  __m256i highRest = _mm256_sub_epi32(sums.high, _mm256_mullo_epi32(high, factor));
  __m256i rest = _mm256_packs_epi32(lowRest, highRest);
  __m256i flat = _mm256_cmpeq_epi64(rest, _mm256_setzero_si256());
  return !_mm256_testz_si256(flat, flat);
}

template <bool kAlpha>
AVX2 inline __m256i Round(__m256i sums) {
  if (kAlpha) {
    // Alpha is the nearest whole number to sum / 65535: (n + 1 + (n >> 16)) >> 16 divides by it exactly.
    __m256i alpha = _mm256_set1_epi64x(int64_t{-1} << 32);
    alpha = _mm256_blend_epi32(_mm256_setzero_si256(), alpha, 0x88);
    sums = _mm256_add_epi32(sums, _mm256_srli_epi32(alpha, 17));
    sums =
        _mm256_sub_epi32(_mm256_add_epi32(sums, _mm256_and_si256(_mm256_srai_epi32(sums, 16), alpha)), alpha);
  }
  return _mm256_srai_epi32(sums, 16);
}

// Four pixels of 4 bytes, the low register's first.
template <bool kAlpha>
AVX2 inline __m128i Pack(const Sums& sums) {
  __m256i words = _mm256_packs_epi32(Round<kAlpha>(sums.low), Round<kAlpha>(sums.high));
  __m256i bytes = _mm256_packus_epi16(words, words);
  return _mm_unpacklo_epi32(_mm256_castsi256_si128(bytes), _mm256_extracti128_si256(bytes, 1));
}

// A group holds its four rows side by side: four pixels of one column, then those of the next.
template <int kBytes>
class WideRowFilter : public RowFilter {
 public:
  explicit WideRowFilter(const RowFilterChoice& choice)
      : m_across(choice.across, false), m_down(choice.down, true) {}

  size_t GetGroupBytes(int width) const override { return size_t{16} * (width + kQuad); }

  void Across(const uint8_t* const rows[kGroup], Columns columns, uint8_t* group) const override {
    m_across.GetParts() > 1 ? FilterAcross<true>(rows, columns, group)
                            : FilterAcross<false>(rows, columns, group);
  }
  void Down(int y, const uint8_t* const* groups, int width, uint8_t* target) const override {
    m_down.GetParts() > 1 ? FilterDown<true>(y, groups, width, target)
                          : FilterDown<false>(y, groups, width, target);
  }

 private:
  template <bool kSplit>
  AVX2 void FilterAcross(const uint8_t* const rows[kGroup], Columns columns, uint8_t* group) const;
  template <bool kSplit>
  AVX2 void FilterDown(int y, const uint8_t* const* groups, int width, uint8_t* target) const;

  PackedTaps m_across, m_down;
};

template <int kBytes>
template <bool kSplit>
void WideRowFilter<kBytes>::FilterAcross(const uint8_t* const rows[kGroup], Columns columns,
                                         uint8_t* group) const {
  const __m256i pair0 = Shuffles<kBytes>::Pair(0), pair2 = Shuffles<kBytes>::Pair(2);
  const __m256i single = Shuffles<kBytes>::Single(0);
  const int parts = m_across.GetParts();
  const uint8_t *row0 = rows[0], *row1 = rows[1], *row2 = rows[2], *row3 = rows[3];
  for (int x = columns.first; x < columns.end; ++x, group += 16) {
    const Taps& taps = m_across[x];
    const int16_t* weights = m_across.GetWeights(x);
    size_t at = size_t{1} * taps.start * kBytes;
    __m256i low = LoadTwo(row0 + at, row1 + at), high = LoadTwo(row2 + at, row3 + at);
    __m256i firstLow = _mm256_shuffle_epi8(low, single), firstHigh = _mm256_shuffle_epi8(high, single);
    Sums sums = {_mm256_setzero_si256(), _mm256_setzero_si256()};
    AddQuads<kSplit>(sums, low, high, pair0, pair2, weights, parts);
    for (int quad = 1; quad < taps.quads; ++quad) {
      at += kQuad * kBytes;
      AddQuads<kSplit>(sums, LoadTwo(row0 + at, row1 + at), LoadTwo(row2 + at, row3 + at), pair0, pair2,
                       weights, parts);
    }
    _mm_storeu_si128(reinterpret_cast<__m128i*>(group), Pack<kBytes == 4>(sums));
    if (MayBeFlat(sums, firstLow, firstHigh, taps.total)) {
      for (int row = 0; row < kGroup; ++row) {
        const uint8_t* run = rows[row] + size_t{1} * taps.first * kBytes;
        if (std::memcmp(run, run + kBytes, size_t{1} * (taps.count - 1) * kBytes) == 0)
          std::memcpy(group + row * 4, run, kBytes);
      }
    }
  }
}

template <int kBytes>
template <bool kSplit>
void WideRowFilter<kBytes>::FilterDown(int y, const uint8_t* const* groups, int width,
                                       uint8_t* target) const {
  const __m256i pair0 = Shuffles<4>::Pair(0), pair2 = Shuffles<4>::Pair(2);
  const int parts = m_down.GetParts();
  const Taps& taps = m_down[y];
  const int lead = taps.first - taps.start;
  const __m256i single = Shuffles<4>::Single(lead);
  for (int x = 0; x < width; x += kQuad, target += kQuad * kBytes) {
    const int16_t* weights = m_down.GetWeights(y);
    Sums sums = {_mm256_setzero_si256(), _mm256_setzero_si256()};
    for (int quad = 0; quad < taps.quads; ++quad) {
      auto* pixels = reinterpret_cast<const __m256i*>(groups[quad] + x * 16);
      AddQuads<kSplit>(sums, _mm256_loadu_si256(pixels), _mm256_loadu_si256(pixels + 1), pair0, pair2,
                       weights, parts);
    }
    alignas(16) uint8_t result[16];
    _mm_store_si128(reinterpret_cast<__m128i*>(result), Pack<kBytes == 4>(sums));
    auto* first = reinterpret_cast<const __m256i*>(groups[0] + x * 16);
    __m256i firstLow = _mm256_shuffle_epi8(_mm256_loadu_si256(first), single);
    __m256i firstHigh = _mm256_shuffle_epi8(_mm256_loadu_si256(first + 1), single);
    if (MayBeFlat(sums, firstLow, firstHigh, taps.total)) {
      for (int i = 0; i < kQuad; ++i) {
        auto pixel = [&](int row) { return groups[row / kQuad] + (x + i) * 16 + row % kQuad * 4; };
        int same = 1;
        while (same < taps.count && std::memcmp(pixel(lead), pixel(lead + same), 4) == 0) ++same;
        if (same == taps.count) std::memcpy(result + i * 4, pixel(lead), 4);
      }
    }
    int count = std::min(kQuad, width - x);
    if (kBytes == 4) {
      std::memcpy(target, result, count * 4);
    } else {
      for (int i = 0; i < count; ++i) std::memcpy(target + i * 3, result + i * 4, 3);
    }
  }
}

}  // namespace

std::unique_ptr<RowFilter> MakeWideRowFilter(const RowFilterChoice& choice) {
  if (!__builtin_cpu_supports("avx2")) return nullptr;
  if (choice.format == kFormat24) return std::make_unique<WideRowFilter<3>>(choice);
  if (choice.format == kFormat32) return std::make_unique<WideRowFilter<4>>(choice);
  return nullptr;
}

#else

std::unique_ptr<RowFilter> MakeWideRowFilter(const RowFilterChoice&) { return nullptr; }

#endif
