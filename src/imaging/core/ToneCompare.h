// Tone and comparison operations on whole images. All answer a new image of the first one's shape, or an
// empty one when a format doesn't suit or the progress callback stops them. Those that compare take an image
// as it was and an adjusted copy, which may be larger but not smaller.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

// 24 bits: a gamma curve whose results run from `low` to `high`.
CDIBHandle ApplyOutputLevelsDIB(const CDIBHandle& source, float gamma, uint32_t high, int32_t low,
                                const Progress& progress = {});

// 24 and 64 bits: at 100 per cent the reference colour (blue, green, red) becomes grey, and the others
// follow.
CDIBHandle RemoveColorCastDIB(const CDIBHandle& source, int32_t amount, const uint8_t* reference,
                              const Progress& progress = {});
// What the reference colour itself becomes; answers `color`.
uint8_t* GetCastRemovedColor(uint8_t* color, int32_t amount, const uint8_t* reference);

// 24 bits: the adjusted image, with a colour where the adjustment made pixels pure white or pure black.
CDIBHandle MarkClippedPixelsDIB(const CDIBHandle& unadjusted, const CDIBHandle& adjusted, COLORREF highlight,
                                COLORREF shadow, const Progress& progress = {});
bool IsWhitePixel(const uint8_t* bgr);
bool IsBlackPixel(const uint8_t* bgr);

enum CompareMode : uint32_t { kCompareHue, kCompareSaturation, kCompareLightness, kCompareChannels };

// 24 and 8 bits: the differences times `gain`. Except for channels, red shows what became less and green what
// became more. 8-bit images have no modes.
CDIBHandle CompareDIB(const CDIBHandle& unadjusted, const CDIBHandle& adjusted, uint32_t gain, uint32_t mode,
                      const Progress& progress = {});

// 24 bits: writes the mean brightness that each brightness of the first image, from 0 to 254, has in the
// second one, to "Curve.txt" in the current folder, one a line. False when that fails.
bool DeriveToneCurveDIB(const CDIBHandle& first, const CDIBHandle& second, const Progress& progress = {});
