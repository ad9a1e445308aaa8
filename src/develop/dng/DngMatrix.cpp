/*
 * Does the small matrix arithmetic behind colour conversion. Failure travels as a matrix of 0 by
 * 0: sizes that don't fit, or a square without an inverse, give one, and a product, sum or inverse
 * made from it is empty again, so a caller can chain steps and test the last.
 */
#include "develop/dng/DngMatrix.h"

#include <algorithm>
#include <cmath>

namespace {

dng_matrix Transpose(const dng_matrix& matrix) {
  dng_matrix result = {.rows = matrix.columns, .columns = matrix.rows};
  for (int i = 0; i < result.rows; ++i)
    for (int j = 0; j < result.columns; ++j) result.entries[i][j] = matrix.entries[j][i];
  return result;
}

// By elimination, each column from its largest entry.
dng_matrix InvertSquare(dng_matrix matrix) {
  const int size = matrix.rows;
  dng_matrix inverse = {.rows = size, .columns = size};
  for (int i = 0; i < size; ++i) inverse.entries[i][i] = 1;
  auto& from = matrix.entries;
  auto& to = inverse.entries;
  for (int k = 0; k < size; ++k) {
    int best = k;
    for (int i = k + 1; i < size; ++i)
      if (std::abs(from[i][k]) > std::abs(from[best][k])) best = i;
    // Both matrices swap the same rows, so the steps that turn `from` into the identity turn `to`
    // into the inverse.
    std::swap(from[k], from[best]), std::swap(to[k], to[best]);
    const double pivot = from[k][k];
    // Negated so that NaN ends here too, as it fails every comparison. If even the largest entry
    // left is this small, the columns count as dependent.
    if (!(std::abs(pivot) > 1e-12) || std::isinf(pivot)) return {};
    for (int j = 0; j < size; ++j) from[k][j] = from[k][j] / pivot, to[k][j] = to[k][j] / pivot;
    for (int i = 0; i < size; ++i) {
      // A copy, because the loop overwrites from[i][k] once j reaches k, and later columns still
      // need the old value.
      const double share = from[i][k];
      if (i == k) continue;
      for (int j = 0; j < size; ++j)
        from[i][j] = from[i][j] - share * from[k][j], to[i][j] = to[i][j] - share * to[k][j];
    }
  }
  return inverse;
}

}  // namespace

double dng_vector::MinEntry() const { return *std::min_element(entries.begin(), entries.begin() + count); }
double dng_vector::MaxEntry() const { return *std::max_element(entries.begin(), entries.begin() + count); }

dng_matrix dng_vector::AsDiagonal() const {
  dng_matrix result = {.rows = count, .columns = count};
  for (int i = 0; i < count; ++i) result.entries[i][i] = entries[i];
  return result;
}

dng_matrix operator*(const dng_matrix& a, const dng_matrix& b) {
  if (a.columns != b.rows) return {};
  dng_matrix result = {.rows = a.rows, .columns = b.columns};
  for (int i = 0; i < a.rows; ++i)
    for (int j = 0; j < b.columns; ++j)
      for (int k = 0; k < b.rows; ++k)
        result.entries[i][j] = result.entries[i][j] + a.entries[i][k] * b.entries[k][j];
  return result;
}

dng_matrix operator*(double factor, const dng_matrix& matrix) {
  dng_matrix result = matrix;
  for (auto& row : result.entries)
    for (auto& entry : row) entry = factor * entry;
  return result;
}

dng_matrix operator+(const dng_matrix& a, const dng_matrix& b) {
  if (a.rows != b.rows || a.columns != b.columns) return {};
  dng_matrix result = a;
  for (int i = 0; i < a.rows; ++i)
    for (int j = 0; j < a.columns; ++j) result.entries[i][j] = a.entries[i][j] + b.entries[i][j];
  return result;
}

dng_vector operator*(const dng_matrix& matrix, const dng_vector& vector) {
  dng_vector result = {.count = matrix.rows};
  // A shorter vector counts as filled up with 0 and a longer one is cut; no size is refused here,
  // unlike in the product of matrices.
  for (int i = 0; i < matrix.rows; ++i)
    for (int j = 0; j < std::min(matrix.columns, vector.count); ++j)
      result.entries[i] += matrix.entries[i][j] * vector.entries[j];
  return result;
}

dng_matrix Invert(const dng_matrix& matrix, const dng_matrix& reduction) {
  if (matrix.rows == matrix.columns) return InvertSquare(matrix);
  if (matrix.rows < matrix.columns) return {};
  const bool isReduced = reduction.rows == matrix.columns && reduction.columns == matrix.rows;
  const dng_matrix fewer = isReduced ? reduction : Transpose(matrix);
  // With a matrix of 4 by 3, `fewer` is 3 by 4 and the inverted product 3 by 3; the result, 3 by
  // 4, times the matrix gives the identity.
  return InvertSquare(fewer * matrix) * fewer;
}
