/*
 * Orders the edges of a rectangle on each axis and cuts them at given limits.
 */
#include "foundation/drawing/Rects.h"

#include <algorithm>

RECT NormalizeRect(const RECT& rect) {
  auto [left, right] = std::minmax(rect.left, rect.right);
  auto [top, bottom] = std::minmax(rect.top, rect.bottom);
  return {left, top, right, bottom};
}

RECT ClampRect(RECT& rect, int minLeft, int minTop, int maxRight, int maxBottom) {
  RECT normal = NormalizeRect(rect);
  // A rectangle beyond a limit comes out reversed: 50 to 60 with maxRight 40 gives left 50, right
  // 40.
  rect = {std::max(normal.left, minLeft), std::max(normal.top, minTop), std::min(normal.right, maxRight),
          std::min(normal.bottom, maxBottom)};
  return rect;
}
