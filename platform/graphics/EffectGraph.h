// Draws an image with all the effects behind it.
#pragma once

#include "platform/graphics/GlDevice.h"

namespace platform {

// At 0, 0 of the target, as much as lies in the part; what is there shows through.
void DrawImageOn(GlDevice& device, ID2D1Image* image, const Texture& target, const RECT& part);

}  // namespace platform
