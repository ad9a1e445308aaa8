#include "develop/retouch/OutsideIn.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "filters/framework/ForRows.h"
#include "filters/geometry/Crop.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/Geometry.h"

namespace {

// A ray of the brush's length from a point of the stroke. Each of its pixels takes the one just outside the
// brush in that direction; behind the first few that is always the same.
template <class Pixel>
class Rays {
 public:
  Rays(const CDIB& source, const CDIB& output, const RECT& target, double radius)
      : m_source(source),
        m_output(output),
        m_left(target.left),
        m_lowest(source.GetHeight() - target.bottom),
        m_radius(radius),
        m_step(360 / (radius * 2 * 3.1415927410125732) * 0.0174532925) {
    for (int y = 0; y < source.GetHeight(); ++y) m_sourceRows.push_back(PixelRow<Pixel>(source, y));
    for (int y = 0; y < output.GetHeight(); ++y) m_outputRows.push_back(PixelRow<Pixel>(output, y));
  }

  // Rays at all angles up to `reach` to both sides, about a pixel apart at their ends.
  void DrawFan(POINT from, double angle, double reach, bool bothWays) const {
    for (double turn = -reach; turn < reach; turn += m_step) {
      const double x = std::cos(angle + turn), y = std::sin(angle + turn);
      Draw(from, {x, y});
      if (bothWays) Draw(from, {-x, -y});
    }
  }

 private:
  void Draw(POINT from, DoublePoint way) const {
    const DoublePoint takenFrom = TurnInside(from, way);
    const Pixel* taken = nullptr;
    for (int i = 0; i < m_radius; ++i) {
      const int x = static_cast<int>(i * way.x) + from.x - m_left,
                y = static_cast<int>(i * way.y) + from.y - m_lowest;
      if (x < 0 || y < 0 || x >= m_output.GetWidth() || y >= m_output.GetHeight()) return;
      if (i <= kDistances) {
        const POINT at = GetPoint(from, takenFrom, m_radius + i * (1.0 / kDistances));
        if (m_source.IsInside(at.x, at.y)) taken = &m_sourceRows[at.y][at.x];
      }
      if (!taken) return;
      m_outputRows[y][x] = *taken;
    }
  }

  // Towards a border that is nearer than the brush is wide, there is no pixel outside it. The picture is
  // mirrored there then, or half of what is to go would stay.
  DoublePoint TurnInside(POINT from, DoublePoint way) const {
    const POINT at = GetPoint(from, way, m_radius);
    if (at.x < 0 || at.x >= m_source.GetWidth()) way.x = -way.x;
    if (at.y < 0 || at.y >= m_source.GetHeight()) way.y = -way.y;
    return way;
  }

  POINT GetPoint(POINT from, DoublePoint way, double distance) const {
    return {static_cast<int>(distance * way.x) + from.x, static_cast<int>(distance * way.y) + from.y};
  }

  static constexpr int kDistances = 8;  // up to a pixel further out

  const CDIB &m_source, &m_output;
  const int m_left, m_lowest;
  const double m_radius, m_step;
  std::vector<const Pixel*> m_sourceRows;
  std::vector<Pixel*> m_outputRows;
};

// The points by their rows in memory; the uppermost row would lie above the picture. Points outside it only
// tell where the stroke came from, and those that repeat would tell nothing.
std::vector<POINT> FromBelow(std::vector<POINT> points, int height) {
  constexpr LONG kFar = 1'000'000'000;
  for (POINT& point : points) {
    point.x = std::clamp(point.x, -kFar, kFar);
    point.y = point.y == 0 ? height - 1 : height - std::clamp(point.y, -kFar, kFar);
  }
  points.erase(std::unique(points.begin(), points.end()), points.end());
  return points;
}

template <class Pixel>
bool FillByRays(const Rays<Pixel>& rays, const std::vector<POINT>& points, const Progress& progress) {
  const int count = static_cast<int>(points.size());
  if (count < 3) {
    rays.DrawFan(points[0], 0, 3.14159265, false);
    return progress.ReportShare(1, 1);
  }
  const double start = GetAngleBetweenPOINTs(points[2], points[0]);
  DebugPrintf(u"Angle from start to next = %d\n", static_cast<int>(start * 57.2957795));
  rays.DrawFan(points[0], start, 1.74532925, false);
  rays.DrawFan(points[count - 1], GetAngleBetweenPOINTs(points[count - 2], points[count - 1]), 1.74532925,
               false);
  // Later points paint over what earlier ones have filled. Those next to the ends count as well, or a few
  // pixels would stay between them and the fans.
  for (int i = 1; i < count - 1; ++i) {
    const int first = std::max(i - 2, 0), last = std::min(i + 2, count - 1);
    const std::span around(&points[first], &points[last] + 1);
    auto areLevel = [&](auto axis) {
      return std::ranges::all_of(around, [&](POINT point) { return point.*axis == around[0].*axis; });
    };
    const bool isStraight = areLevel(&POINT::x) || areLevel(&POINT::y);
    const double across = GetAngleBetweenPOINTs(around.back(), around.front()) - 1.5707963249999999;
    rays.DrawFan(points[i], across, isStraight ? 0.0174532925 : 0.2617993875, true);
    if (!progress.ReportShare(i, count)) return false;
  }
  return progress.ReportShare(count, count);
}

// The disc in the middle gets the mean colour of what lies around it.
bool FillDisc(const CDIB& image, const Progress& progress) {
  if (image.GetPixelFormat() != kFormat24) return false;
  const int width = image.GetWidth(), height = image.GetHeight();
  const int radius = static_cast<int>(image.GetDiagonal() * 0.5 * 0.8);
  auto forPixels = [&](const auto& use) {
    for (int y = 0; y < height; ++y) {
      Bgr24* row = PixelRow<Bgr24>(image, y);
      for (int x = 0; x < width; ++x)
        use(row[x], static_cast<int>(std::hypot(x - width / 2, y - height / 2)));
      if (!progress.Report(y, height)) return false;
    }
    return true;
  };
  int64_t blue = 0, green = 0, red = 0, count = 0;
  const bool isSummed = forPixels([&](const Bgr24& pixel, int distance) {
    if (distance > radius) blue += pixel.blue, green += pixel.green, red += pixel.red, ++count;
  });
  if (!isSummed || count == 0) return isSummed;
  const Bgr24 mean = {static_cast<uint8_t>(blue / count), static_cast<uint8_t>(green / count),
                      static_cast<uint8_t>(red / count)};
  return forPixels([&](Bgr24& pixel, int distance) {
    if (distance < radius) pixel = mean;
  });
}

}  // namespace

DIBShape COutsideIn::GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const {
  DIBShape shape = source->GetShape();
  const RECT& target = Own(params).m_rcTarget;
  if (!IsRectEmpty(&target)) {
    const SIZE size = GetRectSize(target);
    shape.width = size.cx, shape.height = size.cy;
  }
  return shape;
}

CDIBHandle COutsideIn::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  const COutsideInParams& params = Own(allParams);
  const RECT target = IsRectEmpty(&params.m_rcTarget) ? source->GetRect() : params.m_rcTarget;
  CCropParams crop({.m_rcCrop = target});
  CDIBHandle output = CCrop().Run(source, &crop);
  if (!output) return {};
  if (params.m_nParam2 == 0) return FillDisc(*output, params) ? output : CDIBHandle();

  const double radius = params.m_nFeather * 0.5;
  const std::vector<POINT> points = FromBelow(params.m_vecStroke, source->GetHeight());
  if (!(radius > 0) || radius > source->GetDiagonal() || points.empty()) return output;
  const bool isFilled = WithPixels<Bgr24, Rgba64>(*source, [&]<class Pixel>() {
    return FillByRays(Rays<Pixel>(*source, *output, target, radius), points, params);
  });
  return isFilled ? output : CDIBHandle();
}
