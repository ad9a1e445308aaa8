// Tone curves that came with the settings of a camera.
#pragma once

#include <array>

struct CameraCurveNodes {
  int nodeCount = 2;
  std::array<double, 256> x = {0, 1}, y = {0, 1};
};

struct CameraCurves {
  int cameraCurvesPresent = 0;
  std::array<CameraCurveNodes, 4> cameraCurves;  // all channels, red, green, blue
};
