// How a raw file tells to straighten what its lens has bent.
#pragma once

#include <array>

#include "foundation/Real.h"

struct dng_warp_params_rectilinear {
  struct Plane {
    std::array<Real<double>, 4> radial = {1, 0, 0, 0};  // for the radius to the power of 0, 2, 4 and 6
    std::array<Real<double>, 2> tangential = {};
    bool operator==(const Plane&) const = default;
  };

  int planeCount = 1;  // colours that have terms of their own
  std::array<Plane, 4> planes;
  Real<double> centerV = 0.5;  // shares of the height and of the width
  Real<double> centerH = 0.5;

  bool operator==(const dng_warp_params_rectilinear&) const = default;
};
