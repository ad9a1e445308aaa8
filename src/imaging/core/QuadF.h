// A quadrilateral with corners between the pixels.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "platform/Types.h"

struct QuadF {
  struct Corner {
    float x = 0, y = 0;
  };
  std::array<Corner, 4> corners;

  // x' = x m11 + y m21 + dx and y' = x m12 + y m22 + dy, the matrix being m11, m12, m21, m22, dx, dy.
  void Transform(const float matrix[6]) {
    for (Corner& corner : corners) corner = Apply(matrix, corner);
  }
  // Each corner by a matrix of its own.
  void TransformCorners(const float matrices[24]) {
    for (Corner& corner : corners) corner = Apply(matrices, corner), matrices += 6;
  }

  // Cut off to whole pixels towards zero.
  RECT GetBounds() const {
    auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
    auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
    return {static_cast<LONG>(left), static_cast<LONG>(top), static_cast<LONG>(right),
            static_cast<LONG>(bottom)};
  }

  float GetEdge01Length() const { return Distance(corners[0], corners[1]); }
  float GetEdge03Length() const { return Distance(corners[0], corners[3]); }

  // The very same numbers, bit by bit.
  bool operator==(const QuadF& other) const { return std::memcmp(this, &other, sizeof(*this)) == 0; }

 private:
  static Corner Apply(const float m[6], Corner c) {
    return {c.x * m[0] + c.y * m[2] + m[4], c.x * m[1] + c.y * m[3] + m[5]};
  }
  static float Distance(Corner a, Corner b) { return std::hypot(a.x - b.x, a.y - b.y); }
};
