#include "filters/FilterTable.h"

#include "filters/artistic/AddNoise.h"
#include "filters/artistic/AntialiasAroundCircle.h"
#include "filters/artistic/OilPaint.h"
#include "filters/artistic/ScatteredTiles.h"
#include "filters/artistic/Weave.h"
#include "filters/blur/GaussianBlur.h"
#include "filters/blur/HybridNoiseRemoval.h"
#include "filters/blur/Median.h"
#include "filters/blur/PyramidNoiseRemoval.h"
#include "filters/edges/Convolve.h"
#include "filters/edges/Crosshatch.h"
#include "filters/edges/Emboss.h"
#include "filters/edges/Sobel.h"
#include "filters/edges/UnsharpMask.h"
#include "filters/geometry/DistortionCorrection.h"
#include "filters/geometry/FreeAngleRotate.h"
#include "filters/geometry/PerspectiveCorrection.h"
#include "filters/geometry/Resample.h"
#include "filters/geometry/Warps.h"
#include "filters/tone/ColorMixing.h"
#include "filters/tone/HSL.h"
#include "filters/tone/PointFilters.h"
#include "filters/tone/SplitTone.h"
#include "filters/tone/TableFilters.h"

namespace {

struct FilterRow {
  int id;
  std::unique_ptr<CImageFilter> (*make)();
};

template <class Filter>
constexpr FilterRow kRow = {Filter::kInfo.id,
                            []() -> std::unique_ptr<CImageFilter> { return std::make_unique<Filter>(); }};

// This filter runs as a whole, so it tells no number of its own.
constexpr FilterRow kPerspectiveRow = {36, kRow<CPerspectiveCorrection>.make};

// A line for each, so that new ones don't get in each other's way.
// clang-format off
constexpr FilterRow kFilters[] = {
    kRow<CHSL>,
    kRow<CSobel>,
    kRow<CConvolve>,
    kRow<CResample>,
    kRow<CGaussianBlur>,
    kRow<CHybridNoiseRemoval>,
    kRow<CMedian>,
    kRow<CPyramidNoiseRemoval>,
    kRow<CSolarize>,
    kRow<CThreshold>,
    kRow<CColorize>,
    kRow<CUnsharpMask>,
    kRow<CCrosshatch>,
    kRow<CEmboss>,
    kRow<CFreeAngleRotate>,
    kPerspectiveRow,
    kRow<CSwirl>,
    kRow<CBulge>,
    kRow<CRipple>,
    kRow<CRadialWaves>,
    kRow<CShear>,
    kRow<CAddNoise>,
    kRow<CAntialiasAroundCircle>,
    kRow<CWeave>,
    kRow<CScatteredTiles>,
    kRow<COilPaint>,
    kRow<CChannelMixer>,
    kRow<CSaturation>,
    kRow<CPosterize>,
    kRow<CRGB>,
    kRow<CSplitTone>,
    kRow<CDistortionCorrection>,
};
// clang-format on

}  // namespace

std::unique_ptr<CImageFilter> MakeFilter(int id) {
  for (const FilterRow& row : kFilters)
    if (row.id == id) return row.make();
  return nullptr;
}
