#include "filters/artistic/DauberStroke.h"

#include <cmath>

void CDauberStroke::Add(POINT point) {
  int64_t key = int64_t{point.x} << 32 | static_cast<uint32_t>(point.y);
  if (m_known.insert(key).second) m_points.push_back(point);
}

void CDauberStroke::Rotate(double degrees) {
  const double angle = degrees * 0.0174532925, cosine = std::cos(angle), sine = std::sin(angle);
  std::vector<POINT> points;
  std::swap(points, m_points);
  m_known.clear();
  for (auto [x, y] : points) {
    Add({static_cast<LONG>(std::lround(x * cosine - y * sine)),
         static_cast<LONG>(std::lround(x * sine + y * cosine))});
  }
}
