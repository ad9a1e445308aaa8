/*
 * Turns shares of the pixels into counts and walks a histogram from both ends until those are
 * passed. Two of the IP_ functions count the image themselves, the others take counts made before;
 * each asks progress before the walk, so that a stop answers nothing. FindClipLevels may leave its
 * ends crossed or just outside the bins. FindClipLevelsRGB and the 16-bit case put high back above
 * low where there is room, the rest hand the ends on as found.
 */
#include "imaging/processing/ClipLevels.h"

#include <algorithm>

#include "imaging/core/DIB.h"

namespace {

int64_t GetShare(int64_t pixels, double perCent) {
  // The half rounds to the nearest: 0.5 per cent of 1150 is 5.75 and gives 6. The limit comes
  // before the cast, so a huge perCent can't overflow it; a negative one gives 0.
  double wanted = perCent * 0.01 * static_cast<double>(pixels) + 0.5;
  return wanted > 0 ? static_cast<int64_t>(std::min(wanted, static_cast<double>(pixels))) : 0;
}

// Each end moves on until it has passed more than so many pixels, and then lies one bin behind them.
ClipLevels FindClipLevels(const LevelBins& bins, int64_t lowPixels, int64_t highPixels) {
  const int count = static_cast<int>(bins.size());
  int low = 0, high = count - 1;
  // With 4 pixels on level 10, 3 on level 12 and 4 to give up, the sum passes 4 only at 12, so low
  // is 13. If it never does, low ends at count and high at -1.
  for (int64_t sum = 0; low < count && sum <= lowPixels; ++low) sum += bins[low];
  for (int64_t sum = 0; high >= 0 && sum <= highPixels; --high) sum += bins[high];
  return {low, high};
}

bool IsCounted(const CDIBHandle& source, const CHistogramCache& histogram) {
  if (!histogram.HasLevelsOf(source)) return false;
  int bits = source->GetBitCount();
  return bits == 8 || bits == 24 || bits == 32 || bits == 64;
}

}  // namespace

int64_t GetShareOfPixels(const CDIB& image, double perCent) {
  // Widened before multiplying, as 50000 by 50000 pixels don't fit a 32-bit int.
  return GetShare(int64_t{image.GetWidth()} * image.GetHeight(), perCent);
}

std::optional<ClipLevels> IP_GetClipLevels(const CDIBHandle& source, ClipShares shares,
                                           const Progress& progress) {
  bool isGrey16 = source && source->GetPixelFormat() == kFormatGrey16;
  auto bins =
      isGrey16 ? ComputeGrey16Histogram(source, progress) : ComputeLuminanceHistogram(source, progress);
  if (!bins || !progress.Report(0, 1)) return {};
  ClipLevels levels =
      FindClipLevels(*bins, GetShareOfPixels(*source, shares.low), GetShareOfPixels(*source, shares.high));
  if (!isGrey16) return levels;
  // A bin stands for 256 levels here, so 11 and 199 become 2816 and 50944. Crossed ends become low
  // and low + 1, too close for GetRange in AutoLevels.cpp, which then takes the full range.
  int low = levels.low * 256;
  return ClipLevels{low, std::min(std::max(low + 1, levels.high * 256), 65535)};
}

std::optional<ClipLevelsRGB> IP_GetClipLevelsRGB(const CDIBHandle& source, ClipShares shares,
                                                 const Progress& progress) {
  if (!source || (source->GetBitCount() != 8 && source->GetBitCount() != 24)) return {};
  auto counts = ComputeHistograms(source, CountWhat::kColors, progress);
  if (!counts || !progress.Report(0, 1)) return {};
  const int64_t low = GetShareOfPixels(*source, shares.low), high = GetShareOfPixels(*source, shares.high);
  // Ends stay as found, so a channel on a single level answers high below low.
  return ClipLevelsRGB{FindClipLevels(counts->red, low, high), FindClipLevels(counts->green, low, high),
                       FindClipLevels(counts->blue, low, high)};
}

std::optional<ClipLevels> IP_GetClipLevelsFromHistogram(const CDIBHandle& source,
                                                        const CHistogramCache& histogram, ClipShares shares,
                                                        const Progress& progress) {
  if (!IsCounted(source, histogram) || !progress.Report(0, 1)) return {};
  return FindClipLevels(histogram.GetCounts().luminance, GetShareOfPixels(*source, shares.low),
                        GetShareOfPixels(*source, shares.high));
}

std::optional<ClipLevelsRGB> IP_GetClipLevelsFromHistogramRGB(const CDIBHandle& source,
                                                              const CHistogramCache& histogram,
                                                              ClipShares shares, const Progress& progress) {
  if (!IsCounted(source, histogram) || !progress.Report(0, 1)) return {};
  return FindClipLevelsRGB(histogram.GetCounts(), GetShareOfPixels(*source, shares.low),
                           GetShareOfPixels(*source, shares.high));
}

std::optional<ClipLevelsRGB> IP_GetClipLevelsFromHistogramSet(const CHistogramSet& histograms,
                                                              ClipShares shares, const Progress& progress) {
  if (!histograms.IsValid() || !progress.Report(0, 1)) return {};
  // The set brings its own pixel count, so the shares need no image.
  const int pixels = histograms.GetPixelCount();
  return FindClipLevelsRGB(histograms.GetHistogram().GetCounts(), GetShare(pixels, shares.low),
                           GetShare(pixels, shares.high));
}

ClipLevelsRGB FindClipLevelsRGB(const LevelCounts& counts, int64_t lowPixels, int64_t highPixels) {
  auto find = [=](const LevelBins& bins) {
    auto [low, high] = FindClipLevels(bins, lowPixels, highPixels);
    // Ends of 101 and 99 come out as 101 and 102. The last level limits high but not low: with 256
    // bins and low at 256, high is 255.
    return ClipLevels{low, std::min(std::max(low + 1, high), static_cast<int>(bins.size()) - 1)};
  };
  return {find(counts.red), find(counts.green), find(counts.blue)};
}
