/*
 * Works out which pixels of a scaled layer a view needs and where they land. An area is a
 * rectangle in scaled pixels, with its corner at the lower left and y pointing up; RectInside
 * turns it into a RECT counted from the top. ShownArea takes a view back through the inverse
 * transform, with MatrixBetween changing between scales, and cuts the result to the layer. The
 * functions that combine two areas do not convert scales, so both must have the same one.
 */
#include "layers/LayerArea.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kFarthest = 1 << 28;  // up to here places can be counted on

}  // namespace

bool IsInvertible(const D2D1_MATRIX_3X2_F& m) {
  const double area = double{m.m11} * m.m22 - double{m.m12} * m.m21;
  // One sum tests all six values, since an infinity or NaN in any of them makes it non-finite.
  return area != 0 && std::isfinite(area + m.dx + m.dy);
}

D2D1_MATRIX_3X2_F Inverse(const D2D1_MATRIX_3X2_F& m) {
  const double area = double{m.m11} * m.m22 - double{m.m12} * m.m21;
  auto real = [&](double value) { return static_cast<float>(value / area); };
  return {real(m.m22),
          real(-m.m12),
          real(-m.m21),
          real(m.m11),
          real(double{m.m21} * m.dy - double{m.m22} * m.dx),
          real(double{m.m12} * m.dx - double{m.m11} * m.dy)};
}

LayerArea ScaledArea(SIZE full, double scaleX, double scaleY) {
  // Rounds to the nearest pixel, but not below 1: 101 by 0.5 gives 51.
  auto scale = [](LONG side, double by) { return std::max<LONG>(static_cast<LONG>(side * by + 0.5), 1); };
  return {.size = {scale(full.cx, scaleX), scale(full.cy, scaleY)}, .scaleX = scaleX, .scaleY = scaleY};
}

LayerArea CommonArea(const LayerArea& a, const LayerArea& b) {
  LayerArea common = a;
  common.corner = {std::max(a.corner.x, b.corner.x), std::max(a.corner.y, b.corner.y)};
  // Areas that do not meet give a negative size: 0 to 10 and 20 to 30 make 10 - 20 = -10.
  common.size = {std::min(a.corner.x + a.size.cx, b.corner.x + b.size.cx) - common.corner.x,
                 std::min(a.corner.y + a.size.cy, b.corner.y + b.size.cy) - common.corner.y};
  return common;
}

LayerArea JoinedArea(const LayerArea& a, const LayerArea& b) {
  LayerArea joined = a;
  joined.corner = {std::min(a.corner.x, b.corner.x), std::min(a.corner.y, b.corner.y)};
  joined.size = {std::max(a.corner.x + a.size.cx, b.corner.x + b.size.cx) - joined.corner.x,
                 std::max(a.corner.y + a.size.cy, b.corner.y + b.size.cy) - joined.corner.y};
  return joined;
}

RECT RectInside(const LayerArea& part, const LayerArea& whole) {
  const LONG left = part.corner.x - whole.corner.x;
  // In a whole of height 100, a part at y 10 with height 20 gets bottom 90 and top 70.
  const LONG bottom = whole.size.cy - (part.corner.y - whole.corner.y);
  return {left, bottom - part.size.cy, left + part.size.cx, bottom};
}

D2D1_MATRIX_3X2_F MatrixBetween(const LayerArea& from, const D2D1_MATRIX_3X2_F& m, const LayerArea& to) {
  const double m11 = m.m11 * (to.scaleX / from.scaleX), m12 = m.m12 * (to.scaleY / from.scaleX);
  const double m21 = m.m21 * (to.scaleX / from.scaleY), m22 = m.m22 * (to.scaleY / from.scaleY);
  // Undoes the scale of from, applies the transform, then scales to the target; m.dx is unscaled,
  // so it takes the target's scale alone.
  const double dx = m.dx * to.scaleX + from.corner.x * m11 + from.corner.y * m21 - to.corner.x;
  const double dy = m.dy * to.scaleY + from.corner.x * m12 + from.corner.y * m22 - to.corner.y;
  auto real = [](double value) { return static_cast<float>(value); };
  return {real(m11), real(m12), real(m21), real(m22), real(dx), real(dy)};
}

LayerArea MovedArea(const LayerArea& area, const D2D1_MATRIX_3X2_F& transform, const LayerArea& like) {
  LayerArea moved = {.size = {}, .scaleX = like.scaleX, .scaleY = like.scaleY};
  const D2D1_MATRIX_3X2_F m = MatrixBetween(area, transform, moved);
  auto bound = [](double origin, double right, double up, LONG& corner, LONG& size) {
    // A NaN fails the comparison in std::min and becomes kFarthest, so the casts to LONG get a
    // number in range.
    auto limit = [](double place) { return std::max(-kFarthest, std::min(kFarthest, place)); };
    // Negative extents move the start, as in mirroring: width 10 by -1 runs from -10 to 0.
    // Rounding outwards keeps pixels that are partly covered.
    const auto first = limit(std::floor(origin + std::min(right, 0.0) + std::min(up, 0.0)));
    const auto end = limit(std::ceil(origin + std::max(right, 0.0) + std::max(up, 0.0)));
    corner = static_cast<LONG>(first);
    size = static_cast<LONG>(end - first);
  };
  const double width = area.size.cx, height = area.size.cy;
  bound(m.dx, m.m11 * width, m.m21 * height, moved.corner.x, moved.size.cx);
  bound(m.dy, m.m12 * width, m.m22 * height, moved.corner.y, moved.size.cy);
  return moved;
}

LayerArea ShownArea(const LayerArea& area, const D2D1_MATRIX_3X2_F& transform, const LayerArea& view) {
  // Pixels mix with those beside them, on both sides.
  auto widened = [](LayerArea around) {
    constexpr LONG kMixed = 2;
    around.corner = {around.corner.x - kMixed, around.corner.y - kMixed};
    around.size = {around.size.cx + 2 * kMixed, around.size.cy + 2 * kMixed};
    return around;
  };
  // Widened by 2 pixels a side twice, in the view's pixels and then in the layer's. The transform
  // must be invertible.
  return CommonArea(area, widened(MovedArea(widened(view), Inverse(transform), area)));
}
