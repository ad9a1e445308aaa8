/*
 * Finds the levels to give up through ClipLevels and hands them on as the new black and white.
 * SpreadTones uses one range for the whole image, SpreadColors one for each channel. Both take the
 * levels as an optional, so a count that failed or was stopped comes out as an empty handle, and
 * both pass their ranges through GetRange first.
 */
#include "imaging/processing/AutoLevels.h"

#include "imaging/core/DIB.h"
#include "imaging/processing/ToneLevels.h"

namespace {

// The levels to spread. Between two neighbouring ones an even area would become black.
ClipLevels GetRange(const CDIBHandle& image, const ClipLevels& levels) {
  // An even area on level 100 is found as low 101 and high 99, which takes the full range and so
  // keeps its tones. 101 and 102 do the same, 101 and 103 are spread.
  return levels.high > levels.low + 1 ? levels : ClipLevels{0, image->Is16BitPerChannel() ? 65535 : 255};
}

CDIBHandle SpreadTones(const CDIBHandle& source, const std::optional<ClipLevels>& levels,
                       const Progress& progress, bool showClipping = false) {
  // GetRange may dereference the source, so missing levels have to leave first.
  if (!levels) return {};
  auto [low, high] = GetRange(source, *levels);
  return ApplyToneDIB(source, {.black = low, .white = high}, progress, showClipping);
}

CDIBHandle SpreadColors(const CDIBHandle& source, const std::optional<ClipLevelsRGB>& levels,
                        const Progress& progress, bool showClipping = false) {
  if (!levels) return {};
  // Each channel falls back to the full range by itself: a flat blue stays while red and green are
  // spread.
  auto makeParams = [&](const ClipLevels& channel) {
    auto [low, high] = GetRange(source, channel);
    return LevelsParams{.low = low, .high = high};
  };
  return ApplyLevelsRGBDIB(source, makeParams(levels->red), makeParams(levels->green),
                           makeParams(levels->blue), progress, showClipping);
}

}  // namespace

CDIBHandle AutoLevelsDIB(const CDIBHandle& source, ClipShares shares, const Progress& progress) {
  if (!source) return {};
  // Only 24 bits are corrected by colour here; with a histogram, 32 and 64 bits are as well.
  if (source->GetBitCount() != 24) return AutoToneDIB(source, shares, progress);
  return SpreadColors(source, IP_GetClipLevelsRGB(source, shares, progress), progress);
}

CDIBHandle AutoLevelsDIBFromHistogram(const CDIBHandle& source, ClipShares shares,
                                      const CHistogramCache& histogram, const Progress& progress,
                                      bool showClipping) {
  if (!source) return {};
  if (source->GetBitCount() == 8)
    return AutoToneDIBFromHistogram(source, shares, histogram, progress, showClipping);
  return SpreadColors(source, IP_GetClipLevelsFromHistogramRGB(source, histogram, shares, progress), progress,
                      showClipping);
}

CDIBHandle AutoToneDIB(const CDIBHandle& source, ClipShares shares, const Progress& progress) {
  return SpreadTones(source, IP_GetClipLevels(source, shares, progress), progress);
}

CDIBHandle AutoToneDIBFromHistogram(const CDIBHandle& source, ClipShares shares,
                                    const CHistogramCache& histogram, const Progress& progress,
                                    bool showClipping) {
  return SpreadTones(source, IP_GetClipLevelsFromHistogram(source, histogram, shares, progress), progress,
                     showClipping);
}
