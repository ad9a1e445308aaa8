/*
 * Finds starting values for corrections by counting pixels. IP_GetAutoExposure takes the caller's
 * histogram or makes one, sums it from below and turns one level into a number of doublings.
 * IP_GetClipColors needs no histogram: CountSums sorts the pixels into bins by the sum of their
 * channels, and FindBin walks those from either end until the given share is passed.
 */
#include "imaging/processing/AutoExposure.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "imaging/core/SrgbCurve.h"

std::optional<double> IP_GetAutoExposure(const CDIBHandle& image, const CHistogramCache* histogram,
                                         double perCent, const Progress& progress) {
  if (!image) return {};
  CHistogramCache own;
  if (!histogram && own.Compute(image, progress)) histogram = &own;
  if (!histogram || !histogram->HasLevelsOf(image)) return {};

  const auto& [red, green, blue, luminance] = histogram->GetCounts();
  std::vector<int64_t> counts(luminance.begin(), luminance.end());
  const int levels = static_cast<int>(counts.size());
  // A coloured pixel counts three times, once per channel. Only shares of the total are used
  // below, so the factor cancels out.
  if (!image->IsGrey())
    for (int i = 0; i < levels; ++i) counts[i] = int64_t{red[i]} + green[i] + blue[i];
  std::partial_sum(counts.begin(), counts.end(), counts.begin());
  const auto total = static_cast<double>(counts.back());
  // Stops at the highest level with more than perCent of the counts above it. At 0 per cent, with
  // level 200 the brightest in use, that is 199.
  int level = levels - 1;
  while (level >= 0 && !(1 - static_cast<double>(counts[level]) / total > perCent * 0.01)) --level;

  // A level that decodes to a quarter of full light needs two doublings: log(4) / log(2) = 2.
  return std::log(1 / DecodeSrgb(double{1} * level / levels)) / std::log(2.0);
}

namespace {

// The pixels whose channels have the same sum.
struct SumBin {
  int64_t count = 0, red = 0, green = 0, blue = 0;

  ClipColors::Color GetMean() const {
    auto mean = [&](int64_t sum) {
      // The count must not be 0, which holds because FindBin doesn't stop on an empty bin.
      return static_cast<int>(static_cast<double>(sum) / static_cast<double>(count) + 0.5);
    };
    return {mean(red), mean(green), mean(blue)};
  }
};

template <class Pixel>
std::vector<SumBin> CountSums(const CDIB& image) {
  // One bin for each sum from 0 to three times the maximum, 766 of them at 8 bits.
  std::vector<SumBin> bins(3 * kFull<Pixel> + 1);
  for (int y = 0; y < image.GetHeight(); ++y) {
    const auto* row = PixelRow<Pixel>(image, y);
    for (int x = 0; x < image.GetWidth(); ++x) {
      const Pixel& pixel = row[x];
      SumBin& bin = bins[pixel.red + pixel.green + pixel.blue];
      ++bin.count;
      bin.red += pixel.red;
      bin.green += pixel.green;
      bin.blue += pixel.blue;
    }
  }
  return bins;
}

// The first bin with pixels that has that many before it; `end` when there is none.
template <class Bin>
Bin FindBin(Bin bin, Bin end, int64_t pixels) {
  // With counts of 0, 5, 0 and 7 and 5 pixels to pass, the walk skips the empty third bin and
  // stops at the fourth.
  for (int64_t passed = 0; bin != end && (bin->count == 0 || passed < pixels); ++bin) passed += bin->count;
  return bin;
}

}  // namespace

std::optional<ClipColors> IP_GetClipColors(const CDIBHandle& image, ClipShares shares) {
  if (!image) return {};
  // Indices say nothing about brightness.
  CDIBHandle source = image->GetBitCount() == 8 ? ConvertDIBToFormat(image, kFormat24) : image;
  std::optional<ClipColors> colors;
  if (source) {
    WithPixels<Bgr24, Bgra32, Rgba64>(*source, [&]<class Pixel>() {
      const std::vector<SumBin> bins = CountSums<Pixel>(*source);
      auto dark = FindBin(bins.begin(), bins.end(), GetShareOfPixels(*source, shares.low));
      // Reverse iterators let the same search run down from the brightest sum.
      auto bright = FindBin(bins.rbegin(), bins.rend(), GetShareOfPixels(*source, shares.high));
      if (dark != bins.end() && bright != bins.rend()) colors = {dark->GetMean(), bright->GetMean()};
      return true;
    });
  }
  return colors;
}
