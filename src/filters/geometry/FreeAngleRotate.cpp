#include "filters/geometry/FreeAngleRotate.h"

#include <cmath>

#include "filters/framework/ForRows.h"
#include "filters/geometry/GeometrySampler.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/Geometry.h"
#include "platform/Wide.h"

namespace {

// Without whole turns.
double Normalize(double angle) { return std::abs(angle) > 360 ? std::fmod(angle, 360) : angle; }

double ToRadians(double angle) { return angle * 3.141592653589793 * 0.005555555555555556; }

// From a place in the turned frame, seen from its centre, to one in the source. All in single precision.
struct Turn {
  float cosine, sine;
  float centreX, centreY;  // of the whole source
  float left, bottom;      // of the part that is there, rows counted from the lowest
  float width, height;     // of that part
};

WIDE void Locate(const Turn& turn, float u, float v, SampleRun& run) {
  for (int i = 0; i < run.count; ++i) {
    float across = u + static_cast<float>(i);
    float x = turn.cosine * across + turn.centreX + turn.sine * v - turn.left;
    float y = turn.cosine * v + turn.centreY - turn.sine * across - turn.bottom;
    run.places.x[i] = x, run.places.y[i] = y;
    float column = std::nearbyint(x), row = std::nearbyint(y);
    run.isOutside[i] = !((column >= 0) & (column < turn.width) & (row >= 0) & (row < turn.height));
  }
}

}  // namespace

SIZE GetRotatedSize(SIZE size, double angle) {
  if (!std::isfinite(angle)) return {};
  double a = Normalize(angle);
  if (a < 0) a += 360;
  if (a > 90 && a < 180)
    a = 180 - a;
  else if (a >= 270)
    a = 360 - a;
  double s = std::sin(ToRadians(a)), c = std::cos(ToRadians(a));
  return {SaturateToInt(std::abs(size.cx * c + size.cy * s)),
          SaturateToInt(std::abs(size.cy * c + size.cx * s))};
}

void RotatePoints(SIZE size, double angle, POINT* points, int count) {
  RotatePointsAboutCentre(size, GetRotatedSize(size, -angle), angle, points, count);
}

void RotatePointsAboutCentre(SIZE before, SIZE after, double angle, POINT* points, int count) {
  if (!std::isfinite(angle)) return;
  double a = -Normalize(angle);
  if (a < 0) a += 360;
  double s = std::sin(ToRadians(a)), c = std::cos(ToRadians(a));
  auto middle = [](int length) { return static_cast<int>((int64_t{length} + 1) / 2); };
  for (POINT* point = points; point < points + count; ++point) {
    double dx = double{1} * point->x - middle(before.cx), dy = double{1} * point->y - middle(before.cy);
    *point = {SaturateToInt(dy * s + dx * c + middle(after.cx) + 0.5),
              SaturateToInt(dy * c - dx * s + middle(after.cy) + 0.5)};
  }
}

SIZE CFreeAngleRotate::GetOutputSize(const CDIBHandle& source, const CFilterParams* params) const {
  return GetRotatedSize(source->GetSize(), Own(params).m_dAngle);
}

DIBShape CFreeAngleRotate::GetOutputShape(const CDIBHandle& source, const CFilterParams* filterParams) const {
  const CFreeAngleRotateParams& params = Own(filterParams);
  SIZE whole = params.m_bUseSourceGeometry ? params.m_sizeSource : source->GetSize();
  SIZE turned = GetRotatedSize(whole, params.m_dAngle);
  SIZE size =
      params.m_bUseOutputRect && std::isfinite(params.m_dAngle) ? GetRectSize(params.m_rcOutput) : turned;
  DIBShape shape = source->GetShape();
  shape.width = size.cx, shape.height = size.cy;
  return shape;
}

bool CFreeAngleRotate::Render(const CDIB& source, const CDIB& output, const CFreeAngleRotateParams& params) {
  const double angle = params.m_dAngle;
  SIZE whole = params.m_bUseSourceGeometry ? params.m_sizeSource : source.GetSize();
  SIZE turned = GetRotatedSize(whole, angle);
  RECT part = params.m_bUseSourceGeometry ? params.m_rcSource : RECT{0, 0, whole.cx, whole.cy};
  RECT wanted = params.m_bUseOutputRect ? params.m_rcOutput : RECT{0, 0, turned.cx, turned.cy};

  auto narrow = [](double value) { return static_cast<float>(value); };
  const float radians = -narrow(Normalize(angle) * 0.0174532925);
  const Turn turn = {.cosine = std::cos(radians),
                     .sine = std::sin(radians),
                     .centreX = narrow(whole.cx * 0.5),
                     .centreY = narrow(whole.cy * 0.5),
                     .left = narrow(part.left),
                     .bottom = narrow(double{1} * whole.cy - part.bottom),
                     .width = narrow(source.GetWidth()),
                     .height = narrow(source.GetHeight())};
  GeometrySampler sampler(source, {.interpolation = params.m_nInterpolation,
                                   .nearest = Rounding::Nearest,
                                   .fillColor = params.m_clrBackground,
                                   .transparentFill = params.m_bTransparentBackground,
                                   .blendEdges = params.m_bSmoothEdges,
                                   .nearestOnTransparent = params.m_nParam11 != 0});
  Progress progress = params;
  return ForRows(
      params, output,
      [&](int row) {
        float v = narrow(double{1} * turned.cy - wanted.bottom + row) - narrow(turned.cy * 0.5);
        sampler.FillRow(output, row, [&](SampleRun& run) {
          float u = narrow(double{1} * wanted.left + run.first) - narrow(turned.cx * 0.5);
          Locate(turn, u, v, run);
        });
      },
      [&](int, int finished) { return progress.Report(finished, output.GetHeight()); });
}
