// Conversions to and from palettes and 5-5-5 pixels.
#pragma once

#include "imaging/core/DIBFactory.h"
#include "imaging/core/Progress.h"

// From 5-5-5, 24-bit and palette images (to 24 bits also from 32) to 37, 40, 65, 68, 72, 129, 132 or 136; all
// else gives an empty handle. Without a palette, 16 or 256 colours that suit the image are found in a first
// pass.
CDIBHandle ConvertBitsToFormat(const CDIBHandle& source, int format, const Progress& progress,
                               const RGBQUAD* palette = nullptr, int colorCount = 0);
