#include "develop/retouch/RepairBrush.h"

#include <algorithm>

#include "develop/retouch/OutsideIn.h"
#include "develop/retouch/RepairFilters.h"
#include "filters/blur/GaussianBlur.h"
#include "filters/geometry/Crop.h"
#include "filters/geometry/Resample.h"
#include "imaging/compositing/Compositor.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/Geometry.h"
#include "imaging/processing/ImageStatistics.h"

namespace {

// What one filter makes of an image.
template <class Filter>
CDIBHandle Make(const CDIBHandle& source, const typename Filter::ParamsClass::FieldsRecord& fields,
                const Progress& progress = {}) {
  typename Filter::ParamsClass params(fields);
  params.ReportTo(progress);
  return Filter().Run(source, &params);
}

CDIBHandle Blur(const CDIBHandle& image, double radius, const Progress& progress = {}) {
  return Make<CGaussianBlur>(image, {.m_fRadius = static_cast<float>(radius), .m_bIntegerRadius = true},
                             progress);
}

// The target with the stroke filled from around it, and softened: brightness and colours of what is to come
// there.
CDIBHandle MakeGround(const CDIBHandle& source, const RECT& target, const CRepairBrushParams& params,
                      const Progress& progress) {
  // A fifth of the brush is blurred, so a smaller picture tells as much of a wide one.
  constexpr int kNarrow = 64;
  const int diameter = params.m_nFeather, shrink = std::max(diameter / kNarrow, 1);
  OutsideInFields fill = {.m_nFeather = diameter, .m_rcTarget = target, .m_vecStroke = params.m_vecStroke};
  if (shrink == 1) {
    const CDIBHandle filled = Make<COutsideIn>(source, fill, progress.Step(0, 0.6));
    return filled ? Blur(filled, diameter * 0.2, progress.Step(0.6, 1)) : CDIBHandle();
  }

  // With all that lies around the stroke, also where the texture's area ends before.
  const RECT &wanted = params.m_rcTarget,
             area = {std::max<LONG>(wanted.left, 0), std::max<LONG>(wanted.top, 0),
                     std::min<LONG>(wanted.right, source->GetWidth()),
                     std::min<LONG>(wanted.bottom, source->GetHeight())};
  const SIZE size = GetRectSize(area),
             less = {(size.cx + shrink - 1) / shrink, (size.cy + shrink - 1) / shrink};
  CDIBHandle ground = Make<CCrop>(source, {.m_rcCrop = area});
  if (ground)
    ground = Make<CResample>(ground, {.width = less.cx, .height = less.cy, .method = kResampleTriangle});
  if (!ground) return {};
  for (POINT& point : fill.m_vecStroke) {
    point = {static_cast<LONG>((int64_t{point.x} - area.left) * less.cx / size.cx),
             static_cast<LONG>((int64_t{point.y} - area.top) * less.cy / size.cy)};
  }
  fill.m_rcTarget = {}, fill.m_nFeather = (diameter + shrink - 1) / shrink + 1;
  ground = Make<COutsideIn>(ground, fill, progress.Step(0, 0.6));
  if (ground) ground = Blur(ground, diameter * 0.2 / shrink, progress.Step(0.6, 1));
  if (ground)
    ground = Make<CResample>(ground, {.width = size.cx, .height = size.cy, .method = kResampleTriangle});
  if (!ground) return {};
  return Make<CCrop>(ground, {.m_rcCrop = {target.left - area.left, target.top - area.top,
                                           target.right - area.left, target.bottom - area.top}});
}

// Takes from the texture what the blurred area shows as well, so that only its fine grain stays.
bool KeepFineTexture(const CDIB& texture, const CDIB& blurred, int mean) {
  return WithPixels<Bgr24, Rgba64>(texture, [&]<class Pixel>() {
    return ParallelRows(LoopOver(texture), [&](int y, int) {
      const Pixel* soft = PixelRow<Pixel>(blurred, y);
      Pixel* row = PixelRow<Pixel>(texture, y);
      for (int x = 0, width = texture.GetWidth(); x < width; ++x) {
        const int level = row[x].blue + mean - (soft[x].blue + soft[x].green + soft[x].red) / 3;
        row[x].blue = row[x].green = row[x].red =
            static_cast<typename Pixel::Channel>(std::clamp(level, 0, kFull<Pixel>));
      }
    });
  });
}

// One side of two areas that lie so far apart, cut to what the picture has of both.
bool CutToPicture(LONG& first, LONG& end, int64_t offset, int length, LONG& sourceFirst, LONG& sourceEnd) {
  int64_t target[2] = {first, end}, source[2] = {first + offset, end + offset};
  for (auto [own, other] : {std::pair(source, target), std::pair(target, source)}) {
    const int64_t missing = std::max<int64_t>(-own[0], 0);
    own[0] += missing, other[0] += missing;
    own[1] = std::min<int64_t>(own[1], length);
  }
  const int64_t size = std::min(target[1] - target[0], source[1] - source[0]);
  if (size <= 0) return false;
  first = static_cast<LONG>(target[0]), end = static_cast<LONG>(target[0] + size);
  sourceFirst = static_cast<LONG>(source[0]), sourceEnd = static_cast<LONG>(source[0] + size);
  return true;
}

}  // namespace

bool CRepairBrush::CalcSourceAndTargetRects(const CDIB& image, const RepairBrushFields& params, RECT& target,
                                            RECT& source) {
  target = params.m_rcTarget;
  return CutToPicture(target.left, target.right, params.m_nSourceOffsetX, image.GetWidth(), source.left,
                      source.right) &&
         CutToPicture(target.top, target.bottom, params.m_nSourceOffsetY, image.GetHeight(), source.top,
                      source.bottom);
}

CDIBHandle CRepairBrush::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  const CRepairBrushParams& params = Own(allParams);
  CDIBHandle result = source;
  if (!params.m_bInPlace) {
    auto factory = CDIBFactory::GetInstance();
    result = factory ? factory->CopyDIB(source) : CDIBHandle();
  }
  return result && Heal(result, source, params) ? result : CDIBHandle();
}

bool CRepairBrush::Heal(const CDIBHandle& result, const CDIBHandle& source,
                        const CRepairBrushParams& params) {
  RECT target, origin;
  if (!CalcSourceAndTargetRects(*source, params, target, origin)) return false;
  const Progress all = params;
  const double diameter = params.m_nFeather;
  const bool isWide = source->Is16BitPerChannel();

  CDIBHandle stroke = Make<CCrop>(params.m_dibSource, {.m_rcCrop = target});
  const CDIBHandle patch = Make<CCrop>(source, {.m_rcCrop = origin});
  if (!stroke || !patch) return false;
  const int mean = isWide ? GetMeanBrightness64(patch, stroke) : GetMeanBrightness24(patch, stroke);
  if (mean < 0) return false;

  const CDIBHandle base = MakeGround(source, target, params, all.Step(0, 0.7));
  if (base && params.m_nBlurRadius > 0) stroke = Blur(stroke, params.m_nBlurRadius, all.Step(0.7, 1));
  if (stroke) stroke = ConvertDIBToFormat(stroke, isWide ? kFormatGrey16 : kFormatGrey8);
  const CDIBHandle texture = Make<CExtractTexture>(patch, {.m_nMeanBrightness = mean});
  if (!base || !stroke || !texture) return false;

  const CDIBHandle blurred = Blur(patch, diameter * 0.6);
  if (!blurred || !KeepFineTexture(*texture, *blurred, mean)) return false;
  const CDIBHandle healed = Make<CRepair>(patch, {.m_dibTexture = texture, .m_dibSmooth = base});
  return healed && CompositeWithMask(result, {}, healed, stroke, {.x = target.left, .y = target.top});
}
