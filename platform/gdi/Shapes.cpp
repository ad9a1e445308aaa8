#include "platform/gdi/Shapes.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>
#include <vector>

#include "platform/gdi/Painting.h"

using namespace platform;

namespace {

double Determinant(const XFORM& t) { return double{t.eM11} * t.eM22 - double{t.eM12} * t.eM21; }

// The smaller one first, and neither so far outside that sums with it would run over.
void Order(int& first, int& end) {
  constexpr int kFar = 1 << 27;
  if (first > end) std::swap(first, end);
  first = std::clamp(first, -kFar, kFar);
  end = std::clamp(end, -kFar, kFar);
}

// A run of pixels, without its end. Nothing lies inside next to an empty one.
struct Row {
  int left = INT_MAX, end = INT_MIN;
};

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

  Row At(int y) const {
    double v = y - m_y;
    double root = m_b * m_b * v * v - m_a * (m_c * v * v - 1);
    if (root < 0) return {};
    double middle = m_x - m_b * v / m_a,
           half = std::sqrt(root) / m_a + 1e-9;  // ties fall alike on both sides
    return {Clamp(std::ceil(middle - half)), Clamp(std::floor(middle + half)) + 1};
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

// Draws a shape that has one run of pixels in each row, as `rowAt` tells, in the caller's places.
template <class RowAt>
void DrawRows(const DrawingState& dc, int first, int last, RowAt rowAt) {
  POINT shift = {dc.corner.x - dc.windowOrigin.x, dc.corner.y - dc.windowOrigin.y};
  RECT visible = VisibleBounds(dc, {0, 0, dc.surface.width, dc.surface.height});
  first = std::max(first, visible.top - shift.y);
  last = std::min(last, visible.bottom - 1 - shift.y);
  COLORREF rim = dc.pen.object->color;
  for (int y = first; y <= last; ++y) {
    Row row = rowAt(y), above = rowAt(y - 1), below = rowAt(y + 1);
    if (row.left >= row.end) continue;
    // A pixel with neighbours on all four sides lies inside.
    int left = std::max({row.left + 1, above.left, below.left});
    int end = std::min({row.end - 1, above.end, below.end});
    if (left >= end) left = end = row.end;
    LONG place = y + shift.y;
    PaintColor(dc, {row.left + shift.x, place, left + shift.x, place + 1}, rim);
    PaintBrush(dc, {left + shift.x, place, end + shift.x, place + 1}, *dc.brush.object);
    PaintColor(dc, {end + shift.x, place, row.end + shift.x, place + 1}, rim);
  }
}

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
  auto dc = DrawingTarget(context);
  if (!dc) return FALSE;
  Order(left, right);
  Order(top, bottom);
  int outside = dc->graphicsMode == GM_ADVANCED ? 0 : 1;
  if (right - left < outside || bottom - top < outside) return TRUE;
  EllipseRows ellipse(left, top, double{1} * right - outside, double{1} * bottom - outside, dc->transform);
  DrawRows(*dc, ellipse.First(), ellipse.Last(), [&](int y) { return ellipse.At(y); });
  return TRUE;
}

BOOL Chord(HDC context, int left, int top, int right, int bottom, int xFirst, int yFirst, int xSecond,
           int ySecond) {
  auto dc = DrawingTarget(context);
  if (!dc) return FALSE;
  Order(left, right);
  Order(top, bottom);
  if (left == right || top == bottom) return TRUE;
  struct Place {
    double x, y;
  };
  const double x = (double{1} * left + right) / 2, y = (double{1} * top + bottom) / 2;
  const double xAxis = (double{1} * right - left) / 2, yAxis = (double{1} * bottom - top) / 2;
  // Where the way from the centre to the given point meets the rim.
  auto onRim = [&](int xTo, int yTo) {
    double length = std::hypot((xTo - x) / xAxis, (yTo - y) / yAxis);
    return length > 0 ? Place{x + (xTo - x) / length, y + (yTo - y) / length} : Place{x, y};
  };
  const Place first = onRim(xFirst, yFirst), second = onRim(xSecond, ySecond);
  const double across = second.x - first.x, down = second.y - first.y, length = std::hypot(across, down);

  RECT visible = VisibleBounds(*dc, dc->ToSurface({left, top, right, bottom}));
  if (IsEmpty(visible)) return TRUE;
  const POINT origin = dc->ToSurface(0, 0);
  const int width = visible.right - visible.left;
  std::vector<BYTE> coverage(static_cast<size_t>(width) * static_cast<size_t>(visible.bottom - visible.top));
  // What lies that far inside the rim.
  auto paint = [&](double inside, COLORREF color) {
    auto covers = [&](double px, double py) {
      double u = (px - x) / (xAxis - inside), v = (py - y) / (yAxis - inside);
      return u * u + v * v <= 1 && across * (py - first.y) - down * (px - first.x) >= inside * length;
    };
    constexpr int kSteps = 4;  // each way through a pixel
    auto next = coverage.begin();
    for (int row = visible.top - origin.y; row < visible.bottom - origin.y; ++row)
      for (int column = visible.left - origin.x; column < visible.right - origin.x; ++column) {
        int covered = 0;
        for (int i = 0; i < kSteps * kSteps; ++i)
          covered += covers(column + (i % kSteps + 0.5) / kSteps, row + (i / kSteps + 0.5) / kSteps);
        *next++ = static_cast<BYTE>(covered * 255 / (kSteps * kSteps));
      }
    PaintMask(*dc, visible, coverage.data(), width, color);
  };
  paint(0, dc->pen.object->color);
  const Brush& brush = *dc->brush.object;
  if (!brush.isHollow && brush.color != dc->pen.object->color && std::min(xAxis, yAxis) > 1)
    paint(1, brush.color);
  return TRUE;
}

BOOL Rectangle(HDC context, int left, int top, int right, int bottom) {
  return RoundRect(context, left, top, right, bottom, 0, 0);
}

BOOL RoundRect(HDC context, int left, int top, int right, int bottom, int cornerWidth, int cornerHeight) {
  auto dc = DrawingTarget(context);
  if (!dc) return FALSE;
  Order(left, right);
  Order(top, bottom);
  cornerWidth = std::clamp(cornerWidth, 0, right - left);
  cornerHeight = std::clamp(cornerHeight, 0, bottom - top);
  bool isRound = cornerWidth > 1 && cornerHeight > 1;
  EllipseRows corner(0, 0, isRound ? cornerWidth - 1 : 1, isRound ? cornerHeight - 1 : 1, {1, 0, 0, 1, 0, 0});
  DrawRows(*dc, top, bottom - 1, [&](int y) {
    if (y < top || y >= bottom || left >= right) return Row{};
    int toEdge = std::min(y - top, bottom - 1 - y);
    int inset = isRound && toEdge < cornerHeight / 2 ? corner.At(toEdge).left : 0;
    return Row{left + inset, right - inset};
  });
  return TRUE;
}
