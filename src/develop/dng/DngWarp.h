// How a raw file tells to straighten what its lens has bent. Places count from the optical centre, downwards
// and to the right, in shares of the distance to the farthest corner.
#pragma once

#include <algorithm>
#include <array>

#include "foundation/Real.h"

struct dng_warp_params_rectilinear {
  struct Offset {
    double v, h;
  };
  struct Plane {
    std::array<Real<double>, 4> radial = {1, 0, 0, 0};  // for the radius to the power of 0, 2, 4 and 6
    std::array<Real<double>, 2> tangential = {};
    bool operator==(const Plane&) const = default;

    // What the offset from the centre is multiplied by, for the square of its radius.
    double EvaluateRatio(double r2) const {
      return radial[0] + r2 * (radial[1] + r2 * (radial[2] + r2 * radial[3]));
    }
    // What is added then.
    Offset EvaluateTangential(double r2, Offset at) const {
      const double both = 2 * at.h * at.v;
      return {.v = tangential[1] * both + tangential[0] * (r2 + 2 * at.v * at.v),
              .h = tangential[0] * both + tangential[1] * (r2 + 2 * at.h * at.h)};
    }
  };

  int planeCount = 1;  // colours that have terms of their own, as the file claims
  std::array<Plane, 4> planes;
  Real<double> centerV = 0.5;  // shares of the height and of the width
  Real<double> centerH = 0.5;

  int GetPlaneCount() const { return std::clamp(planeCount, 1, 4); }
  // Whether all stays where it is.
  bool IsNOPAll() const {
    return std::all_of(planes.begin(), planes.begin() + GetPlaneCount(),
                       [](const Plane& plane) { return plane == Plane(); });
  }

  bool operator==(const dng_warp_params_rectilinear&) const = default;
};
