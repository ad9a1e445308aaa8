// How a camera sees colours, under two kinds of light.
#pragma once

#include "develop/dng/DngMatrix.h"

struct dng_camera_profile {
  dng_matrix colorMatrix1, colorMatrix2;
  dng_matrix reductionMatrix1, reductionMatrix2;
  int calibrationIlluminant1 = 17;  // standard light A
  int calibrationIlluminant2 = 21;  // D65

  // Whether the matrices lead from XYZ to so many planes and back; the second may be missing.
  bool IsValid(int planes) const;

  bool operator==(const dng_camera_profile&) const = default;
};
