// The frame around points of a picture.
#pragma once

#include <algorithm>
#include <cstdint>

#include "platform/Types.h"

struct PointFrame {
  double left = INT32_MAX, top = INT32_MAX, right = INT32_MIN, bottom = INT32_MIN;

  void Include(POINT point, double reach = 0) {
    left = std::min(left, point.x - reach), right = std::max(right, point.x + reach);
    top = std::min(top, point.y - reach), bottom = std::max(bottom, point.y + reach);
  }
  // Within a picture of that size.
  RECT GetRect(SIZE size) const {
    auto limit = [](double at, int side) { return static_cast<int>(std::clamp<double>(at, 0, side)); };
    return {limit(left, size.cx), limit(top, size.cy), limit(right, size.cx), limit(bottom, size.cy)};
  }
};
