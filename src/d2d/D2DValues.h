// Rectangles, colours and blend modes in the form that the graphics device takes.
#pragma once

#include "platform/graphics/Direct2D.h"

constexpr D2D1_RECT_F ToD2DRectF(const RECT& r) {
  auto real = [](LONG side) { return static_cast<float>(side); };
  return {real(r.left), real(r.top), real(r.right), real(r.bottom)};
}

// Red is the colour's low byte; the opacity is a percentage.
D2D1_COLOR_F ColorRefToD2DColorF(int32_t color, int32_t opacity);

// For a layer's blend mode. Numbers without a mode of their own darken.
D2D1_BLEND_MODE GetD2DBlendMode(uint32_t mode);
