/*
 * Measures, turns, scales and intersects points, lines and rectangles. Integer functions widen
 * their points to doubles where differences or products could overflow, and come back through
 * SaturateToInt. Turning and lengthening work in polar form through GetPointAtAngle; the functions
 * for diagonals build on that and on the crossing of two lines. Nothing is kept between calls, and
 * several results go through pointers that are written only when there is an answer.
 */
#include "imaging/processing/Geometry.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/SaturateToInt.h"

namespace {

// The cut towards zero follows the half: 2.6 becomes 3, but -2.6 becomes -2.
int Round(double value) { return SaturateToInt(value + 0.5); }

DoublePoint operator-(DoublePoint a, DoublePoint b) { return {a.x - b.x, a.y - b.y}; }
// Zero for parallel vectors and when either one is zero; the sign tells to which side b turns from
// a.
double Cross(DoublePoint a, DoublePoint b) { return a.x * b.y - a.y * b.x; }
double GetLength(DoublePoint p) { return std::sqrt(p.x * p.x + p.y * p.y); }
double GetAngle(DoublePoint p) { return std::atan2(p.y, p.x); }

// False where the diagonals don't cross.
bool Equalize(DoublePoint corners[4]) {
  DoublePoint center;
  // Corners 0 and 2 are taken as opposite, and so are 1 and 3, so the corners must be given in
  // order around the shape.
  if (!GetLinesIntersectionPoint(corners[0], corners[2], corners[1], corners[3], &center)) return false;
  double distances[4];
  for (int i = 0; i < 4; ++i) distances[i] = GetDistanceBetweenPoints(center, corners[i]);
  // Distances of 5, 3, 4 and 3 all become 3. Each corner keeps its direction from the centre, and
  // the nearest ones aren't touched. In a convex shape the diagonals then halve each other and are
  // equally long, which makes it a rectangle.
  double nearest = *std::min_element(distances, distances + 4);
  for (int i = 0; i < 4; ++i)
    if (distances[i] > nearest) corners[i] = GetPointAtAngle(center, GetAngle(corners[i] - center), nearest);
  return true;
}

void SetEdge(DoublePoint* start, DoublePoint* end, DoublePoint from, DoublePoint to) {
  *start = from;
  *end = to;
}

}  // namespace

DoublePoint PointToDoublePoint(POINT point) { return {double{1} * point.x, double{1} * point.y}; }
POINT DoublePointToPoint(DoublePoint point) { return {SaturateToInt(point.x), SaturateToInt(point.y)}; }

double GetDistanceBetweenPoints(DoublePoint a, DoublePoint b) { return GetLength(b - a); }
double GetDistanceBetweenPOINTs(POINT a, POINT b) {
  return GetLength(PointToDoublePoint(b) - PointToDoublePoint(a));
}
float GetDistanceBetweenFloatPoints(FloatPoint a, FloatPoint b) {
  float dx = b.x - a.x, dy = b.y - a.y;
  return std::sqrt(dx * dx + dy * dy);
}
double GetPOINTLength(POINT point) { return GetLength(PointToDoublePoint(point)); }

DoublePoint GetMidPoint(DoublePoint a, DoublePoint b) {
  return {(b.x - a.x) * 0.5 + a.x, (b.y - a.y) * 0.5 + a.y};
}
POINT GetMidPOINT(POINT a, POINT b) {
  // Half the difference is cut towards a, so the order counts: 1 and 4 give 2, but 4 and 1 give 3.
  // The difference needs 64 bits; the middle lies between both and fits again.
  auto middle = [](int64_t a, int64_t b) { return static_cast<LONG>((b - a) / 2 + a); };
  return {middle(a.x, b.x), middle(a.y, b.y)};
}
FloatPoint GetMidFloatPoint(FloatPoint a, FloatPoint b) {
  return {(b.x - a.x) * 0.5f + a.x, (b.y - a.y) * 0.5f + a.y};
}

int GetScaledDiagonal(int width, int height, double factor) {
  // The diagonal is cut to whole pixels before it is scaled: 100 by 100 gives 141, and half of
  // that gives 70.
  return std::max(1, SaturateToInt(std::trunc(GetPOINTLength({width, height})) * factor));
}

double GetAngleBetweenPOINTs(POINT from, POINT to) {
  return GetAngle(PointToDoublePoint(to) - PointToDoublePoint(from));
}
float GetAngleBetweenFloatPoints(FloatPoint from, FloatPoint to) {
  return std::atan2(to.y - from.y, to.x - from.x);
}
float GetElevationAngleBetweenFloatPoints(FloatPoint from, FloatPoint to) {
  DoublePoint way = {to.x - from.x, to.y - from.y};
  return static_cast<float>(std::asin(way.y / GetLength(way)));
}

DoublePoint GetPointAtAngle(DoublePoint from, double angle, double distance) {
  return {from.x + distance * std::cos(angle), from.y + distance * std::sin(angle)};
}
DoublePoint RotatePointAroundCenter(DoublePoint point, double centerX, double centerY, double angle) {
  // Adds the turn to the angle of the arm and keeps its length. A point on the centre has length 0
  // and stays there whatever its angle.
  DoublePoint center = {centerX, centerY}, arm = point - center;
  return GetPointAtAngle(center, GetAngle(arm) + angle, GetLength(arm));
}
POINT RotatePOINTAroundCenter(POINT point, int centerX, int centerY, double angle) {
  DoublePoint turned = RotatePointAroundCenter(PointToDoublePoint(point), centerX, centerY, angle);
  // Rounds because sine and cosine are inexact: a coordinate that comes out just below 2 would
  // otherwise be cut to 1.
  return {Round(turned.x), Round(turned.y)};
}
DoublePoint ExtendSegment(DoublePoint from, DoublePoint to, double extra) {
  // A negative extra shortens the segment. Where both points coincide the angle is 0, so the
  // result lies to the side of larger x.
  return GetPointAtAngle(from, GetAngle(to - from), GetLength(to - from) + extra);
}

bool GetLinesIntersectionPoint(DoublePoint a0, DoublePoint a1, DoublePoint b0, DoublePoint b1,
                               DoublePoint* crossing) {
  DoublePoint a = a1 - a0, b = b1 - b0;
  double det = Cross(b, a);
  if (det == 0) return false;
  // For a from 0, 0 to 4, 0 and b from 1, -1 to 1, 1, det is -8 and the other product -2. So way
  // is 0.25 and the crossing 1, 0.
  double way = Cross(a0 - b0, b) / det;  // from a0 to a1
  // Other values below 0 or above 1 are accepted, as the lines go on beyond their points. A
  // crossing at b0 or b1 passes as well, so the two lines aren't interchangeable.
  if (way == 0 || way == 1 || std::isnan(way)) return false;
  *crossing = {a0.x + way * a.x, a0.y + way * a.y};
  return true;
}

bool GetLinesIntersectionPOINT(POINT a0, POINT a1, POINT b0, POINT b1, POINT* crossing) {
  DoublePoint exact;
  if (!GetLinesIntersectionPoint(PointToDoublePoint(a0), PointToDoublePoint(a1), PointToDoublePoint(b0),
                                 PointToDoublePoint(b1), &exact))
    return false;
  // Nearly parallel lines can cross very far away. The comparison is false for a NaN too, which
  // therefore is refused here.
  auto fits = [](double value) { return std::abs(value) < INT32_MAX; };
  if (!fits(exact.x) || !fits(exact.y)) return false;
  *crossing = {Round(exact.x), Round(exact.y)};
  return true;
}

double GetSignedDistanceToLine(POINT a, POINT b, POINT point) {
  DoublePoint from = PointToDoublePoint(a), to = PointToDoublePoint(b), p = PointToDoublePoint(point);
  // Twice the signed area of the triangle; divided by its base it gives the height. For a line
  // from 0, 0 to 10, 0 and the point 3, 4 that is 40 / 10 = 4. If a and b coincide, it is 0 / 0,
  // not a number.
  double area = (from.y - to.y) * p.x + (to.x - from.x) * p.y + from.x * to.y - to.x * from.y;
  return area / GetLength(to - from);
}
double GetSignedDistanceToFloatLine(FloatPoint a, FloatPoint b, POINT point) {
  auto x = static_cast<float>(point.x), y = static_cast<float>(point.y);
  // Works in floats, which hold integers exactly up to 2^24, so larger coordinates may lose their
  // last bits.
  float area = (a.y - b.y) * x + (b.x - a.x) * y + a.x * b.y - b.x * a.y;
  return area / GetLength({b.x - a.x, b.y - a.y});
}

bool IsPOINTWithinDistanceOfRect(POINT point, const RECT* rect, int radius) {
  // Pulls the point into the rectangle, edges included; a point inside is its own nearest one. The
  // comparison below is strict: a point 3 across and 4 down from a corner is within 6, but not
  // within 5.
  POINT nearest = {std::max(std::min(rect->right, point.x), rect->left),
                   std::max(std::min(rect->bottom, point.y), rect->top)};
  DoublePoint way = PointToDoublePoint(point) - PointToDoublePoint(nearest);
  return way.x * way.x + way.y * way.y < double{1} * radius * radius;
}
bool IsPOINTNearPOINT(POINT a, POINT b, int radius) { return radius > GetDistanceBetweenPOINTs(a, b); }

SIZE GetRectSize(const RECT& rect) {
  return {SaturateToInt(double{1} * rect.right - rect.left),
          SaturateToInt(double{1} * rect.bottom - rect.top)};
}
// A rectangle wholly outside the bounds comes out with its edges crossed, so callers should test
// it with IsRectEmpty.
void ClipRectToBounds(RECT* rect, int minX, int maxX, int minY, int maxY) {
  *rect = {std::max(rect->left, minX), std::max(rect->top, minY), std::min(rect->right, maxX),
           std::min(rect->bottom, maxY)};
}
void ScaleRect(RECT* rect, double scaleX, double scaleY) {
  if (!rect) return;
  *rect = {Round(rect->left * scaleX), Round(rect->top * scaleY), Round(rect->right * scaleX),
           Round(rect->bottom * scaleY)};
}
void ScalePOINT(POINT* point, double scaleX, double scaleY) {
  if (point) *point = {Round(point->x * scaleX), Round(point->y * scaleY)};
}
void GetQuadBoundingRect(RECT* bounds, const POINT corners[4]) {
  // The list form of minmax returns copies, so the names don't refer to the temporary list.
  auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
  auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
  *bounds = {left, top, right, bottom};
}

bool IsRectilinearPolyline(const POINT* points, int count) {
  // Exactly one coordinate must change. Equal answers mean that both changed, a slanted step, or
  // neither did. Fewer than two points pass.
  for (int i = 1; i < count; ++i)
    if ((points[i].x == points[i - 1].x) == (points[i].y == points[i - 1].y)) return false;
  return true;
}

void DensifyPolyline(std::vector<POINT>& points) {
  std::vector<POINT> dense;
  for (POINT next : points) {
    // Walks on until the last point is next to the new one. Cutting the offsets can leave it short
    // of that, and then another round starts from where it got to.
    while (!dense.empty()) {
      POINT from = dense.back();
      DoublePoint way = PointToDoublePoint(next) - PointToDoublePoint(from);
      double distance = GetLength(way);
      if (distance <= std::sqrt(2.0)) break;
      double unitX = way.x * (1 / distance), unitY = way.y * (1 / distance);
      // From 0, 0 to 3, 0 this adds 1, 2 and 3, and the push after the loop repeats 3, 0. On
      // slanted ways the first step may be cut back to the start.
      for (int64_t step = 1; step <= distance; ++step) {
        dense.push_back({static_cast<LONG>(from.x + static_cast<int64_t>(step * unitX)),
                         static_cast<LONG>(from.y + static_cast<int64_t>(step * unitY))});
      }
    }
    dense.push_back(next);
  }
  points = std::move(dense);
}

bool EqualizeQuadDiagonals(DoublePoint corners[4]) {
  Equalize(corners);
  return true;
}
bool EqualizeQuadDiagonalsScaled(DoublePoint corners[4], int scaleX, int scaleY) {
  DoublePoint scaled[4];
  for (int i = 0; i < 4; ++i) scaled[i] = {corners[i].x * scaleX, corners[i].y * scaleY};
  // Returning here leaves the corners exactly as given. A factor of 0 also ends here, since it
  // makes the diagonals parallel, so the divisions below never see it.
  if (!Equalize(scaled)) return true;
  for (int i = 0; i < 4; ++i) corners[i] = {scaled[i].x * (1.0 / scaleX), scaled[i].y * (1.0 / scaleY)};
  return true;
}
bool EqualizeQuadDiagonalsPOINT(POINT corners[4]) {
  DoublePoint exact[4];
  std::transform(corners, corners + 4, exact, PointToDoublePoint);
  // Without a crossing nothing is written; otherwise the coordinates are cut, not rounded.
  if (Equalize(exact)) std::transform(exact, exact + 4, corners, DoublePointToPoint);
  return true;
}
bool EqualizeQuadDiagonalsScaledPOINT(POINT corners[4], int scaleX, int scaleY) {
  DoublePoint exact[4];
  std::transform(corners, corners + 4, exact, PointToDoublePoint);
  EqualizeQuadDiagonalsScaled(exact, scaleX, scaleY);
  std::transform(exact, exact + 4, corners, DoublePointToPoint);
  return true;
}

void GetUnitSquareLeftEdge(DoublePoint* start, DoublePoint* end) { SetEdge(start, end, {0, 1}, {0, 0}); }
void GetUnitSquareRightEdge(DoublePoint* start, DoublePoint* end) { SetEdge(start, end, {1, 1}, {1, 0}); }
void GetUnitSquareTopEdge(DoublePoint* start, DoublePoint* end) { SetEdge(start, end, {0, 1}, {1, 1}); }
void GetUnitSquareBottomEdge(DoublePoint* start, DoublePoint* end) { SetEdge(start, end, {0, 0}, {1, 0}); }
void GetUnitSquareExitEdge(const DoublePoint* point, DoublePoint* start, DoublePoint* end) {
  // x is tested before y, so a point at 2, 3 gets the right edge, not the top one. The negated
  // comparison also sends a NaN to this edge. The border itself counts as inside.
  if (!(point->x >= 0)) return GetUnitSquareLeftEdge(start, end);
  if (point->x > 1) return GetUnitSquareRightEdge(start, end);
  if (point->y > 1) return GetUnitSquareTopEdge(start, end);
  if (!(point->y >= 0)) return GetUnitSquareBottomEdge(start, end);
}

void ComputeFilterRegionGeometry(const RECT* area, const RECT* region, RECT* regionCopy,
                                 const RECT* reference, SIZE sizeA, SIZE sizeB, int referenceWidth,
                                 SIZE maskSize, BOOL clipToMask, const int* inY, int* outY, const int* inX,
                                 int* outX, int* outOffsetY, int* outOffsetX, int* outMaskRow,
                                 int* outMaskColumn, double* scale) {
  // The scale is mask pixels per reference pixel, 0.25 for 50 over 200. It must be set first, as
  // the mask position at the end uses it.
  bool scales = maskSize.cx != 0 && referenceWidth != 0;
  *scale = scales ? static_cast<double>(maskSize.cx) / referenceWidth : 1;

  if (!IsRectEmpty(region)) {
    *regionCopy = *region;
    if (sizeA.cx != sizeB.cx || sizeA.cy != sizeB.cy) {
      int64_t width = int64_t{region->right} - region->left, height = int64_t{region->bottom} - region->top;
      // Counts rows from the bottom. With the reference's bottom at 100 and a region from 40 to
      // 90, the offset is 10 and the height 50; a sizeB 45 high leaves 35 of them.
      int64_t offsetY = std::max<int64_t>(0, int64_t{reference->bottom} - region->bottom);
      height = std::min(height, sizeB.cy - offsetY);
      *outOffsetX = SaturateToInt(static_cast<double>(int64_t{region->left} - reference->left));
      *outOffsetY = SaturateToInt(static_cast<double>(offsetY));
      *outX = SaturateToInt(static_cast<double>(*inX + width));
      *outY = SaturateToInt(static_cast<double>(*inY + height));
    }
  }

  // Stays empty unless the mask is to clip, which leads to the branch for the reference below.
  RECT clip = {};
  if (clipToMask) {
    clip = *area;
    // The limits are the last column and row, not the size. An empty mask gives a limit of -1,
    // which makes the clip empty.
    ClipRectToBounds(&clip, 0, std::max(maskSize.cx, 0) - 1, 0, std::max(maskSize.cy, 0) - 1);
  }
  // The area is taken as mask pixels already, while the reference still needs the scale. With a
  // reference left of 40 and bottom of 100, a scale of 0.25 and a mask 60 high, the column is 10
  // and the row 60 - 25 - 1 = 34.
  if (!IsRectEmpty(&clip)) {
    *outMaskColumn = clip.left;
    *outMaskRow = maskSize.cy - clip.bottom - 1;
  } else if (!IsRectEmpty(reference)) {
    *outMaskColumn = SaturateToInt(reference->left * *scale);
    *outMaskRow =
        SaturateToInt(std::max(0.0, double{1} * maskSize.cy - SaturateToInt(reference->bottom * *scale) - 1));
  }
}
