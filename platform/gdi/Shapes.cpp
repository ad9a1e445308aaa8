#include "platform/gdi/Shapes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/gdi/Objects.h"

using namespace platform;

namespace {

double Determinant(const XFORM& t) { return double{t.eM11} * t.eM22 - double{t.eM12} * t.eM21; }

// An ellipse under a transform, cut into rows of pixels.
class EllipseRows {
 public:
  // The ellipse reaches over the whole pixels at the ends of its axes.
  EllipseRows(double left, double top, double right, double bottom, const XFORM& t) {
    double x = (left + right) / 2, y = (top + bottom) / 2;
    m_x = x * t.eM11 + y * t.eM21 + t.eDx;
    m_y = x * t.eM12 + y * t.eM22 + t.eDy;
    // Back through the transform, with both axes brought to length 1.
    double scale = Determinant(t);
    double xAxis = scale * (right - left + 1) / 2, yAxis = scale * (bottom - top + 1) / 2;
    double xx = t.eM22 / xAxis, xy = -t.eM21 / xAxis, yx = -t.eM12 / yAxis, yy = t.eM11 / yAxis;
    m_a = xx * xx + yx * yx;
    m_b = xx * xy + yx * yy;
    m_c = xy * xy + yy * yy;
  }

  struct Row {
    int left, right;  // both belong to it; an empty row ends before it begins
  };

  Row At(int y) const {
    double v = y - m_y;
    double root = m_b * m_b * v * v - m_a * (m_c * v * v - 1);
    if (root < 0) return {1, 0};
    double middle = m_x - m_b * v / m_a,
           half = std::sqrt(root) / m_a + 1e-9;  // ties fall alike on both sides
    return {Clamp(std::ceil(middle - half)), Clamp(std::floor(middle + half))};
  }

  // The rows that may hold pixels.
  int First() const { return Clamp(std::floor(m_y - Height())); }
  int Last() const { return Clamp(std::ceil(m_y + Height())); }

 private:
  double Height() const { return std::sqrt(m_a / (m_a * m_c - m_b * m_b)); }
  static int Clamp(double value) { return static_cast<int>(std::clamp(value, -1e9, 1e9)); }

  double m_x, m_y;
  double m_a, m_b, m_c;  // a u^2 + 2 b u v + c v^2 <= 1, with u and v counted from the centre
};

}  // namespace

int SetGraphicsMode(HDC context, int mode) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc || (mode != GM_COMPATIBLE && mode != GM_ADVANCED)) return Fail(ERROR_INVALID_PARAMETER, 0);
  return std::exchange(dc->graphicsMode, mode);
}

BOOL SetWorldTransform(HDC context, const XFORM* transform) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc || !transform || dc->graphicsMode != GM_ADVANCED || !std::isnormal(Determinant(*transform)))
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  dc->transform = *transform;
  return TRUE;
}

BOOL Ellipse(HDC context, int left, int top, int right, int bottom) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc || !dc->surface.top) return Fail(ERROR_INVALID_HANDLE, FALSE);
  if (left > right) std::swap(left, right);
  if (top > bottom) std::swap(top, bottom);
  int outside = dc->graphicsMode == GM_ADVANCED ? 0 : 1;
  if (right - left < outside || bottom - top < outside) return TRUE;

  EllipseRows rows(left, top, double{1} * right - outside, double{1} * bottom - outside, dc->transform);
  Argb rim = ToArgb(dc->pen.object->color), inside = ToArgb(dc->brush.object->color);
  int end = std::min(rows.Last() + 1, dc->surface.height);
  for (int y = std::max(rows.First(), 0); y < end; ++y) {
    EllipseRows::Row row = rows.At(y), above = rows.At(y - 1), below = rows.At(y + 1);
    FillRun(dc->surface, row.left, row.right + 1, y, rim);
    // A pixel with neighbours on all four sides lies inside.
    FillRun(dc->surface, std::max({row.left + 1, above.left, below.left}),
            std::min({row.right, above.right + 1, below.right + 1}), y, inside);
  }
  return TRUE;
}
