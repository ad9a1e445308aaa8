// The Gaussian blur of the built-in effect, on the processor: the software rasteriser takes five times as
// long.
#pragma once

#include "platform/graphics/GlDevice.h"

namespace platform {

// Both pictures have this size. At the edges the picture is mirrored. A deviation below 0, or one that is no
// number, counts as 0.
void BlurPixels(const PixelRows& source, const PixelRows& result, D2D1_SIZE_U size, float deviation);

}  // namespace platform
