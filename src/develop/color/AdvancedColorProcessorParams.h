// How colours are to change by their hue.
#pragma once

#include <array>

#include "filters/framework/FilterParams.h"
#include "foundation/Real.h"

struct AdvancedColorFields {
  using Curve = std::array<int, 256>;
  using Bands = std::array<Real<float>, 8>;  // red, orange, yellow, green, aqua, blue, purple, magenta

  int mode = 1;                         // 0: curves by hue; 2: all one hue; others: bands of how colours look
  Real<float> saturation = 0;           // -1 takes all colour away
  Real<float> protectedSaturation = 0;  // spares skin and what is colourful already
  // For mode 0, from red over green and blue to red.
  Curve hueCurve = {}, saturationCurve = {}, lightnessCurve = {};
  // For the others.
  Bands hueBands = {}, saturationBands = {}, lightnessBands = {};
  // For mode 2: how much of the saturation stays, and the hue in degrees.
  Real<float> colorizeSaturation = 0, colorizeHue = 0;

  bool operator==(const AdvancedColorFields&) const = default;
};

class CAdvancedColorProcessorParams
    : public TStrictParams<CAdvancedColorProcessorParams, AdvancedColorFields> {};
