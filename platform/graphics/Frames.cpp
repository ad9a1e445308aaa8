/*
 * Joins, cuts and rounds pixel rectangles whose right and bottom sides lie just past their last
 * pixels.
 */
#include "platform/graphics/Frames.h"

#include <algorithm>
#include <cmath>

namespace platform {

RECT Joined(const RECT& a, const RECT& b) {
  if (IsRectEmpty(&a)) return b;
  if (IsRectEmpty(&b)) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

RECT Common(const RECT& a, const RECT& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

// The frame must not be empty, as clamp needs ordered bounds. An area from 12 to 20 beside a frame
// from 0 to 10 gives 9 to 10.
RECT Nearest(const RECT& area, const RECT& frame) {
  RECT r;
  r.left = std::clamp(area.left, frame.left, frame.right - 1);
  r.top = std::clamp(area.top, frame.top, frame.bottom - 1);
  r.right = std::clamp(area.right, r.left + 1, frame.right);
  r.bottom = std::clamp(area.bottom, r.top + 1, frame.bottom);
  return r;
}

RECT RoundOutward(const D2D1_RECT_F& rect) {
  static constexpr float kEnd = 1 << 28;
  constexpr float kNearlyWhole = 0.01f;
  // Not a number fails the comparison and becomes -kEnd, so the cast stays defined.
  auto whole = [](float side) { return static_cast<LONG>(side > -kEnd ? std::min(side, kEnd) : -kEnd); };
  return {whole(std::floor(rect.left + kNearlyWhole)), whole(std::floor(rect.top + kNearlyWhole)),
          whole(std::ceil(rect.right - kNearlyWhole)), whole(std::ceil(rect.bottom - kNearlyWhole))};
}

}  // namespace platform
