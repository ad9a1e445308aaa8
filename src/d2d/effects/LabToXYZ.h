// CIE L*a*b* to XYZ, in single precision: effects and stored adjustments share these results.
#pragma once

#include <cmath>

// `white` is the reference white as X, Y and Z.
inline void LabToXYZ(const float* lab, float* xyz, const float* white) {
  const float y = (lab[0] + 16) * (1 / 116.0f);
  const float values[] = {lab[1] * 0.002f + y, y, y - lab[2] * 0.005f};
  for (int i = 0; i < 3; ++i) {
    const float f = values[i];
    const bool isLinear = !(f > 6 / 29.0f);
    xyz[i] = (isLinear ? 3 * std::pow(6 / 29.0f, 2.0f) * (f - 4 / 29.0f) : f * f * f) * white[i];
  }
}
