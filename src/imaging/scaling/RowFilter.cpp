#include "imaging/scaling/RowFilter.h"

#include <algorithm>
#include <cmath>
#include <cstring>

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
    flat &= std::memcmp(pixel, reference, Pixel::kBytes) == 0;
    auto weight = static_cast<Sum>(list[k].weight);
    for (int c = 0; c < Pixel::kChannels; ++c) sums[c] += pixel[c] * weight;
  }
  for (int c = 0; c < Pixel::kChannels; ++c) out[c] = flat ? reference[c] : Pixel::Finish(sums[c], c);
}

template <class Pixel>
class PlainRowFilter : public RowFilter {
 public:
  explicit PlainRowFilter(const RowFilterChoice& choice) : m_across(choice.across), m_down(choice.down) {}

  size_t GetGroupBytes() const override { return size_t{kGroup} * m_across.GetLength() * Pixel::kBytes; }

  void Across(const uint8_t* const* rows, uint8_t* const* groups) override {
    int width = m_across.GetLength();
    for (int x = 0; x < width; ++x) {
      ContributionList list = m_across[x];
      for (int row = 0; row < kGroup; ++row) {
        FilterPixel<Pixel>(
            list, [&](size_t k) { return At(rows[row], list[k].pixel); }, At(groups[0], row * width + x));
      }
    }
  }

  void Down(int y, const uint8_t* const* groups, uint8_t* target) const override {
    ContributionList list = m_down[y];
    int width = m_across.GetLength();
    int first = m_down.GetRange(y).first / kGroup;
    auto row = [&](int y) { return At(groups[y / kGroup - first], y % kGroup * width); };
    for (int x = 0; x < width; ++x) {
      FilterPixel<Pixel>(
          list, [&](size_t k) { return row(list[k].pixel) + x * Pixel::kChannels; }, At(target, x));
    }
  }

 private:
  using Sample = typename Pixel::Sample;
  static const Sample* At(const uint8_t* row, int x) {
    return reinterpret_cast<const Sample*>(row) + x * Pixel::kChannels;
  }
  static Sample* At(uint8_t* row, int x) { return reinterpret_cast<Sample*>(row) + x * Pixel::kChannels; }

  const ContributionTable &m_across, &m_down;
};

}  // namespace

std::unique_ptr<RowFilter> MakePlainRowFilter(const RowFilterChoice& choice) {
  switch (choice.format) {
    case kFormat24: return std::make_unique<PlainRowFilter<PixelOf<uint8_t, int32_t, 3>>>(choice);
    case kFormat32: return std::make_unique<PlainRowFilter<PixelOf<uint8_t, int32_t, 4>>>(choice);
    case kFormatGrey16: return std::make_unique<PlainRowFilter<PixelOf<uint16_t, int64_t, 1>>>(choice);
    case kFormat64:
      if (choice.singlePrecision)
        return std::make_unique<PlainRowFilter<PixelOf<uint16_t, float, 4>>>(choice);
      return std::make_unique<PlainRowFilter<PixelOf<uint16_t, int64_t, 4>>>(choice);
    default: return std::make_unique<PlainRowFilter<PixelOf<uint8_t, int32_t, 1>>>(choice);
  }
}

std::unique_ptr<RowFilter> MakeRowFilter(const RowFilterChoice& choice) {
  for (auto* make : {MakeRowFilter512, MakeWideRowFilter})
    if (auto filter = make(choice)) return filter;
  return MakePlainRowFilter(choice);
}
