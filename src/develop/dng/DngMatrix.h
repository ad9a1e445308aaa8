// A matrix between colour spaces, of up to four planes each.
#pragma once

#include <array>

#include "foundation/Real.h"

struct dng_matrix {
  int rows = 0;  // 0 and 0: there is none
  int columns = 0;
  std::array<std::array<Real<double>, 4>, 4> entries = {};  // [row][column]; 0 beyond the size

  bool operator==(const dng_matrix&) const = default;
};
