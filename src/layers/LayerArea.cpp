#include "layers/LayerArea.h"

#include <algorithm>
#include <cmath>

bool IsInvertible(const D2D1_MATRIX_3X2_F& m) {
  const double area = double{m.m11} * m.m22 - double{m.m12} * m.m21;
  return area != 0 && std::isfinite(area + m.dx + m.dy);
}

LayerArea ScaledArea(SIZE full, double scaleX, double scaleY) {
  auto scale = [](LONG side, double by) { return std::max<LONG>(static_cast<LONG>(side * by + 0.5), 1); };
  return {.size = {scale(full.cx, scaleX), scale(full.cy, scaleY)}, .scaleX = scaleX, .scaleY = scaleY};
}

LayerArea CommonArea(const LayerArea& a, const LayerArea& b) {
  LayerArea common = a;
  common.corner = {std::max(a.corner.x, b.corner.x), std::max(a.corner.y, b.corner.y)};
  common.size = {std::min(a.corner.x + a.size.cx, b.corner.x + b.size.cx) - common.corner.x,
                 std::min(a.corner.y + a.size.cy, b.corner.y + b.size.cy) - common.corner.y};
  return common;
}

RECT RectInside(const LayerArea& part, const LayerArea& whole) {
  const LONG left = part.corner.x - whole.corner.x;
  const LONG bottom = whole.size.cy - (part.corner.y - whole.corner.y);
  return {left, bottom - part.size.cy, left + part.size.cx, bottom};
}

D2D1_MATRIX_3X2_F MatrixBetween(const LayerArea& from, const D2D1_MATRIX_3X2_F& m, const LayerArea& to) {
  const double m11 = m.m11 * (to.scaleX / from.scaleX), m12 = m.m12 * (to.scaleY / from.scaleX);
  const double m21 = m.m21 * (to.scaleX / from.scaleY), m22 = m.m22 * (to.scaleY / from.scaleY);
  const double dx = m.dx * to.scaleX + from.corner.x * m11 + from.corner.y * m21 - to.corner.x;
  const double dy = m.dy * to.scaleY + from.corner.x * m12 + from.corner.y * m22 - to.corner.y;
  auto real = [](double value) { return static_cast<float>(value); };
  return {real(m11), real(m12), real(m21), real(m22), real(dx), real(dy)};
}
