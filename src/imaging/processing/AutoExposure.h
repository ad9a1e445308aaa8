// What automatic corrections of light and colour start from.
#pragma once

#include "imaging/processing/ClipLevels.h"

// The exposure, each 1 doubling the light, that brings the level above which so many per cent of the pixels
// lie up to white. Not finite where all is black. Without a histogram the image is counted first; nothing
// when that fails or the histogram has another number of levels.
std::optional<double> IP_GetAutoExposure(const CDIBHandle& image, const CHistogramCache* histogram,
                                         double perCent, const Progress& progress = {});

struct ClipColors {
  struct Color {
    int red, green, blue;
  };
  Color dark, bright;
};

// The mean colours of the darkest and of the brightest pixels, once that share of the pixels is passed over
// at each end. Images of 8, 24, 32 and 64 bits; nothing for others, and where no pixels are left.
std::optional<ClipColors> IP_GetClipColors(const CDIBHandle& image, ClipShares shares);
