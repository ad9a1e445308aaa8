// Sixteen rows are turned on their side, so that a register holds four neighbouring samples of one channel
// for each of them, and one instruction adds those up with their weights. The filtered rows lie the same way,
// ready for the sums down the columns: a group's column takes 16 bytes, four rows of the first channel, then
// four of the next.
#include "imaging/scaling/PackedTaps.h"
#include "imaging/scaling/RowFilter.h"

#if defined(__x86_64__)

// The header of GCC 12 leaves registers unset where their value doesn't matter.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#include <immintrin.h>
#pragma GCC diagnostic pop

#include <algorithm>
#include <cstring>

#define WIDE512 __attribute__((target("avx512f,avx512bw,avx512vl,avx512vnni,avx512vbmi")))
#define WIDE512_INLINE \
  __attribute__((target("avx512f,avx512bw,avx512vl,avx512vnni,avx512vbmi"), always_inline)) inline

// Arrays of registers stay in registers only when the loops over them are unrolled.
#define UNROLL _Pragma("GCC unroll 4")

namespace {

constexpr int kRows = 16;
constexpr int kAhead = 512;  // bytes that a source row is fetched ahead of its use

// Weights in parts of 8 bits: one is 256 * (high + 2 * more) + low.
struct QuadWeights {
  int8_t low[kQuad], high[kQuad], more[kQuad];
};

class ByteTaps {
 public:
  explicit ByteTaps(const ContributionTable& table) : m_taps(table, true) {
    size_t quads = 0;
    for (int i = 0; i < m_taps.GetLength(); ++i) quads += m_taps[i].quads;
    m_weights.reserve(quads);
    for (int i = 0; i < m_taps.GetLength(); ++i) {
      m_begins.push_back(m_weights.size());
      const int16_t* weights = m_taps.GetWeights(i);
      bool more = false;
      for (int quad = 0; quad < m_taps[i].quads; ++quad, weights += m_taps[i].parts * kQuad) {
        QuadWeights& bytes = m_weights.emplace_back();
        for (int k = 0; k < kQuad; ++k) {
          int weight = 0;
          for (int part = 0; part < m_taps[i].parts; ++part) weight += weights[part * kQuad + k];
          bytes.low[k] = static_cast<int8_t>(weight);
          int high = (weight - bytes.low[k]) / 256;
          bytes.high[k] = static_cast<int8_t>(high <= INT8_MAX ? high : INT8_MAX - 1 + high % 2);
          bytes.more[k] = static_cast<int8_t>((high - bytes.high[k]) / 2);
          more |= bytes.more[k] != 0;
        }
      }
      m_hasMore.push_back(more);
    }
  }

  int GetLength() const { return m_taps.GetLength(); }
  const Taps& operator[](int i) const { return m_taps[i]; }
  const QuadWeights* GetWeights(int i) const { return &m_weights[m_begins[i]]; }
  bool HasMore(int i) const { return m_hasMore[i]; }

 private:
  PackedTaps m_taps;
  std::vector<QuadWeights> m_weights;
  std::vector<size_t> m_begins;
  std::vector<bool> m_hasMore;
};

WIDE512_INLINE __m512i Repeat(const int8_t* weights) {
  int32_t four;
  std::memcpy(&four, weights, sizeof four);
  return _mm512_set1_epi32(four);
}

WIDE512_INLINE __m128i Load16(const uint8_t* bytes) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes));
}

// Samples times weights, for `kCount` registers that stand beside each other at each quad's place.
template <int kCount>
struct Sums {
  __m512i values[kCount];

  template <class Place>
  WIDE512_INLINE Sums(const Place& place, const Taps& taps, const QuadWeights* weights, bool hasMore) {
    __m512i low[kCount], high[kCount];
    UNROLL
    for (int i = 0; i < kCount; ++i) low[i] = high[i] = _mm512_setzero_si512();
    for (int quad = 0; quad < taps.quads; ++quad) {
      __m512i lowWeights = Repeat(weights[quad].low), highWeights = Repeat(weights[quad].high);
      const uint8_t* samples = place(quad);
      UNROLL
      for (int i = 0; i < kCount; ++i) {
        __m512i four = _mm512_loadu_si512(samples + i * 64);
        low[i] = _mm512_dpbusd_epi32(low[i], four, lowWeights);
        high[i] = _mm512_dpbusd_epi32(high[i], four, highWeights);
      }
    }
    for (int quad = 0; hasMore && quad < taps.quads; ++quad) {
      __m512i moreWeights = Repeat(weights[quad].more);
      UNROLL
      for (int i = 0; i < kCount; ++i) {
        __m512i four = _mm512_loadu_si512(place(quad) + i * 64);
        high[i] = _mm512_dpbusd_epi32(_mm512_dpbusd_epi32(high[i], four, moreWeights), four, moreWeights);
      }
    }
    UNROLL
    for (int i = 0; i < kCount; ++i) values[i] = _mm512_add_epi32(low[i], _mm512_slli_epi32(high[i], 8));
  }
};

// The sample that contributes first, out of its quad.
WIDE512_INLINE __m512i FirstOf(__m512i quad, int lead) {
  return _mm512_and_si512(_mm512_srl_epi32(quad, _mm_cvtsi32_si128(lead * 8)), _mm512_set1_epi32(255));
}

// Where all samples that contribute are the first one.
template <class Place>
WIDE512_INLINE __mmask16 WhichAreFlat(const Place& place, int i, const Taps& taps) {
  __m512i first = FirstOf(_mm512_loadu_si512(place(0) + i * 64), taps.lead);
  __m512i four = _mm512_mullo_epi32(first, _mm512_set1_epi32(0x01010101)),
          difference = _mm512_setzero_si512();
  for (int quad = 0; quad < taps.quads; ++quad) {
    uint32_t counts = ~uint32_t{0};
    if (quad == 0) counts <<= taps.lead * 8;
    int behind = (quad + 1) * kQuad - taps.lead - taps.count;
    if (behind > 0) counts &= ~uint32_t{0} >> behind * 8;
    __m512i samples = _mm512_loadu_si512(place(quad) + i * 64);
    difference = _mm512_or_si512(difference, _mm512_and_si512(_mm512_xor_si512(samples, four),
                                                              _mm512_set1_epi32(static_cast<int>(counts))));
  }
  return _mm512_testn_epi32_mask(difference, difference);
}

WIDE512_INLINE __m512i Round(__m512i sums) { return _mm512_srai_epi32(sums, 16); }

// Alpha is the nearest whole number to sum / 65535, so that opaque stays opaque.
// (n + 1 + (n >> 16)) >> 16 divides by it exactly.
WIDE512_INLINE __m512i RoundAlpha(__m512i sums) {
  __m512i n = _mm512_add_epi32(sums, _mm512_set1_epi32(INT16_MAX));
  return Round(_mm512_add_epi32(_mm512_add_epi32(n, _mm512_set1_epi32(1)), Round(n)));
}

// The lowest bytes of each 32 bits, after limiting them: in each 128 bits first those of a, then b, c and d.
WIDE512_INLINE __m512i Pack(__m512i a, __m512i b, __m512i c, __m512i d) {
  return _mm512_packus_epi16(_mm512_packs_epi32(a, b), _mm512_packs_epi32(c, d));
}

template <int kBytes>
class WideRowFilter512 : public RowFilter {
 public:
  explicit WideRowFilter512(const RowFilterChoice& choice) : m_across(choice.across), m_down(choice.down) {
    int first = INT32_MAX, end = 0;
    for (int x = 0; x < m_across.GetLength(); ++x) {
      first = std::min(first, m_across[x].start / kQuad);
      end = std::max(end, m_across[x].start / kQuad + m_across[x].quads);
    }
    m_firstQuad = first;
    m_turned.resize(size_t{1} * (end - first) * kBytes * 64);
  }

  // With room for the last sixteen columns.
  size_t GetGroupBytes() const override { return size_t{16} * (m_across.GetLength() + 15); }
  int GetGroupsAtOnce() const override { return kRows / kGroup; }

  WIDE512 void Across(const uint8_t* const* rows, uint8_t* const* groups) override {
    int turned = m_firstQuad;
    for (int x = 0; x < m_across.GetLength(); ++x) {
      const Taps& taps = m_across[x];
      const int firstQuad = taps.start / kQuad;
      for (; turned < firstQuad + taps.quads; ++turned) Turn(rows, turned);
      auto place = [this, firstQuad](int quad) { return GetTurned(firstQuad + quad); };
      Sums<kBytes> sums(place, taps, m_across.GetWeights(x), m_across.HasMore(x));
      __m512i results[4] = {Round(sums.values[0]), Round(sums.values[1]), Round(sums.values[2]),
                            _mm512_setzero_si512()};
      if constexpr (kBytes == 4) results[3] = RoundAlpha(sums.values[3]);

      // The weights don't add up to 1 exactly, so pixels that are all alike stay as they are. Their sum is
      // the total times that pixel; hardly any other has a channel like this.
      __m512i first = FirstOf(_mm512_loadu_si512(place(0)), taps.lead);
      __m512i flat = _mm512_mullo_epi32(first, _mm512_set1_epi32(taps.total));
      if (_mm512_cmpeq_epi32_mask(sums.values[0], flat)) [[unlikely]] {
        __mmask16 alike = 0xFFFF;
        UNROLL
        for (int i = 0; i < kBytes; ++i) alike &= WhichAreFlat(place, i, taps);
        UNROLL
        for (int i = 0; i < kBytes; ++i) {
          results[i] = _mm512_mask_mov_epi32(results[i], alike,
                                             FirstOf(_mm512_loadu_si512(place(0) + i * 64), taps.lead));
        }
      }
      __m512i pixels = Pack(results[0], results[1], results[2], results[3]);
      Store<0>(pixels, groups, x), Store<1>(pixels, groups, x);
      Store<2>(pixels, groups, x), Store<3>(pixels, groups, x);
    }
  }

  WIDE512 void Down(int y, const uint8_t* const* groups, uint8_t* target) const override {
    constexpr int kColumns = 16;
    const int width = m_across.GetLength();
    const Taps& taps = m_down[y];
    const QuadWeights* weights = m_down.GetWeights(y);
    const bool hasMore = m_down.HasMore(y);
    const __m512i total = _mm512_set1_epi32(taps.total), order = PixelOrder();
    for (int x = 0; x < width; x += kColumns, target += kColumns * kBytes) {
      auto place = [groups, x](int quad) { return groups[quad] + size_t{16} * x; };
      Sums<4> sums(place, taps, weights, hasMore);
      __m512i results[4];
      __mmask16 maybeFlat = 0;
      UNROLL
      for (int i = 0; i < 4; ++i) {
        results[i] = Round(sums.values[i]);
        if constexpr (kBytes == 4)
          results[i] = _mm512_mask_mov_epi32(results[i], 0x8888, RoundAlpha(sums.values[i]));
        __m512i first = FirstOf(_mm512_loadu_si512(place(0) + i * 64), taps.lead);
        maybeFlat |= _mm512_mask_cmpeq_epi32_mask(0x1111, sums.values[i], _mm512_mullo_epi32(first, total));
      }
      if (maybeFlat) [[unlikely]] {
        UNROLL
        for (int i = 0; i < 4; ++i) {
          __mmask16 alike = WhichAreFlat(place, i, taps);
          alike &= alike >> 1 & 0x5555;  // all four channels of a pixel
          alike &= alike >> 2 & 0x1111;
          __m512i first = FirstOf(_mm512_loadu_si512(place(0) + i * 64), taps.lead);
          results[i] = _mm512_mask_mov_epi32(results[i], static_cast<__mmask16>(alike * 15), first);
        }
      }
      __m512i pixels = _mm512_permutexvar_epi8(order, Pack(results[0], results[1], results[2], results[3]));
      int bytes = std::min(kColumns, width - x) * kBytes;
      _mm512_mask_storeu_epi8(target, ~uint64_t{0} >> (64 - bytes), pixels);
    }
  }

 private:
  uint8_t* GetTurned(int quad) { return &m_turned[size_t{1} * (quad - m_firstQuad) * kBytes * 64]; }

  // Puts a quad of each row into one register for each channel.
  WIDE512_INLINE void Turn(const uint8_t* const* rows, int quad) {
    const size_t at = size_t{1} * quad * kQuad * kBytes;
    if (quad % 4 == 0)  // sixteen rows at once are too many for the processor to foresee
      for (int row = 0; row < kRows; ++row) _mm_prefetch(rows[row] + at + kAhead, _MM_HINT_T0);
    alignas(16) int8_t byChannel[16];
    for (int i = 0; i < 16; ++i)
      byChannel[i] = static_cast<int8_t>(i / 4 < kBytes ? i % 4 * kBytes + i / 4 : -1);
    const __m512i shuffle = _mm512_broadcast_i32x4(*reinterpret_cast<const __m128i*>(byChannel));
    __m512i fours[4];
    UNROLL
    for (int i = 0; i < 4; ++i) {
      __m512i four = _mm512_castsi128_si512(Load16(rows[i] + at));
      four = _mm512_mask_broadcast_i32x4(four, 0x00F0, Load16(rows[4 + i] + at));
      four = _mm512_mask_broadcast_i32x4(four, 0x0F00, Load16(rows[8 + i] + at));
      four = _mm512_mask_broadcast_i32x4(four, 0xF000, Load16(rows[12 + i] + at));
      fours[i] = _mm512_shuffle_epi8(four, shuffle);
    }
    __m512i low01 = _mm512_unpacklo_epi32(fours[0], fours[1]),
            low23 = _mm512_unpacklo_epi32(fours[2], fours[3]);
    __m512i high01 = _mm512_unpackhi_epi32(fours[0], fours[1]);
    __m512i high23 = _mm512_unpackhi_epi32(fours[2], fours[3]);
    uint8_t* turned = GetTurned(quad);
    _mm512_storeu_si512(turned, _mm512_unpacklo_epi64(low01, low23));
    _mm512_storeu_si512(turned + 64, _mm512_unpackhi_epi64(low01, low23));
    _mm512_storeu_si512(turned + 128, _mm512_unpacklo_epi64(high01, high23));
    if constexpr (kBytes == 4) _mm512_storeu_si512(turned + 192, _mm512_unpackhi_epi64(high01, high23));
  }

  template <int kGroupNumber>
  WIDE512_INLINE static void Store(__m512i pixels, uint8_t* const* groups, int x) {
    _mm_storeu_si128(reinterpret_cast<__m128i*>(groups[kGroupNumber] + size_t{16} * x),
                     _mm512_extracti32x4_epi32(pixels, kGroupNumber));
  }

  // From the order that packing leaves to that of the image.
  WIDE512_INLINE static __m512i PixelOrder() {
    alignas(64) uint8_t order[64] = {};
    for (int i = 0; i < 16 * kBytes; ++i) {
      int pixel = i / kBytes;
      order[i] = static_cast<uint8_t>(pixel % 4 * 16 + pixel / 4 * 4 + i % kBytes);
    }
    return _mm512_load_si512(order);
  }

  ByteTaps m_across, m_down;
  int m_firstQuad;
  std::vector<uint8_t> m_turned;
};

}  // namespace

std::unique_ptr<RowFilter> MakeRowFilter512(const RowFilterChoice& choice) {
  if (!__builtin_cpu_supports("avx512vbmi") || !__builtin_cpu_supports("avx512vnni")) return nullptr;
  if (choice.format == kFormat24) return std::make_unique<WideRowFilter512<3>>(choice);
  if (choice.format == kFormat32) return std::make_unique<WideRowFilter512<4>>(choice);
  return nullptr;
}

#else

std::unique_ptr<RowFilter> MakeRowFilter512(const RowFilterChoice&) { return nullptr; }

#endif
