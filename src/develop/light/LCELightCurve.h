// How much light local contrast gives and takes at each level.
#pragma once

#include <span>

class CLCELightCurve {
 public:
  // A bell around `center`, of this height above `base`, over entries that run from 0 to 1. With a flat side
  // it doesn't fall off there.
  static void MakeGaussianCurve(double center, double base, double height, double sigma, bool flatBelow,
                                bool flatAbove, std::span<double> curve);
};
