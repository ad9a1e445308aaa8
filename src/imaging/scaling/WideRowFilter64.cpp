// Pixels of four 16-bit channels, summed in single precision in the order of their contributions.
#include "imaging/scaling/RowFilter.h"
#include "platform/Wide.h"

#if defined(__x86_64__)

#include <immintrin.h>

#include <algorithm>
#include <cstring>

namespace {

constexpr int kPixel = 8;  // bytes

// Two pixels at work.
struct TwoSums {
  // Must be set when the object is made, since Add compares every contribution with it. Adding
  // this same contribution again later leaves no difference.
  __m128i first;  // their first contributions
  __m128i differences = _mm_setzero_si128();
  __m256 sums = _mm256_setzero_ps();

  AVX2_INLINE void Add(__m128i pixels, __m256 weight) {
    // Gathers each bit in which a contribution departs from the first, so one odd channel is
    // enough to mark its pixel.
    differences = _mm_or_si128(differences, _mm_xor_si128(pixels, first));
    // Single precision rounds at each step, so another order of calls can change the lowest bits
    // of the result.
    sums = _mm256_add_ps(sums, _mm256_mul_ps(_mm256_cvtepi32_ps(_mm256_cvtepu16_epi32(pixels)), weight));
  }

  // Where all contributions are alike the pixel stays as it is: the weights don't add up to 1 exactly.
  AVX2_INLINE __m128i Finish() const {
    const __m256 largest = _mm256_set1_ps(65535);
    // Dividing by 65535 takes the scale of the weights out again. The limits apply before the
    // conversion to integers.
    __m256 values = _mm256_min_ps(_mm256_max_ps(_mm256_div_ps(sums, largest), _mm256_setzero_ps()), largest);
    __m256i rounded = _mm256_cvtps_epi32(values);
    __m128i pixels = _mm_packus_epi32(_mm256_castsi256_si128(rounded), _mm256_extracti128_si256(rounded, 1));
    // Compares 64 bits, a whole pixel, so each of the two is decided separately. With weights that
    // add up to 65534, an even 65535 would otherwise come out as 65534.
    return _mm_blendv_epi8(pixels, first, _mm_cmpeq_epi64(differences, _mm_setzero_si128()));
  }
};

// Reads exactly one pixel from each row, so nothing behind a row's last pixel is touched.
AVX2_INLINE __m128i LoadTwo(const uint8_t* low, const uint8_t* high) {
  return _mm_unpacklo_epi64(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(low)),
                            _mm_loadl_epi64(reinterpret_cast<const __m128i*>(high)));
}

AVX2_INLINE __m128i Load(const uint8_t* pixels) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels));
}

// A group holds its rows one after the other.
class WideRowFilter64 : public RowFilter {
 public:
  // The three spare pixels in a row are for Down, which reads four columns at a time: at a width
  // of 5 its second step reads columns 4 to 7.
  explicit WideRowFilter64(const RowFilterChoice& choice)
      : m_across(choice.across), m_down(choice.down), m_stride(size_t{kPixel} * (m_across.GetLength() + 3)) {}

  size_t GetGroupBytes() const override { return kGroup * m_stride; }

  AVX2 void Across(const uint8_t* const* rows, uint8_t* const* groups) override {
    uint8_t* group = groups[0];
    for (int x = 0; x < m_across.GetLength(); ++x, group += kPixel) {
      ContributionList list = m_across[x];
      // Needs at least one contribution for each column, as the first is read before the loop.
      size_t first = size_t{kPixel} * list[0].pixel;
      TwoSums low = {LoadTwo(rows[0] + first, rows[1] + first)};
      TwoSums high = {LoadTwo(rows[2] + first, rows[3] + first)};
      for (const Contribution& entry : list) {
        size_t at = size_t{kPixel} * entry.pixel;
        __m256 weight = _mm256_set1_ps(static_cast<float>(entry.weight));
        low.Add(LoadTwo(rows[0] + at, rows[1] + at), weight);
        high.Add(LoadTwo(rows[2] + at, rows[3] + at), weight);
      }
      __m128i pixels[] = {low.Finish(), high.Finish()};
      // The four results are rows 0 to 3 of this column, so each goes one stride further on. The
      // array has no room for a larger kGroup.
      for (int row = 0; row < kGroup; ++row)
        std::memcpy(group + row * m_stride, reinterpret_cast<uint8_t*>(pixels) + row * kPixel, kPixel);
    }
  }

  AVX2 void Down(int y, const uint8_t* const* groups, uint8_t* target) const override {
    ContributionList list = m_down[y];
    // The caller's groups begin with the one that holds the first row of this range, not with row
    // 0.
    const int firstGroup = m_down.GetRange(y).first / kGroup, width = m_across.GetLength();
    for (int x = 0; x < width; x += 4) {
      const uint8_t* first = GetRow(groups, firstGroup, list[0].pixel) + x * kPixel;
      TwoSums low = {Load(first)}, high = {Load(first + 16)};
      for (const Contribution& entry : list) {
        const uint8_t* pixels = GetRow(groups, firstGroup, entry.pixel) + x * kPixel;
        __m256 weight = _mm256_set1_ps(static_cast<float>(entry.weight));
        low.Add(Load(pixels), weight);
        high.Add(Load(pixels + 16), weight);
      }
      __m128i pixels[] = {low.Finish(), high.Finish()};
      // The last step may have computed columns beyond the width. Only the real ones are copied,
      // so the target needs no spare room.
      std::memcpy(target + x * kPixel, pixels, std::min(4, width - x) * kPixel);
    }
  }

 private:
  const uint8_t* GetRow(const uint8_t* const* groups, int firstGroup, int row) const {
    // With groups of four and a range from row 6, firstGroup is 1, and row 9 is row 1 of
    // groups[1].
    return groups[row / kGroup - firstGroup] + row % kGroup * m_stride;
  }

  // References, so both tables must outlive the filter. They stand before m_stride because its
  // initializer reads m_across.
  const ContributionTable &m_across, &m_down;
  size_t m_stride;
};

}  // namespace

// Doesn't check the processor or the format: MakeWideRowFilter does so before it calls this.
std::unique_ptr<RowFilter> MakeWideRowFilter64(const RowFilterChoice& choice) {
  return std::make_unique<WideRowFilter64>(choice);
}

#endif
