// Four neighbouring pixels lie in 16 bytes at most; two such quads, of two rows or two columns, fill a
// register. Products are added in pairs of 16-bit values, which is exact.
#include "imaging/scaling/PackedTaps.h"
#include "imaging/scaling/RowFilter.h"
#include "platform/Wide.h"

#if defined(__x86_64__)

#include <immintrin.h>

#include <algorithm>
#include <cstring>

namespace {

// The bytes that a shuffle picks out of a quad, the same for both quads of a register.
template <class Pick>
AVX2_INLINE __m256i MakeShuffle(const Pick& pick) {
  alignas(16) char bytes[16];
  for (int i = 0; i < 16; ++i) bytes[i] = static_cast<char>(pick(i));
  return _mm256_broadcastsi128_si256(*reinterpret_cast<const __m128i*>(bytes));
}

template <int kBytes>
struct Shuffles {
  __m256i pair0, pair2;  // two neighbours, as pairs of 16-bit values for each channel
  __m256i first;         // the first pixel that contributes, as 32-bit values
  __m256i wide;          // all four, with 4 bytes each

  AVX2_INLINE explicit Shuffles(int lead) {
    auto byte = [](int pixel, int channel) { return channel < kBytes ? pixel * kBytes + channel : -1; };
    pair0 = MakeShuffle([&](int i) { return i % 2 ? -1 : byte(i / 2 % 2, i / 4); });
    pair2 = MakeShuffle([&](int i) { return i % 2 ? -1 : byte(i / 2 % 2 + 2, i / 4); });
    first = MakeShuffle([&](int i) { return i % 4 ? -1 : byte(lead, i / 4); });
    wide = MakeShuffle([&](int i) { return byte(i / 4, i % 4); });
  }
};

// Four pixels at work, two in each register.
struct Four {
  __m256i low, high;
};

AVX2_INLINE Four Shuffle(const Four& quads, __m256i shuffle) {
  return {_mm256_shuffle_epi8(quads.low, shuffle), _mm256_shuffle_epi8(quads.high, shuffle)};
}

AVX2_INLINE void AddPairs(Four& sums, const Four& pairs, const int16_t* weights) {
  int32_t two;
  std::memcpy(&two, weights, sizeof two);
  __m256i factors = _mm256_set1_epi32(two);
  sums.low = _mm256_add_epi32(sums.low, _mm256_madd_epi16(pairs.low, factors));
  sums.high = _mm256_add_epi32(sums.high, _mm256_madd_epi16(pairs.high, factors));
}

// As four pixels of 4 bytes.
AVX2_INLINE __m128i Pack(const Four& values) {
  __m256i words = _mm256_packs_epi32(values.low, values.high);
  __m256i bytes = _mm256_packus_epi16(words, words);
  return _mm_unpacklo_epi32(_mm256_castsi256_si128(bytes), _mm256_extracti128_si256(bytes, 1));
}

template <bool kAlpha>
AVX2_INLINE __m256i Round(__m256i sums) {
  if (kAlpha) {
    // Alpha is the nearest whole number to sum / 65535, so that opaque stays opaque.
    // (n + 1 + (n >> 16)) >> 16 divides by it exactly.
    __m256i alpha = _mm256_blend_epi32(_mm256_setzero_si256(), _mm256_set1_epi32(-1), 0x88);
    sums = _mm256_add_epi32(sums, _mm256_srli_epi32(alpha, 17));
    __m256i carry = _mm256_and_si256(_mm256_srai_epi32(sums, 16), alpha);
    sums = _mm256_sub_epi32(_mm256_add_epi32(sums, carry), alpha);
  }
  return _mm256_srai_epi32(sums, 16);
}

// 64 bits for each of the four, in the order 0, 2, 1, 3: all set where it is 0.
AVX2_INLINE __m256i WhichAreZero(const Four& values) {
  return _mm256_cmpeq_epi64(_mm256_packs_epi32(values.low, values.high), _mm256_setzero_si256());
}

// Which of the four come from pixels that are all alike, as masks of 4 bytes.
template <int kBytes, class Quads>
AVX2 __attribute__((noinline)) __m128i WhichAreFlat(Quads quads, const Taps& taps) {
  const Shuffles<kBytes> shuffles(taps.lead);
  const __m256i repeat = MakeShuffle([&](int i) { return taps.lead * 4 + i % 4; });
  Four first = Shuffle(Shuffle(quads.Get(0), shuffles.wide), repeat);
  Four difference = {_mm256_setzero_si256(), _mm256_setzero_si256()};
  const __m256i places = _mm256_setr_epi32(0, 1, 2, 3, 0, 1, 2, 3);
  for (int quad = 0; quad < taps.quads; ++quad) {
    Four pixels = Shuffle(quads.Get(quad), shuffles.wide);
    __m256i place = _mm256_add_epi32(places, _mm256_set1_epi32(quad * kQuad - taps.lead));
    __m256i counts = _mm256_andnot_si256(_mm256_srai_epi32(place, 31),
                                         _mm256_cmpgt_epi32(_mm256_set1_epi32(taps.count), place));
    __m256i low = _mm256_and_si256(_mm256_xor_si256(pixels.low, first.low), counts);
    __m256i high = _mm256_and_si256(_mm256_xor_si256(pixels.high, first.high), counts);
    difference = {_mm256_or_si256(difference.low, low), _mm256_or_si256(difference.high, high)};
  }
  __m256i masks = WhichAreZero(difference);
  masks = _mm256_packs_epi32(masks, masks);
  return _mm_unpacklo_epi32(_mm256_castsi256_si128(masks), _mm256_extracti128_si256(masks, 1));
}

template <int kBytes, bool kAlpha, class Quads>
AVX2_INLINE __m128i Filter(Quads quads, const Taps& taps, const int16_t* weights,
                           const Shuffles<kBytes>& shuffles) {
  Four sums = {_mm256_setzero_si256(), _mm256_setzero_si256()};
  if (taps.parts == 1) {
    for (int quad = 0; quad < taps.quads; ++quad, weights += kQuad) {
      Four pixels = quads.Get(quad);
      AddPairs(sums, Shuffle(pixels, shuffles.pair0), weights);
      AddPairs(sums, Shuffle(pixels, shuffles.pair2), weights + 2);
    }
  } else {
    for (int quad = 0; quad < taps.quads; ++quad) {
      Four pixels = quads.Get(quad);
      Four pairs0 = Shuffle(pixels, shuffles.pair0), pairs2 = Shuffle(pixels, shuffles.pair2);
      for (int part = 0; part < taps.parts; ++part, weights += kQuad) {
        AddPairs(sums, pairs0, weights);
        AddPairs(sums, pairs2, weights + 2);
      }
    }
  }
  __m128i result = Pack({Round<kAlpha>(sums.low), Round<kAlpha>(sums.high)});

  // The weights don't add up to 1 exactly, so pixels that are all alike stay as they are. Their sum is the
  // total times that pixel; hardly any other has all of its channels like this.
  Four first = Shuffle(quads.Get(0), shuffles.first);
  __m256i total = _mm256_set1_epi32(taps.total);
  __m256i maybeFlat = WhichAreZero({_mm256_sub_epi32(sums.low, _mm256_mullo_epi32(first.low, total)),
                                    _mm256_sub_epi32(sums.high, _mm256_mullo_epi32(first.high, total))});
  if (!_mm256_testz_si256(maybeFlat, maybeFlat)) [[unlikely]]
    result = _mm_blendv_epi8(result, Pack(first), WhichAreFlat<kBytes>(quads, taps));
  return result;
}

AVX2_INLINE __m256i LoadTwo(const uint8_t* low, const uint8_t* high) {
  return _mm256_inserti128_si256(
      _mm256_castsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(low))),
      _mm_loadu_si128(reinterpret_cast<const __m128i*>(high)), 1);
}

// Quads of four rows, at one place.
template <int kBytes>
struct RowQuads {
  const uint8_t* const* rows;
  size_t at;
  AVX2_INLINE Four Get(int quad) const {
    size_t place = at + size_t{1} * quad * kQuad * kBytes;
    return {LoadTwo(rows[0] + place, rows[1] + place), LoadTwo(rows[2] + place, rows[3] + place)};
  }
};

// Quads of four columns. A group holds the four rows' pixels of one column, then those of the next.
struct ColumnQuads {
  const uint8_t* const* groups;
  size_t at;
  AVX2_INLINE Four Get(int quad) const {
    auto* pixels = reinterpret_cast<const __m256i*>(groups[quad] + at);
    return {_mm256_loadu_si256(pixels), _mm256_loadu_si256(pixels + 1)};
  }
};

template <int kBytes>
class WideRowFilter : public RowFilter {
 public:
  explicit WideRowFilter(const RowFilterChoice& choice)
      : m_across(choice.across, false), m_down(choice.down, true) {}

  // With room for the last quad.
  size_t GetGroupBytes() const override { return size_t{16} * (m_across.GetLength() + kQuad - 1); }

  AVX2 void Across(const uint8_t* const* rows, uint8_t* const* groups) override {
    const Shuffles<kBytes> shuffles(0);
    uint8_t* group = groups[0];
    for (int x = 0; x < m_across.GetLength(); ++x, group += 16) {
      const Taps& taps = m_across[x];
      RowQuads<kBytes> quads = {rows, size_t{1} * taps.start * kBytes};
      __m128i pixels = Filter<kBytes, kBytes == 4>(quads, taps, m_across.GetWeights(x), shuffles);
      _mm_storeu_si128(reinterpret_cast<__m128i*>(group), pixels);
    }
  }

  AVX2 void Down(int y, const uint8_t* const* groups, uint8_t* target) const override {
    const int width = m_across.GetLength();
    const Taps& taps = m_down[y];
    const Shuffles<4> shuffles(taps.lead);
    for (int x = 0; x < width; x += kQuad, target += kQuad * kBytes) {
      ColumnQuads quads = {groups, size_t{16} * x};
      alignas(16) uint8_t pixels[16];
      _mm_store_si128(reinterpret_cast<__m128i*>(pixels),
                      Filter<4, kBytes == 4>(quads, taps, m_down.GetWeights(y), shuffles));
      for (int i = 0; i < std::min(kQuad, width - x); ++i)
        std::memcpy(target + i * kBytes, pixels + i * 4, kBytes);
    }
  }

 private:
  PackedTaps m_across, m_down;
};

}  // namespace

std::unique_ptr<RowFilter> MakeWideRowFilter(const RowFilterChoice& choice) {
  if (!HasAvx2()) return nullptr;
  switch (choice.format) {
    case kFormatGrey8:
    case kFormatPalette8: return std::make_unique<WideRowFilter<1>>(choice);
    case kFormat24: return std::make_unique<WideRowFilter<3>>(choice);
    case kFormat32: return std::make_unique<WideRowFilter<4>>(choice);
    case kFormat64: return choice.singlePrecision ? MakeWideRowFilter64(choice) : nullptr;
    default: return nullptr;
  }
}

#else

std::unique_ptr<RowFilter> MakeWideRowFilter(const RowFilterChoice&) { return nullptr; }

#endif
