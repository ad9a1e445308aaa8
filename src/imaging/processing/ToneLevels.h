// The tones of an image through tables: black and white points, contrast, exposure, gamma.
// Levels count in the image's own units: 0 to 255, or to 65535 where channels have 16 bits.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

// As it stands it changes nothing in images of 8 bits a channel.
struct ToneAdjustParams {
  int32_t black = 0, white = 255;  // become 0 and full brightness
  int32_t contrast = 0;            // 50 follow a sine altogether
  int32_t brightness = 0;          // per cent of the full brightness
  double exposure = 0;             // each 1 doubles the light; highlights are spared
  double gamma = 1;
  double curve = 0;  // brightens, or darkens below 0; both make colours stronger
};

struct LevelsParams {
  int32_t low = 0, high = 255;  // become 0 and full brightness
  double gamma = 1;
};

// Images of 8, 24, 32 and 64 bits and 16-bit greys; colours of a palette become greys. Shown clipping paints
// pixels red that lose their highlights, and green those that lose their shadows, in images without a
// palette. Empty for other formats, when white isn't above black, and when stopped.
CDIBHandle ApplyToneDIB(const CDIBHandle& source, const ToneAdjustParams& params,
                        const Progress& progress = {}, bool showClipping = false);
// Images of 24, 32 and 64 bits. Shown clipping paints what lies outside the levels.
CDIBHandle ApplyLevelsRGBDIB(const CDIBHandle& source, const LevelsParams& red, const LevelsParams& green,
                             const LevelsParams& blue, const Progress& progress = {},
                             bool showClipping = false);

// The same into an image of the source's size and kind, which may be the source. Nothing is written when the
// arguments don't suit; after a stop the rows before it are. The callback hears of each per cent.
bool IP_ApplyToneAdjustment(const CDIBHandle& source, const CDIBHandle& result,
                            const ToneAdjustParams& params, const Progress& progress = {},
                            bool showClipping = false);
bool IP_ApplyLevelsRGB(const CDIBHandle& source, const CDIBHandle& result, const LevelsParams& red,
                       const LevelsParams& green, const LevelsParams& blue, const Progress& progress = {},
                       bool showClipping = false);
