/*
 * Draws shapes with smooth edges: for each pixel of a box it works out how far the centre lies
 * from the shape's edge and turns that into a coverage from 0 to 255. PaintShape does this for any
 * distance function and has the mask painted in one colour. FillRound and DrawStroke supply such
 * functions, and the panel, tick and chevron are built on these two.
 */
#include "platform/controls/SoftShapes.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/gdi/Painting.h"
#include "platform/text/Numbers.h"

namespace platform {
namespace {

// `distance` tells how far a spot lies outside the shape. A pixel is covered in full from half a pixel
// inside.
template <class Distance>
void PaintShape(HDC context, const RECT& box, COLORREF color, Distance distance) {
  auto dc = DrawingTarget(context);
  if (!dc || IsEmpty(box)) return;
  int width = box.right - box.left;
  std::vector<BYTE> coverage(static_cast<size_t>(width) * static_cast<size_t>(box.bottom - box.top));
  auto next = coverage.begin();
  for (int y = box.top; y < box.bottom; ++y) {
    // The distance is taken at the pixel's centre. On the edge it is 0, which gives 128; half a
    // pixel inside gives 255 and half a pixel outside 0.
    for (int x = box.left; x < box.right; ++x)
      *next++ =
          static_cast<BYTE>(std::lround(255 * std::clamp(0.5 - distance(Spot{x + 0.5, y + 0.5}), 0.0, 1.0)));
  }
  PaintMask(*dc, dc->ToSurface(box), coverage.data(), width, color);
}

double DistanceToSegment(Spot p, Spot a, Spot b) {
  double dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
  // The place of the nearest point as a fraction of the segment, held between its ends, which
  // makes the ends round. When both ends are the same spot, this is 0 and the distance is that to
  // the spot.
  double along = length > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length, 0.0, 1.0) : 0;
  return std::hypot(p.x - a.x - along * dx, p.y - a.y - along * dy);
}

}  // namespace

int Scaled(int at96) { return MulDiv(at96, ScreenDpi(), 96); }
double ScaledSize(double at96) { return at96 * ScreenDpi() / 96; }

void FillRound(HDC context, const RECT& area, double radius, COLORREF color) {
  double halfWidth = (area.right - area.left) / 2.0, halfHeight = (area.bottom - area.top) / 2.0;
  // Corners can't be larger than half a side: an area of 10 by 4 with radius 5 gets radius 2.
  radius = std::min({radius, halfWidth, halfHeight});
  Spot centre = {area.left + halfWidth, area.top + halfHeight};
  PaintShape(context, area, color, [=](Spot p) {
    // Folds all four corners into one and measures from the centre of its circle. Only where both
    // values are positive does the curve count; elsewhere the nearer straight edge does. In the
    // middle of a 20 by 10 area with radius 3, x is -7 and y is -2, so the result is -2 - 3 = -5.
    double x = std::abs(p.x - centre.x) - halfWidth + radius,
           y = std::abs(p.y - centre.y) - halfHeight + radius;
    return std::hypot(std::max(x, 0.0), std::max(y, 0.0)) + std::min(std::max(x, y), 0.0) - radius;
  });
}

void DrawPanel(HDC context, const RECT& area, double radius, COLORREF line, COLORREF inside) {
  FillRound(context, area, radius, line);
  int width = std::max(1, Scaled(1));
  RECT inner = {area.left + width, area.top + width, area.right - width, area.bottom - width};
  // The smaller radius gives both curves the same centre, so the line is equally wide around the
  // corners.
  FillRound(context, inner, std::max(0.0, radius - width), inside);
}

void DrawStroke(HDC context, std::initializer_list<Spot> spots, double width, COLORREF color) {
  auto [left, right] = std::ranges::minmax(spots, {}, &Spot::x);
  auto [top, bottom] = std::ranges::minmax(spots, {}, &Spot::y);
  // One pixel more than half the width leaves room for the soft edge.
  double reach = width / 2 + 1;
  RECT box = {static_cast<LONG>(std::floor(left.x - reach)), static_cast<LONG>(std::floor(top.y - reach)),
              static_cast<LONG>(std::ceil(right.x + reach)), static_cast<LONG>(std::ceil(bottom.y + reach))};
  PaintShape(context, box, color, [&](Spot p) {
    // Starting with the first spot alone makes a single spot a dot. The list must not be empty.
    double nearest = DistanceToSegment(p, *spots.begin(), *spots.begin());
    for (auto end = spots.begin() + 1; end < spots.end(); ++end)
      nearest = std::min(nearest, DistanceToSegment(p, end[-1], *end));
    return nearest - width / 2;
  });
}

void DrawTick(HDC context, const RECT& box, COLORREF color) {
  double size = box.right - box.left;
  auto spot = [&](double x, double y) { return Spot{box.left + x * size, box.top + y * size}; };
  DrawStroke(context, {spot(0.25, 0.52), spot(0.43, 0.7), spot(0.76, 0.32)}, ScaledSize(1.5), color);
}

void DrawChevron(HDC context, Spot centre, COLORREF color) {
  double reach = ScaledSize(3.5), drop = reach / 2;
  DrawStroke(
      context,
      {{centre.x - reach, centre.y - drop}, {centre.x, centre.y + drop}, {centre.x + reach, centre.y - drop}},
      ScaledSize(1.3), color);
}

}  // namespace platform
