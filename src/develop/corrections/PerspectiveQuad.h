// Where the corners of a picture go when its converging lines are set upright.
#pragma once

#include <array>

#include "platform/Types.h"

struct GlobalSettings;

struct PerspectiveQuad {
  // Upper left, upper right, lower right, lower left; their frame begins at 0, 0.
  std::array<POINT, 4> corners;
  SIZE size;  // of that frame, at least 1 x 1
};

// For a picture of that size. The corners are straightened as well, so that one filter does both.
PerspectiveQuad ComputePerspectiveQuad(SIZE size, const GlobalSettings& settings);
