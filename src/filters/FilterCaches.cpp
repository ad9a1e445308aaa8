// What a filter has had made of its source, kept for as long as it asks for the same again.
#include <array>
#include <cmath>
#include <numeric>

#include "filters/artistic/Clouds.h"
#include "filters/artistic/Dauber.h"
#include "filters/artistic/Old.h"
#include "filters/artistic/Pixelate.h"
#include "filters/blur/GaussianBlur.h"
#include "filters/blur/PathBlurs.h"
#include "filters/edges/Convolve.h"
#include "filters/edges/CrayonDrawing.h"
#include "filters/edges/GlowingEdges.h"
#include "filters/edges/Sobel.h"
#include "filters/framework/AngledLines.h"
#include "filters/framework/ImageFilter.h"
#include "filters/geometry/Warps.h"
#include "filters/tone/HSL.h"
#include "filters/tone/TableFilters.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/HSL.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

struct NoKey {
  bool operator==(const NoKey&) const = default;
};

// One result. Sources of the same size and format share it, whatever they show; ClearCaches parts them.
template <class Result, class Key = NoKey>
class CFilterResultCache {
 public:
  template <class Make>
  const Result& Get(const CDIB& source, const Make& make, const Key& key = {}) {
    SIZE size = source.GetSize();
    DIBPixelFormat format = source.GetPixelFormat();
    if (!m_result || !(size == m_size && format == m_format && key == m_key)) {
      m_result = {};  // first: two large results at once could be too much
      m_size = size, m_format = format, m_key = key;
      m_result = make();
    }
    return m_result;
  }

 private:
  Result m_result = {};
  SIZE m_size = {};
  DIBPixelFormat m_format = kFormatNone;
  Key m_key = {};
};

// The result of a filter. Its key is the filter's own settings, without what all filters are told.
template <class Filter>
struct CSettingsCache : CFilterResultCache<CDIBHandle, typename Filter::ParamsClass::FieldsRecord> {
  CDIBHandle GetFor(const CDIBHandle& source, const typename Filter::ParamsClass& params) {
    return source ? this->Get(
                        *source, [&] { return Filter().Run(source, &params); }, params)
                  : CDIBHandle();
  }
};

struct RadiusKey {
  float radius = 0;
  bool operator==(const RadiusKey& other) const {
    return std::abs(static_cast<double>(radius - other.radius)) < 0.00001;
  }
};

template <class Filter, class Params>
CDIBHandle RunOn(const CDIBHandle& source, Params params, const Progress& progress) {
  params.ReportTo(progress);
  return Filter().Run(source, &params);
}

PixelBlock MakeHSLPlane(const CDIB& source, const Progress& progress) {
  PixelBlock plane;
  int width = source.GetWidth();
  bool done = WithPixels<Bgr24, Bgra32, Rgba64>(source, [&]<class Pixel>() {
    plane.reset(AllocatePixels(sizeof(float) * 3 * width * source.GetHeight()));
    if (!plane) return false;
    RowLoop loop = LoopOver(source);
    if (progress.callback)
      loop.report = [&](int, int finished) { return progress.Report(finished, loop.count); };
    return ParallelRows(loop, [&](int y, int) {
      const Pixel* from = PixelRow<Pixel>(source, y);
      float* to = reinterpret_cast<float*>(plane.get()) + size_t{3} * width * y;
      for (int x = 0; x < width; ++x, to += 3)
        RGBToHSL<kFull<Pixel>>(from[x].red, from[x].green, from[x].blue, to[0], to[1], to[2]);
    });
  });
  return done ? std::move(plane) : PixelBlock();
}

// Curves that press all tones into the range from 40 to 60 per cent.
CCurvesParams MakeFlatCurves(int levels) {
  std::vector<int> same(levels), flat(levels);
  std::iota(same.begin(), same.end(), 0);
  double level = static_cast<int>(0.4 * levels);
  const double step = (static_cast<int>(0.6 * levels) - level) / levels;
  for (int& entry : flat) {
    entry = static_cast<int>(level);
    level += step;
  }
  return CCurvesParams({flat, same, same, same});
}

// The distances from the origin to the points of a square, whose side is a picture's diagonal.
PixelBlock MakeDistances(int side, int height, const Progress& progress) {
  PixelBlock table(AllocatePixels(sizeof(float) * side * side));
  if (!table) return table;
  float* to = reinterpret_cast<float*>(table.get());
  for (int y = 0; y < side; ++y, to += side) {
    for (int x = 0; x < side; ++x)
      to[x] = static_cast<float>(std::sqrt(static_cast<double>(x) * x + static_cast<double>(y) * y));
    if (!progress.Report(y, height)) return {};
  }
  return table;
}

}  // namespace

struct CImageFilter::Caches {
  CFilterResultCache<CDIBHandle, RadiusKey> blurred;
  CFilterResultCache<CDIBHandle, std::array<int, 3>> hslAdjusted;
  CFilterResultCache<CDIBHandle> sobel;
  CFilterResultCache<CDIBHandle, int> convolved;
  CFilterResultCache<CDIBHandle> curves;
  CFilterResultCache<CDIBHandle> crayonDrawing;
  CSettingsCache<CRadialBlur> radialBlur;
  CSettingsCache<CZoomBlur> zoomBlur;
  CSettingsCache<CRadialWaves> radialWaves;
  CSettingsCache<CRipple> ripple;
  CSettingsCache<CClouds> clouds;
  CSettingsCache<CDauber> dauber;
  CSettingsCache<CPixelate> pixelate;
  CSettingsCache<COld> old;
  CSettingsCache<CGlowingEdges> glowingEdges;
  CFilterResultCache<PixelBlock> hslPlane;
  CFilterResultCache<std::unique_ptr<CAngledLines>, int> angledLines;
  CFilterResultCache<PixelBlock> distances;
};

CImageFilter::CImageFilter() = default;
CImageFilter::~CImageFilter() = default;

CImageFilter::Caches& CImageFilter::GetCaches() {
  if (!m_caches) m_caches = std::make_unique<Caches>();
  return *m_caches;
}

void CImageFilter::ClearCaches() { m_caches.reset(); }

void CImageFilter::EnableCache(bool enable) {
  if (!enable) ClearCaches();
  m_bCacheEnabled = enable;
}

const float* CImageFilter::GetHSLPlane(const Progress& progress) {
  if (!m_dibSource) return nullptr;
  auto make = [&] { return MakeHSLPlane(*m_dibSource, progress); };
  return reinterpret_cast<const float*>(GetCaches().hslPlane.Get(*m_dibSource, make).get());
}

CDIBHandle CImageFilter::GetBlurred(float radius, bool integerRadius, const Progress& progress,
                                    const CDIBHandle& other) {
  const CDIBHandle& source = other ? other : m_dibSource;
  if (!source) return {};
  CGaussianBlurParams params({.m_fRadius = radius, .m_bIntegerRadius = integerRadius, .m_bRoundGreys = true});
  auto make = [&] { return RunOn<CGaussianBlur>(source, params, progress); };
  return GetCaches().blurred.Get(*source, make, {radius});
}

CDIBHandle CImageFilter::GetHSLAdjusted(int hue, int saturation, int lightness, const Progress& progress) {
  if (!m_dibSource) return {};
  CHSLParams params({hue, saturation, lightness});
  auto make = [&] { return RunOn<CHSL>(m_dibSource, params, progress); };
  return GetCaches().hslAdjusted.Get(*m_dibSource, make, {hue, saturation, lightness});
}

CDIBHandle CImageFilter::GetSobel(const Progress& progress) {
  if (!m_dibSource) return {};
  return GetCaches().sobel.Get(*m_dibSource,
                               [&] { return RunOn<CSobel>(m_dibSource, CSobelParams(), progress); });
}

CDIBHandle CImageFilter::GetCrayonDrawing(const Progress& progress) {
  if (!m_dibSource) return {};
  auto make = [&] { return RunOn<CCrayonDrawing>(m_dibSource, CCrayonDrawingParams(), progress); };
  return GetCaches().crayonDrawing.Get(*m_dibSource, make);
}

CDIBHandle CImageFilter::GetConvolved(const ConvolutionKernel& kernel, const Progress& progress) {
  if (!m_dibSource) return {};
  auto make = [&] {
    CDIBHandle result = RunOn<CConvolve>(m_dibSource, CConvolveParams(kernel), progress);
    return result ? ConvertDIBToFormat(result, kFormatGrey8) : result;
  };
  return GetCaches().convolved.Get(*m_dibSource, make, kernel.nIndex);
}

CDIBHandle CImageFilter::GetCurves(const Progress& progress) {
  if (!m_dibSource) return {};
  auto make = [&] {
    // Greys of 16 bits are filtered as colours of 16 bits.
    return RunOn<CCurves>(m_dibSource, MakeFlatCurves(m_dibSource->Is16BitPerChannel() ? 65536 : 256),
                          progress);
  };
  return GetCaches().curves.Get(*m_dibSource, make);
}

CDIBHandle CImageFilter::GetRadialBlur(const CRadialBlurParams& params) {
  return GetCaches().radialBlur.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetZoomBlur(const CZoomBlurParams& params) {
  return GetCaches().zoomBlur.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetRadialWaves(const CRadialWavesParams& params) {
  return GetCaches().radialWaves.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetRipple(const CRippleParams& params) {
  return GetCaches().ripple.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetClouds(const CCloudParams& params) {
  return GetCaches().clouds.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetDauber(const CDauberParams& params) {
  return GetCaches().dauber.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetPixelate(const CPixelateParams& params) {
  return GetCaches().pixelate.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetOld(const COldParams& params) {
  return GetCaches().old.GetFor(m_dibSource, params);
}
CDIBHandle CImageFilter::GetGlowingEdges(const CGlowingEdgesParams& params) {
  return GetCaches().glowingEdges.GetFor(m_dibSource, params);
}

const CAngledLines* CImageFilter::GetAngledLines(int angle) {
  if (!m_dibSource) return nullptr;
  auto make = [&] {
    auto lines = std::make_unique<CAngledLines>();
    return lines->Build(*m_dibSource, angle) ? std::move(lines) : nullptr;
  };
  return GetCaches().angledLines.Get(*m_dibSource, make, angle).get();
}

const float* CImageFilter::GetDistanceRow(int row, const Progress& progress, const CDIBHandle& other) {
  const CDIBHandle& source = other ? other : m_dibSource;
  if (!source) return nullptr;
  int side = static_cast<int>(source->GetDiagonal()) + 1;
  if (row < 0 || row >= side) return nullptr;
  auto make = [&] { return MakeDistances(side, source->GetHeight(), progress); };
  const PixelBlock& table = GetCaches().distances.Get(*source, make);
  return table ? reinterpret_cast<const float*>(table.get()) + size_t{1} * side * row : nullptr;
}
