/*
 * Turns the recorded points of a stroke into brush positions, filling long gaps at even steps.
 * Clip first finds which part of each gap crosses the area, so that far stretches outside cost no
 * steps.
 */
#include "develop/retouch/StrokePoints.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/SaturateToInt.h"

namespace {

// Narrows the part of a way, from 0 to 1, that lies between two limits.
void Clip(double from, double way, double low, double high, double& first, double& last) {
  // No movement along this axis: outside the limits, -1 makes the caller's loop stop at once.
  if (way == 0) {
    if (from < low || from > high) last = -1;
    return;
  }
  // From -10 with a way of 40 and limits 0 and 20, the part is 0.25 to 0.75.
  const auto [enters, leaves] = std::minmax({(low - from) / way, (high - from) / way});
  first = std::max(first, enters), last = std::min(last, leaves);
}

}  // namespace

std::vector<POINT> PlaceStrokePoints(const std::vector<POINT>& points, int diameter, const RECT& area) {
  std::vector<POINT> places;
  auto add = [&](POINT p) {
    if (p.x >= area.left && p.x < area.right && p.y >= area.top && p.y < area.bottom) places.push_back(p);
  };
  const double step = std::max(diameter / 2., 1.);
  for (size_t i = 0; i < points.size(); ++i) {
    const POINT next = points[i], last = i > 0 ? points[i - 1] : next;
    const double x = double{1} * next.x - last.x, y = double{1} * next.y - last.y,
                 distance = std::hypot(x, y);
    double from = 0, to = 1;
    Clip(last.x, x, area.left, area.right, from, to);
    Clip(last.y, y, area.top, area.bottom, from, to);
    // Starts at 1 because the previous point was added itself; rounding down may begin a step
    // early, which add then drops.
    for (double k = std::max(std::floor(from * distance / step), 1.); k * step < distance; ++k) {
      const double part = k * step / distance;
      if (part > to) break;
      add({SaturateToInt(std::floor(last.x + x * part)), SaturateToInt(std::floor(last.y + y * part))});
    }
    add(next);
  }
  return places;
}
