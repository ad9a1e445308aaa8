#include "filters/geometry/PerspectiveCorrection.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "filters/framework/ForRows.h"
#include "filters/geometry/GeometrySampler.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/Geometry.h"
#include "platform/Wide.h"

namespace {

// The corners as shares of the frame, heights counted from its lower edge.
struct UnitCorners {
  double x[4], y[4];
};

// Sums keep their order throughout, so that points land where the filter takes the pixels.
struct Projection {
  double m[3][3];

  DoublePoint Map(double x, double y) const {
    auto sum = [&](int i) { return m[i][0] * x + m[i][1] * y + m[i][2]; };
    double share = 1 / sum(2);
    return {sum(0) * share, sum(1) * share};
  }
};

UnitCorners ToUnit(SIZE frame, std::span<const double> x, std::span<const double> y) {
  UnitCorners corners;
  for (int i = 0; i < 4; ++i) {
    corners.x[i] = x[i] * (1.0 / frame.cx);
    corners.y[i] = (y[i] - frame.cy) * (-1.0 / frame.cy);
  }
  return corners;
}

// Empty where there is no frame or no corner to go to.
std::optional<UnitCorners> ToUnit(SIZE frame, std::span<const POINT> corners) {
  if (frame.cx < 1 || frame.cy < 1 || corners.size() < 4) return {};
  double x[4], y[4];
  for (int i = 0; i < 4; ++i) x[i] = corners[i].x, y[i] = corners[i].y;
  return ToUnit(frame, x, y);
}

// From the unit square, seen from its upper left corner.
Projection ToCorners(const UnitCorners& corners) {
  const double *u = corners.x, *w = corners.y;
  double sumU = u[0] - u[1] + u[2] - u[3], sumW = w[0] - w[1] + w[2] - w[3];
  double du1 = u[1] - u[2], du2 = u[3] - u[2], dw1 = w[1] - w[2], dw2 = w[3] - w[2];
  double k = 1 / (dw2 * du1 - dw1 * du2);
  double g = (dw2 * sumU - sumW * du2) * k, h = (sumW * du1 - dw1 * sumU) * k;
  return {{{u[1] - u[0] + u[1] * g, u[3] - u[0] + u[3] * h, u[0]},
           {w[1] - w[0] + w[1] * g, w[3] - w[0] + w[3] * h, w[0]},
           {g, h, 1}}};
}

Projection FromCorners(const UnitCorners& corners) {
  Projection forward = ToCorners(corners);
  auto [a, b, c] = forward.m[0];
  auto [d, e, f] = forward.m[1];
  double g = forward.m[2][0], h = forward.m[2][1];
  return {{{e - f * h, c * h - b, b * f - c * e},
           {f * g - d, a - c * g, c * d - a * f},
           {d * h - e * g, b * g - a * h, a * e - b * d}}};
}

// Whether the corners go round the same way as those of a picture. Some that cross pass as well.
bool GoRound(const UnitCorners& corners) {
  const double *u = corners.x, *w = corners.y;
  double slopes[4];
  for (int i = 0; i < 4; ++i) {
    int next = (i + 1) % 4;
    slopes[i] = u[next] == u[i] ? 1000 : (w[next] - w[i]) / (u[next] - u[i]);
  }
  constexpr double kHalfTurn = std::numbers::pi_v<float>;
  const bool turns[] = {!(u[1] >= u[2]), !(u[2] >= u[1]), u[3] > u[0], !(u[3] >= u[0])};
  for (int i = 0; i < 4; ++i) {
    double from = slopes[i], to = slopes[(i + 1) % 4];
    if (!(std::atan2(to - from, to * from + 1) + (turns[i] ? kHalfTurn : 0) < kHalfTurn)) return false;
  }
  return true;
}

// What the picture is squared up with; empty where it stays as it is.
std::optional<Projection> FindProjection(const CPerspectiveCorrectionParams& params) {
  auto corners = ToUnit(GetRectSize(params.m_rcReference), params.m_vecCorners);
  if (!corners || !(params.m_bSkipQuadCheck || GoRound(*corners))) return {};
  return FromCorners(*corners);
}

// The output's frame, and where in it the source and the output lie.
struct Frame {
  double width, height;
  double outputLeft, outputBottom;
  double sourceLeft, sourceBottom;
};

Frame FindFrame(const CDIB& source, const CDIB& output, const CPerspectiveCorrectionParams& params) {
  if (!params.m_bUseOutputRect) {
    double height = source.GetHeight();
    return {double{1} * source.GetWidth(), height, 0, double{1} * output.GetHeight(), 0, height};
  }
  SIZE size = GetRectSize(params.m_rcReference);
  return {double{1} * size.cx,
          double{1} * size.cy,
          double{1} * params.m_rcOutput.left,
          double{1} * params.m_rcOutput.bottom,
          double{1} * params.m_rcSource.left,
          double{1} * params.m_rcSource.bottom};
}

WIDE void Locate(const Projection& projection, const Frame& frame, int row, SampleRun& run) {
  const double y = (row + (frame.height - frame.outputBottom)) / frame.height;
  const double share = 1 / frame.width, left = run.first + frame.outputLeft;
  for (int i = 0; i < run.count; ++i) {
    auto [across, up] = projection.Map((left + i) * share, y);
    run.places.x[i] = across * frame.width - frame.sourceLeft;
    run.places.y[i] = frame.sourceBottom - up * frame.height;
  }
}

template <class Map>
void MapPoints(POINT* points, int count, const Map& map) {
  for (POINT* point = points; point < points + count; ++point) {
    DoublePoint mapped = map(point->x, point->y);
    *point = {SaturateToInt(mapped.x + 0.5), SaturateToInt(mapped.y + 0.5)};
  }
}

// From the frame to the corners, both counted from its upper left corner.
DoublePoint MapForward(const Projection& projection, SIZE frame, double x, double y) {
  auto [u, w] = projection.Map(x * (1.0 / frame.cx), y * (1.0 / frame.cy));
  return {u * frame.cx, frame.cy - w * frame.cy};
}

}  // namespace

void PerspectiveMapPointsForward(SIZE frame, std::span<const POINT> corners, POINT* points, int count) {
  auto unit = ToUnit(frame, corners);
  if (!unit) return;
  Projection projection = ToCorners(*unit);
  MapPoints(points, count, [&](double x, double y) { return MapForward(projection, frame, x, y); });
}

void PerspectiveMapPointsInverse(SIZE frame, std::span<const POINT> corners, POINT* points, int count) {
  auto unit = ToUnit(frame, corners);
  if (!unit) return;
  Projection projection = FromCorners(*unit);
  MapPoints(points, count, [&](double x, double y) -> DoublePoint {
    auto [s, t] = projection.Map(x * (1.0 / frame.cx), (frame.cy - y) * (1.0 / frame.cy));
    return {s * frame.cx, t * frame.cy};
  });
}

void PerspectiveMapCoordsForward(SIZE frame, std::span<const double> cornersX,
                                 std::span<const double> cornersY, double* x, double* y, int count) {
  if (frame.cx < 1 || frame.cy < 1 || cornersX.size() < 4 || cornersY.size() < 4) return;
  Projection projection = ToCorners(ToUnit(frame, cornersX, cornersY));
  for (int i = 0; i < count; ++i) {
    DoublePoint mapped = MapForward(projection, frame, x[i], y[i]);
    x[i] = mapped.x, y[i] = mapped.y;
  }
}

DIBShape CPerspectiveCorrection::GetOutputShape(const CDIBHandle& source,
                                                const CFilterParams* filterParams) const {
  const CPerspectiveCorrectionParams& params = Own(filterParams);
  DIBShape shape = source->GetShape();
  if (!FindProjection(params)) return shape;
  SIZE size = params.m_bUseOutputRect ? GetRectSize(params.m_rcOutput) : params.m_sizeOutput;
  if (params.m_bUseOutputRect || (size.cx != 0 && size.cy != 0))
    shape.width = size.cx, shape.height = size.cy;
  return shape;
}

CDIBHandle CPerspectiveCorrection::Process(const CDIBHandle& source, const CFilterParams* params) {
  return FindProjection(Own(params)) ? TFilter::Process(source, params)
                                     : CDIBFactory::GetInstance()->CopyDIB(source);
}

bool CPerspectiveCorrection::Render(const CDIB& source, const CDIB& output,
                                    const CPerspectiveCorrectionParams& params) {
  const std::optional<Projection> projection = FindProjection(params);
  if (!projection) return false;
  const Frame frame = FindFrame(source, output, params);
  GeometrySampler sampler(source, {.interpolation = params.m_nInterpolation,
                                   .fillColor = params.m_clrBackground,
                                   .transparentFill = params.m_bTransparentBackground,
                                   .blendEdges = params.m_bSmoothEdges && !params.m_bKeepEdges,
                                   .nearestOnTransparent = params.m_nParam13 != 0});
  Progress progress = params;
  return ForRows(
      params, output,
      [&](int row) {
        sampler.FillRow(output, row, [&](SampleRun& run) {
          Locate(*projection, frame, row, run);
          sampler.MarkOutside(run, row, params.m_bKeepEdges ? kNearestEdge : kFillOutside);
        });
      },
      [&](int, int finished) {
        return progress.ReportShare(finished, output.GetHeight(), PerCents::kNearest);
      });
}
