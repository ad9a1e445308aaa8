// Crops that a user has drawn as a turned rectangle.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "develop/settings/OldSettings.h"

namespace {

constexpr double kDegree = std::numbers::pi / 180;

}  // namespace

double GetSegmentAngle(DoublePoint p, DoublePoint q) {
  return std::asin((q.y - p.y) / std::hypot(q.x - p.x, q.y - p.y));
}

void GetRotatedBoundingSize(double& width, double& height, double degrees) {
  if (degrees < 0) degrees += 360;
  if (degrees > 90 && degrees < 180) degrees = 180 - degrees;
  if (degrees >= 270) degrees = 360 - degrees;
  double c = std::cos(degrees * kDegree), s = std::sin(degrees * kDegree);
  double turnedWidth = std::abs(width * c + height * s);
  height = std::abs(height * c + width * s);
  width = turnedWidth;
}

namespace {

void GetBounds(const CropCorners& corners, DoublePoint& leftTop, DoublePoint& rightBottom) {
  auto [left, right] = std::ranges::minmax(corners, {}, &DoublePoint::x);
  auto [bottom, top] = std::ranges::minmax(corners, {}, &DoublePoint::y);
  leftTop = {left.x, 1 - top.y};
  rightBottom = {right.x, 1 - bottom.y};
}

// The angle of the crop, by the lower of the two edges at its lowest corner.
double GetTurn(const CropCorners& corners) {
  int lowest = 1;
  for (int corner : {2, 3, 0})
    if (corners[corner].y < corners[lowest].y) lowest = corner;
  const DoublePoint from = corners[lowest];
  const DoublePoint next = corners[(lowest + 1) % 4], previous = corners[(lowest + 3) % 4];
  double angle = GetSegmentAngle(from, previous), other = GetSegmentAngle(from, next);
  DoublePoint to = previous;
  if (!(std::abs(other) >= std::abs(angle))) angle = other, to = next;  // also when it is none
  return to.x < from.x ? -angle : angle;
}

}  // namespace

int CropFromCorners(const CropCorners& corners, double& angle, DoublePoint& leftTop,
                    DoublePoint& rightBottom) {
  angle = 0;
  GetBounds(corners, leftTop, rightBottom);
  auto& [p0, p2, p4, p6] = corners;
  if (p0.x == p2.x || p0.x == p4.x || p0.x == p6.x) return 1;

  // The picture's width for a height of 1, at which the corners are square.
  const double width = std::sqrt(-(p6.y - p0.y) * (p2.y - p0.y) / ((p6.x - p0.x) * (p2.x - p0.x)));
  CropCorners turned = corners;
  for (DoublePoint& corner : turned) corner.x *= width;
  const double turn = GetTurn(turned);
  // Crooked corners have no such width, and corners in one place no angle.
  if (!std::isfinite(width) || width == 0 || !std::isfinite(turn)) return 1;

  angle = turn / kDegree;
  double boxWidth = width, boxHeight = 1;
  GetRotatedBoundingSize(boxWidth, boxHeight, angle);
  for (DoublePoint& corner : turned) {
    double x = corner.x - width / 2, y = corner.y - 0.5;
    corner.x = (x * std::cos(turn) + y * std::sin(turn)) / boxWidth + 0.5;
    corner.y = (y * std::cos(turn) - x * std::sin(turn)) / boxHeight + 0.5;
  }
  GetBounds(turned, leftTop, rightBottom);
  leftTop = {std::min(leftTop.x, 1.), std::min(leftTop.y, 1.)};
  rightBottom = {std::max(rightBottom.x, 0.), std::max(rightBottom.y, 0.)};
  return 1;
}
