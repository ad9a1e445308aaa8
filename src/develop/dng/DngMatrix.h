// Matrices and vectors between colour spaces, of up to four planes each.
#pragma once

#include <array>

#include "foundation/Real.h"

struct dng_matrix {
  int rows = 0;  // 0 and 0: there is none
  int columns = 0;
  std::array<std::array<Real<double>, 4>, 4> entries = {};  // [row][column]; 0 beyond the size

  bool IsEmpty() const { return rows == 0 || columns == 0; }
  bool operator==(const dng_matrix&) const = default;
};

struct dng_vector {
  int count = 0;
  std::array<double, 4> entries = {};

  double MinEntry() const;
  double MaxEntry() const;
  dng_matrix AsDiagonal() const;
};

// Empty when the sizes don't fit.
dng_matrix operator*(const dng_matrix& a, const dng_matrix& b);
dng_matrix operator*(double factor, const dng_matrix& matrix);
dng_matrix operator+(const dng_matrix& a, const dng_matrix& b);
dng_vector operator*(const dng_matrix& matrix, const dng_vector& vector);

// Empty when there is no inverse. One with more rows than columns goes back by the shortest way, or by the
// one that a reduction to as many rows as columns tells.
dng_matrix Invert(const dng_matrix& matrix, const dng_matrix& reduction = {});
