// Pictures of bytes over one another, row by row: where no graphics card draws, shaders take many times as
// long. Pixels lie as blue, green, red, alpha, and colours are premultiplied.
#pragma once

#include "platform/graphics/Direct2D.h"

namespace platform {

// The result may be one of the others.
void CompositeRow(const BYTE* below, const BYTE* above, BYTE* result, int pixels);
// False for a mode that is left to shaders.
bool BlendRow(D2D1_BLEND_MODE mode, const BYTE* below, const BYTE* above, BYTE* result, int pixels);

void PremultiplyRow(const BYTE* straight, BYTE* result, int pixels);

// The pixels times the opacity, 255 for all, and times the mask's bytes where there is one.
void FadeRow(const BYTE* source, const BYTE* mask, int opacity, BYTE* result, int pixels);

}  // namespace platform
