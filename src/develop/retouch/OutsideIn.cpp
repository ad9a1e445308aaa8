#include "develop/retouch/OutsideIn.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "develop/retouch/StrokeCover.h"
#include "filters/geometry/Crop.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/Geometry.h"

namespace {

// Lines through the points of a stroke, as long as the brush is wide. Each half takes the colour just outside
// the stroke at its end. Where the stroke was rubbed wider than the brush, the colours of both ends mix.
template <class Pixel>
class Rays {
 public:
  Rays(const CDIB& source, const CDIB& output, const RECT& target, double radius,
       const std::vector<POINT>& points)
      : m_source(source),
        m_output(output),
        m_left(target.left),
        m_lowest(source.GetHeight() - target.bottom),
        m_radius(radius),
        m_step(360 / (radius * 2 * 3.1415927410125732) * 0.0174532925),
        m_cover(points, radius * 0.95, source.GetSize()) {
    for (int y = 0; y < source.GetHeight(); ++y) m_sourceRows.push_back(PixelRow<Pixel>(source, y));
    for (int y = 0; y < output.GetHeight(); ++y) m_outputRows.push_back(PixelRow<Pixel>(output, y));
  }

  // Rays at all angles up to `reach` to both sides, about a pixel apart at their ends.
  void DrawFan(POINT from, double angle, double reach, bool bothWays) const {
    for (double turn = -reach; turn < reach; turn += m_step) {
      const DoublePoint way = {std::cos(angle + turn), std::sin(angle + turn)}, back = {-way.x, -way.y};
      const Rim ahead = FindRim(from, way), behind = FindRim(from, back);
      Draw(from, way, ahead, behind);
      if (bothWays) Draw(from, back, behind, ahead);
    }
  }

 private:
  // The first pixel in a direction that the stroke leaves free.
  struct Rim {
    DoublePoint way = {};
    double distance = 0;
    const Pixel* pixel = nullptr;  // the stroke leaves none
  };

  // Towards a border that comes before it, there is none. The picture is mirrored there then, or half of what
  // is to go would stay.
  Rim FindRim(POINT from, DoublePoint way) const {
    for (int mirrored = 0; mirrored < 3; ++mirrored) {
      double distance = m_radius;
      POINT at = GetPoint(from, way, distance);
      while (m_source.IsInside(at.x, at.y)) {
        const int depth = m_cover.GetDepth(at);
        if (depth == 0) return {way, distance, &m_sourceRows[at.y][at.x]};
        distance += std::max(depth - 1, 1);
        at = GetPoint(from, way, distance);
      }
      if (at.x < 0 || at.x >= m_source.GetWidth()) way.x = -way.x;
      if (at.y < 0 || at.y >= m_source.GetHeight()) way.y = -way.y;
    }
    return {};
  }

  // From the point to the brush's rim.
  void Draw(POINT from, DoublePoint way, const Rim& ahead, const Rim& behind) const {
    if (!ahead.pixel) return;
    // Rims lie up to a pixel further out where nothing was rubbed.
    const double width = ahead.distance + behind.distance, rubbed = width - 2 * m_radius;
    const bool mixes = behind.pixel && rubbed > 2;
    const double unmixed = std::max(m_radius - rubbed, 0.0);  // from either end
    const Pixel* taken = ahead.pixel;
    for (int i = 0; i < m_radius; ++i) {
      const POINT to = GetPoint({from.x - m_left, from.y - m_lowest}, way, i);
      if (!m_output.IsInside(to.x, to.y)) return;
      if (i <= kDistances) {
        const POINT at = GetPoint(from, ahead.way, ahead.distance + i * (1.0 / kDistances));
        if (m_source.IsInside(at.x, at.y)) taken = &m_sourceRows[at.y][at.x];
      }
      Pixel& pixel = m_outputRows[to.y][to.x] = *taken;
      if (!mixes) continue;
      const double share = std::clamp((ahead.distance - i - unmixed) / (width - 2 * unmixed), 0.0, 1.0);
      for (auto channel : {&Pixel::blue, &Pixel::green, &Pixel::red}) {
        const double change = (behind.pixel->*channel - pixel.*channel) * share;
        pixel.*channel = static_cast<typename Pixel::Channel>(pixel.*channel + change);
      }
    }
  }

  static POINT GetPoint(POINT from, DoublePoint way, double distance) {
    return {static_cast<int>(distance * way.x) + from.x, static_cast<int>(distance * way.y) + from.y};
  }

  static constexpr int kDistances = 8;  // up to a pixel further out

  const CDIB &m_source, &m_output;
  const int m_left, m_lowest;
  const double m_radius, m_step;
  const StrokeCover m_cover;  // without the brush's rim, where rays begin
  std::vector<const Pixel*> m_sourceRows;
  std::vector<Pixel*> m_outputRows;
};

// The points by their rows in memory. Points outside the picture only tell where the stroke came from, and
// those that repeat would tell nothing.
std::vector<POINT> FromBelow(std::vector<POINT> points, int height) {
  constexpr LONG kFar = 1'000'000'000;
  for (POINT& point : points) {
    point.x = std::clamp(point.x, -kFar, kFar);
    point.y = height - 1 - std::clamp(point.y, -kFar, kFar);
  }
  points.erase(std::unique(points.begin(), points.end()), points.end());
  return points;
}

template <class Pixel>
bool FillByRays(const Rays<Pixel>& rays, const std::vector<POINT>& points, const Progress& progress) {
  constexpr double kQuarter = 1.5707963249999999;  // of a circle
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
    auto getWay = [](POINT from, POINT to) {
      return DoublePoint{double{1} * to.x - from.x, double{1} * to.y - from.y};
    };
    const DoublePoint came = getWay(points[first], points[i]), goes = getWay(points[i], points[last]);
    const bool turnsBack = came.x * goes.x + came.y * goes.y < 0;  // with an end here, which is round
    const bool isStraight = areLevel(&POINT::x) || areLevel(&POINT::y);
    const double across = GetAngleBetweenPOINTs(around.back(), around.front()) - kQuarter;
    rays.DrawFan(points[i], across, turnsBack ? kQuarter : isStraight ? 0.0174532925 : 0.2617993875, true);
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
    return FillByRays(Rays<Pixel>(*source, *output, target, radius, points), points, params);
  });
  return isFilled ? output : CDIBHandle();
}
