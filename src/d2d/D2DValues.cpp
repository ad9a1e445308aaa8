/*
 * Turns packed colours and blend mode numbers into Direct2D values.
 */
#include "d2d/D2DValues.h"

#include <iterator>

D2D1_COLOR_F ColorRefToD2DColorF(int32_t color, int32_t opacity) {
  // 0x00FF8000 gives red 0, green 128 / 255 = 0.502 and blue 1. An opacity of 50 gives 0.5;
  // nothing is clamped.
  auto part = [&](int shift) { return static_cast<float>(color >> shift & 0xFF) / 255; };
  return {part(0), part(8), part(16), static_cast<float>(opacity) * 0.01f};
}

D2D1_BLEND_MODE GetD2DBlendMode(uint32_t mode) {
  // The position is the mode's number, so the order must stay: 0 to 17 are listed, 18 and up
  // darken.
  constexpr D2D1_BLEND_MODE kModes[] = {
      D2D1_BLEND_MODE_DARKEN,       D2D1_BLEND_MODE_SCREEN,      D2D1_BLEND_MODE_MULTIPLY,
      D2D1_BLEND_MODE_LINEAR_DODGE, D2D1_BLEND_MODE_LINEAR_BURN, D2D1_BLEND_MODE_OVERLAY,
      D2D1_BLEND_MODE_DIFFERENCE,   D2D1_BLEND_MODE_DARKEN,      D2D1_BLEND_MODE_LIGHTEN,
      D2D1_BLEND_MODE_HARD_LIGHT,   D2D1_BLEND_MODE_SOFT_LIGHT,  D2D1_BLEND_MODE_HUE,
      D2D1_BLEND_MODE_SATURATION,   D2D1_BLEND_MODE_COLOR,       D2D1_BLEND_MODE_LUMINOSITY,
      D2D1_BLEND_MODE_DISSOLVE,     D2D1_BLEND_MODE_DARKEN,      D2D1_BLEND_MODE_SCREEN};
  return mode < std::size(kModes) ? kModes[mode] : D2D1_BLEND_MODE_DARKEN;
}
