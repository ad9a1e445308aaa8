#include "imaging/processing/RowFilter.h"

#include <algorithm>
#include <cmath>

namespace {

template <class SampleType, class SumType, int kCount>
struct PixelOf {
  using Sample = SampleType;
  using Sum = SumType;  // int32_t, int64_t or float
  static constexpr int kChannels = kCount;
  static constexpr int kBytes = kCount * sizeof(Sample);
  static constexpr int kLargest = sizeof(Sample) == 1 ? 255 : 65535;

  static Sample Finish(Sum sum, int channel) {
    if constexpr (std::is_same_v<Sum, float>) {
      return static_cast<Sample>(std::lrint(std::clamp(sum / 65535, 0.0f, 65535.0f)));
    } else {
      // Alpha is rounded, so that opaque stays opaque.
      Sum value = channel == 3 ? std::lrint(static_cast<float>(sum * (1.0 / 65535))) : sum >> 16;
      return static_cast<Sample>(std::clamp<Sum>(value, 0, kLargest));
    }
  }
};

// Where all pixels are alike the result is that very pixel: the weights don't add up to 1 exactly.
template <class Pixel, class At>
inline void FilterPixel(ContributionList list, const At& at, typename Pixel::Sample* out) {
  using Sum = typename Pixel::Sum;
  const auto* reference = at(0);
  Sum sums[Pixel::kChannels] = {};
  bool flat = true;
  for (size_t k = 0; k < list.size(); ++k) {
    const auto* pixel = at(k);
    for (int c = 0; c < Pixel::kChannels; ++c) {
      flat &= pixel[c] == reference[c];
      sums[c] += static_cast<Sum>(pixel[c]) * static_cast<Sum>(list[k].weight);
    }
  }
  for (int c = 0; c < Pixel::kChannels; ++c) out[c] = flat ? reference[c] : Pixel::Finish(sums[c], c);
}

template <class Pixel>
class PlainRowFilter : public RowFilter {
 public:
  explicit PlainRowFilter(const ContributionTable& across) : m_across(across) {}

  int GetFilteredBytes() const override { return Pixel::kBytes; }

  void Across(const uint8_t* const* rows, int count, Columns columns,
              uint8_t* const* filtered) const override {
    for (int x = columns.first; x < columns.end; ++x) {
      ContributionList list = m_across[x];
      for (int i = 0; i < count; ++i) {
        FilterPixel<Pixel>(
            list, [&](size_t k) { return At(rows[i], list[k].pixel); }, At(filtered[i], x - columns.first));
      }
    }
  }

  void Down(ContributionList list, const uint8_t* const* rows, int width, uint8_t* target) const override {
    for (int x = 0; x < width; ++x)
      FilterPixel<Pixel>(
          list, [&](size_t k) { return At(rows[k], x); }, At(target, x));
  }

 private:
  using Sample = typename Pixel::Sample;
  static const Sample* At(const uint8_t* row, int x) {
    return reinterpret_cast<const Sample*>(row) + x * Pixel::kChannels;
  }
  static Sample* At(uint8_t* row, int x) { return reinterpret_cast<Sample*>(row) + x * Pixel::kChannels; }

  const ContributionTable& m_across;
};

}  // namespace

std::unique_ptr<RowFilter> MakePlainRowFilter(const RowFilterChoice& choice,
                                              const ContributionTable& across) {
  switch (choice.format) {
    case kFormat24: return std::make_unique<PlainRowFilter<PixelOf<uint8_t, int32_t, 3>>>(across);
    case kFormat32: return std::make_unique<PlainRowFilter<PixelOf<uint8_t, int32_t, 4>>>(across);
    case kFormatGrey16: return std::make_unique<PlainRowFilter<PixelOf<uint16_t, int64_t, 1>>>(across);
    case kFormat64:
      if (choice.singlePrecision)
        return std::make_unique<PlainRowFilter<PixelOf<uint16_t, float, 4>>>(across);
      return std::make_unique<PlainRowFilter<PixelOf<uint16_t, int64_t, 4>>>(across);
    default: return std::make_unique<PlainRowFilter<PixelOf<uint8_t, int32_t, 1>>>(across);
  }
}
