#include "develop/corrections/DNGLensCorrection.h"

#include <cmath>

#include "filters/framework/ForRows.h"
#include "filters/geometry/GeometrySampler.h"
#include "foundation/system/DeltaTimer.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/Geometry.h"
#include "platform/Wide.h"

namespace {

// The warp of a whole image, whose rows count from the lowest one.
struct Lens {
  Lens(const dng_warp_params_rectilinear& warp, SIZE size)
      : warp(warp),
        centreX(SaturateToInt(size.cx * warp.centerH)),
        centreY(SaturateToInt(size.cy * (1 - warp.centerV))) {
    auto farthest = [](double centre, int side) {
      return std::max(std::abs(centre), std::abs(side - centre));
    };
    radius = std::hypot(farthest(centreX, size.cx), farthest(centreY, size.cy));
  }

  // Colours that move by themselves: red, then green, then blue.
  int GetPlaneCount() const { return std::min(warp.GetPlaneCount(), 3); }

  dng_warp_params_rectilinear warp;
  double centreX, centreY, radius;
  double most = 1;  // of the radius, as its share; no constant, or the loop over it isn't vectorised
};

// Where a row's pixels from x on come from.
WIDE void Locate(const Lens& lens, int plane, double x, double y, int count, SampleRun::Places& places) {
  const dng_warp_params_rectilinear::Plane terms = lens.warp.planes[plane];
  // By value, or each place that is written might change them.
  const double centreX = lens.centreX, centreY = lens.centreY, radius = lens.radius, most = lens.most;
  const double share = 1 / radius, across = x - centreX, up = y - centreY, v = -up * share;
  for (int i = 0; i < count; ++i) {
    const double dx = across + i, h = dx * share;
    double r2 = h * h + v * v;
    r2 = r2 > most ? most : r2;
    const double ratio = terms.EvaluateRatio(r2);
    const auto shift = terms.EvaluateTangential(r2, {.v = v, .h = h});
    places.x[i] = ratio * dx + shift.h * radius + centreX;
    places.y[i] = ratio * up - shift.v * radius + centreY;
  }
}

SIZE GetWholeSize(const CDNGLensCorrectionParams& params, SIZE otherwise) {
  const SIZE size = params.m_sizeFull;
  return {size.cx != 0 ? size.cx : otherwise.cx, size.cy != 0 ? size.cy : otherwise.cy};
}

}  // namespace

CDIBHandle CDNGLensCorrection::Process(const CDIBHandle& source, const CFilterParams* params) {
  DeltaTimer timer(u"**************************************************************CDNGLensCorrection");
  if (Own(params).m_WarpParams.IsNOPAll()) return CDIBFactory::GetInstance()->CopyDIB(source);
  return TFilter::Process(source, params);
}

bool CDNGLensCorrection::Render(const CDIB& source, const CDIB& output,
                                const CDNGLensCorrectionParams& params) {
  const Lens lens(params.m_WarpParams, GetWholeSize(params, source.GetSize()));
  const double left = params.m_rcSource.left;
  const double bottom = double{1} * params.m_sizeFull.cy - params.m_rcSource.bottom;
  auto locate = [&](int plane, int row, const SampleRun& run, SampleRun::Places& places) {
    Locate(lens, plane, left + run.first, bottom + row, run.count, places);
    for (int i = 0; i < run.count; ++i) places.x[i] -= left, places.y[i] -= bottom;
  };

  GeometrySampler sampler(source, {.sums = Rounding::Down});
  Progress progress = params;
  return ForRows(
      params, output,
      [&](int row) {
        sampler.FillRow(output, row, [&](SampleRun& run) {
          const int planes = lens.GetPlaneCount();
          run.hasOwnRedAndBlue = planes > 1;
          locate(planes > 1 ? 1 : 0, row, run, run.places);
          if (run.hasOwnRedAndBlue) {
            locate(0, row, run, run.red);
            locate(planes > 2 ? 2 : 0, row, run, run.blue);
          }
          sampler.MarkOutside(run, row, kFillOutside);
        });
      },
      [&](int row, int finished) { return row % 100 != 0 || progress.Report(finished, source.GetHeight()); });
}

RECT CDNGLensCorrection::CalcSourceRect(const RECT& output, const CDNGLensCorrectionParams& params) {
  DeltaTimer timer(u"SourceRect Calc");
  const SIZE size = GetWholeSize(params, GetRectSize(output));
  if (size.cx < 1 || size.cy < 1 || output.left >= output.right || output.top >= output.bottom) return output;
  const Lens lens(params.m_WarpParams, size);

  DoublePoint low = {double{1} * output.left, double{1} * output.top};
  DoublePoint high = {double{1} * output.right, double{1} * output.bottom};
  auto include = [&](int x, int y, int count) {
    SampleRun::Places places;
    for (int plane = 0; plane < lens.GetPlaneCount(); ++plane) {
      Locate(lens, plane, x, double{1} * size.cy - 1 - y, count, places);
      for (int i = 0; i < count; ++i) {
        const double row = size.cy - 1 - places.y[i];
        low = {std::min(low.x, places.x[i]), std::min(low.y, row)};
        high = {std::max(high.x, places.x[i]), std::max(high.y, row)};
      }
    }
  };
  // What lies within the border comes from within its places.
  for (int x = output.left; x < output.right; x += SampleRun::kMost) {
    const int count = std::min(SampleRun::kMost, output.right - x);
    include(x, output.top, count);
    include(x, output.bottom - 1, count);
  }
  for (int y = output.top; y < output.bottom; ++y) {
    include(output.left, y, 1);
    include(output.right - 1, y, 1);
  }

  // Room for the pixels around a place.
  constexpr int kMargin = 5;
  return {std::max(SaturateToInt(low.x - kMargin), 0), std::max(SaturateToInt(low.y - kMargin), 0),
          std::min(SaturateToInt(high.x + kMargin), static_cast<int>(size.cx)),
          std::min(SaturateToInt(high.y + kMargin), static_cast<int>(size.cy))};
}
