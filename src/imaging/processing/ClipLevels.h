// The levels between which an image's tones lie when a share of its darkest and of its brightest pixels is
// given up, so that a correction can spread them over the whole range.
#pragma once

#include <optional>

#include "imaging/analysis/HistogramCache.h"
#include "imaging/analysis/HistogramSet.h"

// Each lies one level inside the last one that is given up: tones from 10 to 200 answer 11 and 199.
struct ClipLevels {
  int low, high;
};
struct ClipLevelsRGB {
  ClipLevels red, green, blue;
};

// Per cent of the pixels.
struct ClipShares {
  double low = 0, high = 0;
};
int64_t GetShareOfPixels(const CDIB& image, double perCent);  // rounded, and never more than all

// Images of 8 (greys), 16 (greys, at their full depth) and 24 bits. Every one of these answers nothing for
// other images and when the callback stops it.
std::optional<ClipLevels> IP_GetClipLevels(const CDIBHandle& source, ClipShares shares,
                                           const Progress& progress = {});
// Images of 8 and 24 bits.
std::optional<ClipLevelsRGB> IP_GetClipLevelsRGB(const CDIBHandle& source, ClipShares shares,
                                                 const Progress& progress = {});

// Images of 8, 24, 32 and 64 bits that were counted before, in as many levels as they have.
std::optional<ClipLevels> IP_GetClipLevelsFromHistogram(const CDIBHandle& source,
                                                        const CHistogramCache& histogram, ClipShares shares,
                                                        const Progress& progress = {});
// In these, high lies above low, unless low is the last level or beyond.
std::optional<ClipLevelsRGB> IP_GetClipLevelsFromHistogramRGB(const CDIBHandle& source,
                                                              const CHistogramCache& histogram,
                                                              ClipShares shares,
                                                              const Progress& progress = {});
std::optional<ClipLevelsRGB> IP_GetClipLevelsFromHistogramSet(const CHistogramSet& histograms,
                                                              ClipShares shares,
                                                              const Progress& progress = {});
// The numbers of pixels to give up at each end.
ClipLevelsRGB FindClipLevelsRGB(const LevelCounts& counts, int64_t lowPixels, int64_t highPixels);
