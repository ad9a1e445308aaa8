// Spreads an image's tones over the whole range, giving up a share of its darkest and brightest pixels.
// What lies on a single level, or nearly so, stays as it is. All answer a new image, or an empty one where
// the format doesn't suit or the callback stops them.
#pragma once

#include "imaging/processing/ClipLevels.h"

// Greys of 8 and 16 bits by their brightness, images of 24 bits each colour for itself.
CDIBHandle AutoLevelsDIB(const CDIBHandle& source, ClipShares shares, const Progress& progress = {});
// The same for images of 8, 24, 32 and 64 bits that were counted before.
CDIBHandle AutoLevelsDIBFromHistogram(const CDIBHandle& source, ClipShares shares,
                                      const CHistogramCache& histogram, const Progress& progress = {},
                                      bool showClipping = false);

// All formats by their brightness, so that colours keep their balance.
CDIBHandle AutoToneDIB(const CDIBHandle& source, ClipShares shares, const Progress& progress = {});
CDIBHandle AutoToneDIBFromHistogram(const CDIBHandle& source, ClipShares shares,
                                    const CHistogramCache& histogram, const Progress& progress = {},
                                    bool showClipping = false);
