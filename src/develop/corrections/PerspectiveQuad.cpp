#include "develop/corrections/PerspectiveQuad.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "develop/settings/DevelopSettings.h"
#include "filters/geometry/PerspectiveCorrection.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/Geometry.h"

namespace {

struct Corners {
  std::array<double, 4> x, y;
};

// The frame's corners, moved by these shares of a side.
Corners Move(SIZE size, const std::array<double, 4>& dx, const std::array<double, 4>& dy) {
  const double width = size.cx, height = size.cy;
  Corners corners = {{0, width, width, 0}, {0, 0, height, height}};
  for (int i = 0; i < 4; ++i) corners.x[i] += dx[i], corners.y[i] += dy[i];
  return corners;
}

// How far a tilt draws two corners of a side together; the others move apart a little, so that the middle
// keeps its size.
struct Tilt {
  Tilt(int side, int value) {
    const double amount = 0.004 * (double{1} * side * value);
    up = std::max(amount, 0.0), down = std::min(amount, 0.0), share = std::abs(amount) / 12;
  }
  double up, down, share;
};

// Turns the corners about the centre of their frame.
void Turn(Corners& corners, double degrees) {
  auto middle = [](const std::array<double, 4>& values) {
    auto [low, high] = std::ranges::minmax(values);
    return (low + high) / 2;
  };
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  const double centreX = middle(corners.x), centreY = middle(corners.y);
  for (int i = 0; i < 4; ++i) {
    double dx = corners.x[i] - centreX, dy = corners.y[i] - centreY;
    corners.x[i] = centreX + dx * c - dy * s;
    corners.y[i] = centreY + dx * s + dy * c;
  }
}

}  // namespace

PerspectiveQuad ComputePerspectiveQuad(SIZE size, const GlobalSettings& settings) {
  // Beyond these the corners change places and the frame grows without end.
  auto limit = [](int value) { return std::clamp(value, -100, 100); };
  const PerspectiveSettings& perspective = settings.Perspective;
  const Tilt across(size.cy, limit(perspective.Horizontal)), upright(size.cx, limit(perspective.Vertical));
  const double c = 0.002 * (double{1} * size.cx * limit(perspective.TrapezoidH));
  const double d = 0.002 * (double{1} * size.cy * limit(perspective.TrapezoidV));
  const Corners steps[] = {
      Move(size, {},
           {-across.down - across.share, across.up - across.share, -across.up + across.share,
            across.down + across.share}),
      Move(size,
           {-upright.down - upright.share, upright.down + upright.share, -upright.up + upright.share,
            upright.up - upright.share},
           {}),
      Move(size, {c, c, -c, -c}, {}),
      Move(size, {}, {-d, d, d, -d}),
  };

  Corners corners = Move(size, {}, {});
  for (const Corners& step : steps)
    PerspectiveMapCoordsForward(size, step.x, step.y, corners.x.data(), corners.y.data(), 4);
  const double angle = settings.Rotation.StraightenAngle;
  if (settings.Rotation.Active && std::isfinite(angle)) Turn(corners, angle);

  PerspectiveQuad quad;
  for (int i = 0; i < 4; ++i)
    quad.corners[i] = {SaturateToInt(std::round(corners.x[i])), SaturateToInt(std::round(corners.y[i]))};
  RECT frame;
  GetQuadBoundingRect(&frame, quad.corners.data());
  for (POINT& corner : quad.corners) {
    corner = {SaturateToInt(double{1} * corner.x - frame.left),
              SaturateToInt(double{1} * corner.y - frame.top)};
  }
  const SIZE whole = GetRectSize(frame);
  quad.size = {std::max<LONG>(whole.cx, 1), std::max<LONG>(whole.cy, 1)};
  return quad;
}
