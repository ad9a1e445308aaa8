// Larger and smaller copies of pictures, and sums of two, for bytes and 16 bits: where no graphics card
// draws, shaders take several times as long.
#pragma once

#include "platform/graphics/GlDevice.h"

namespace platform {

// Each pixel is the mean of a box around its place in the input, `step` of the input's pixels from the next
// one: what lies beneath it or, where the picture grows, one pixel's size. False for other kinds of pictures.
bool DrawScaled(GlDevice& device, const GlDrawing& drawing, const D2D1_VECTOR_2F& step);

// c.x · a · b + c.y · a + c.z · b + c.w. False as well where one of both doesn't cover all.
bool DrawSum(GlDevice& device, const GlDrawing& drawing, const D2D1_VECTOR_4F& c);

}  // namespace platform
