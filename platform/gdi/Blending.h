// Rows of colours that become denser together: the arithmetic behind AlphaBlend.
#pragma once

#include <span>

#include "platform/gdi/Surface.h"

namespace platform {

// Moves every colour of the row towards others, or towards a single one, by `opacity` of 255. Alpha becomes
// 0.
void BlendRow(std::span<Argb> below, std::span<const Argb> above, int opacity);
void BlendRow(std::span<Argb> below, Argb above, int opacity);

}  // namespace platform
