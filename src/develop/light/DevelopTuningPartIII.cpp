/*
 * Sets up one job for a picture and lets TuneRows carry it out. Process limits a copy of the
 * settings, places the picture within the whole frame, finds the vignette's size and middle from
 * the frame or the crop, and has a blurred picture made if clarity or soft focus asks for one. An
 * empty handle comes back when the output, the blur or the rows fail.
 */
#include "develop/light/DevelopTuningPartIII.h"

#include <algorithm>
#include <cmath>

#include "develop/corrections/LocalAmounts.h"
#include "develop/light/TuningRows.h"
#include "develop/settings/DevelopParams.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/processing/Geometry.h"

namespace {

DevelopTuningPartIIIFields MakeFinite(DevelopTuningPartIIIFields settings) {
  auto limit = [](Real<double>& number) { number = LimitAmount(number); };
  for (Real<double>* number :
       {&settings.m_dClarityStrength, &settings.m_dSoftFocusStrength, &settings.m_dSoftFocusBrightness,
        &settings.m_dSoftFocusContrast, &settings.m_dSoftFocusTonalWidth, &settings.m_dVignetteStrength,
        &settings.m_dVignetteRadius, &settings.m_dVignetteFeathering, &settings.m_dVignetteRoundness})
    limit(*number);
  for (auto& row : settings.m_ColorMatrix.entries) std::ranges::for_each(row, limit);
  return settings;
}

// Compares for difference, not order: a rectangle of zeros counts as not given, one with swapped
// ends as given.
bool IsGiven(const RECT& rect) { return rect.left != rect.right && rect.top != rect.bottom; }

// By default halves round to the even number: from 0 to 101 the middle is 50, from 0 to 103 it is
// 52.
int64_t GetMiddle(double first, double end) { return std::llrint(static_cast<float>(0.5 * (first + end))); }

}  // namespace

CDIBHandle CDevelopTuningPartIII::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  // The next picture of this size must not get this one's blur.
  struct Tidy {
    CDevelopTuningPartIII& filter;
    // Being declared first, this runs after the job is gone, and on the early returns as well.
    ~Tidy() {
      if (!filter.m_bCacheEnabled) filter.ClearCaches();
    }
  } tidy{*this};
  const CDevelopTuningPartIIIParams& params = Own(allParams);
  const Progress progress = params;
  DevelopTuningPartIIIFields settings = MakeFinite(params);
  // Must precede the masks and the job, which are built from these settings. Clarity from the
  // masks can still ask for the blur below.
  if (settings.m_pDevelopParams && !settings.m_pDevelopParams->Exposure.Active)
    settings.m_dClarityStrength = 0;

  const RECT all = source->GetRect();
  TuningPlace place = {.frame = source->GetSize(), .part = all};
  if (settings.m_nWidth != 0 && settings.m_nHeight != 0)
    place.frame = {settings.m_nWidth, settings.m_nHeight};
  if (IsGiven(settings.m_rcImage)) place.part = settings.m_rcImage;
  const TuningMasks masks(settings, place, all.right);

  // The vignette's middle counts from the bottom, as rows do.
  RECT area = all;
  double width = place.frame.cx, height = place.frame.cy;
  int64_t middleX = GetMiddle(0, width), middleY = GetMiddle(0, height);
  if (IsGiven(settings.m_rcCrop)) {
    area = settings.m_rcCrop;
    width = double{1} * area.right - area.left, height = double{1} * area.bottom - area.top;
    middleX = GetMiddle(area.left, area.right);
    // In a frame 1000 high, a crop from 100 to 300 has its middle at 1000 - 200 = 800 from the
    // bottom.
    middleY = std::llrint(static_cast<float>(place.frame.cy - 0.5 * (double{1} * area.top + area.bottom)));
    // Clipped only after size and middle are taken, so the vignette keeps the shape of the whole
    // crop where that reaches beyond the picture.
    ClipRectToBounds(&area, 0, all.right, 0, all.bottom);
  }

  CDIBHandle output = params.m_bInPlace ? source : NewDIB(source->GetShape());
  if (!output) return {};
  // The vignette's offsets lead from its middle to the picture's lower left corner: with a frame
  // 1000 high, a part that ends at 600 and a middle at 500, vignetteY is 1000 - 600 - 500 = -100.
  TuningJob job = {.source = *source,
                   .output = *output,
                   .settings = settings,
                   .area = area,
                   .masks = masks,
                   .vignette = {settings, width, height},
                   .vignetteX = int64_t{place.part.left} - middleX,
                   .vignetteY = static_cast<double>(int64_t{place.frame.cy} - place.part.bottom - middleY)};
  if (settings.m_dClarityStrength != 0 || masks.HasClarity() || settings.m_dSoftFocusStrength != 0) {
    job.blurred = GetBlurred(static_cast<float>(settings.m_nClarityRadius), true, progress.Step(0.1, 0.7));
    if (!job.blurred) return {};
  }
  return TuneRows(job, progress.Step(0.7, 1)) ? output : CDIBHandle();
}
