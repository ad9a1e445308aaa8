#include "develop/light/TuningMasks.h"

#include "develop/settings/DevelopParams.h"
#include "develop/settings/RawParams.h"
#include "imaging/compositing/BlendModes.h"

TuningMasks::TuningMasks(const DevelopTuningPartIIIFields& settings, const TuningPlace& place, int width,
                         POINT maskOffset) {
  if (!settings.m_pDevelopParams || settings.m_nWidth < 1 || place.frame.cy < 1) return;
  const CDevelopParams& params = *settings.m_pDevelopParams;
  if (!params.HasActiveTuningAdjustments()) return;

  const LocalAdjustmentGroup* groups[] = {&params.TuningBrushes, &params.TuningGradients,
                                          &params.TuningRadialGradients};
  bool counts[3];
  for (int i = 0; i < 3; ++i)
    m_hasClarity |= counts[i] =
        groups[i]->HasActiveAdjustment() && groups[i]->HasActiveProperty(kLocalClarity);
  for (int i = 0; i < 3 && settings.m_bUseTuningMasks; ++i) {
    if (groups[i]->FindFlaggedMaskEntry() < 0) continue;
    params.GetTuningMask(m_shown, i == 0, i == 1, i == 2, &m_color8, &m_color16);
    counts[i] = true;
    break;
  }
  if (!IsMaskReadable(m_shown)) m_shown.Release();
  for (int i = 0; i < 3 && m_hasClarity; ++i)
    if (counts[i]) m_clarities.Gather(*groups[i], &LocalAdjustment::Clarity);
  m_places = MaskPlaces(params, place.frame, {place.part.left, place.part.top}, width, maskOffset);
}

void TuningMasks::Paint(Bgr24& pixel, int weight) const {
  BlendPixelRGB8(&pixel.blue, &m_color8.blue, static_cast<int>(weight / 255.0 * 150), BlendMode::Normal);
}
void TuningMasks::Paint(Rgba64& pixel, int weight) const {
  BlendPixelRGBA16(&pixel.red, &m_color16.red, static_cast<int>(weight / 255.0 * 38550), BlendMode::Normal,
                   AlphaHandling::KeepAlpha);
}
