// The directional blur of the built-in effect, on the processor.
#pragma once

#include "platform/graphics/GlDevice.h"

namespace platform {

struct BlurLine {
  float deviation;  // nothing happens unless it is above 0
  float degrees;    // counter-clockwise with row 0 on top
};

// Both pictures have this size. The line is never longer than their diagonal, to either side; at the edges
// the picture is mirrored.
void BlurAlongLine(const PixelRows& source, const PixelRows& result, D2D1_SIZE_U size, const BlurLine& line);

}  // namespace platform
