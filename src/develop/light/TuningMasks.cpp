#include "develop/light/TuningMasks.h"

#include <cmath>

#include "develop/corrections/LocalAdjustmentMaskSet.h"
#include "develop/settings/DevelopParams.h"
#include "develop/settings/RawParams.h"
#include "imaging/compositing/BlendModes.h"
#include "imaging/core/SaturateToInt.h"

TuningMasks::TuningMasks(const DevelopTuningPartIIIFields& settings, const TuningPlace& place, int width) {
  if (!settings.m_pDevelopParams || settings.m_nWidth < 1 || place.frame.cy < 1) return;
  const CDevelopParams& params = *settings.m_pDevelopParams;
  if (!params.HasActiveTuningAdjustments()) return;

  const LocalAdjustmentGroup* groups[] = {&params.TuningBrushes, &params.TuningGradients,
                                          &params.TuningRadialGradients};
  bool counts[3];
  for (int i = 0; i < 3; ++i) m_hasClarity |= counts[i] = groups[i]->HasActiveProperty(kLocalClarity);
  for (int i = 0; i < 3 && settings.m_bUseTuningMasks; ++i) {
    if (groups[i]->FindFlaggedMaskEntry() < 0) continue;
    params.GetTuningMask(m_shown, i == 0, i == 1, i == 2, &m_color8, &m_color16);
    counts[i] = true;
    break;
  }
  if (m_shown && m_shown->GetBitCount() != 8) m_shown.Release();
  for (int i = 0; i < 3 && m_hasClarity; ++i) {
    if (!counts[i]) continue;
    auto set = GatherLocalAdjustments(*groups[i], &LocalAdjustment::Clarity);
    for (int k = 0; k < set.GetCount(); ++k)
      if (set.Masks[k]->GetBitCount() == 8)
        m_adjustments.push_back({set.Masks[k], static_cast<double>(set.Values[k])});
  }

  SIZE size = {};
  GetLocalAdjustmentMaskSize(kTuningMasks, params, size);
  m_top = place.part.top, m_height = size.cy;
  m_rowScale = static_cast<double>(size.cy) / place.frame.cy;
  const double columnScale = static_cast<double>(size.cx) / place.frame.cx;
  for (int x = 0; x < width; ++x) {
    auto column = static_cast<float>((double{1} * place.part.left + x) * columnScale);
    m_columns.push_back(std::max(SaturateToInt(std::nearbyint(column)), 0));
  }
}

const uint8_t* TuningMasks::GetMaskRow(const CDIB& mask, int y) const {
  int row = SaturateToInt((double{1} * m_top + y) * m_rowScale);
  row = std::clamp(row, 0, std::max(m_height - 1, 0));
  return mask.GetRow(std::max(mask.GetHeight() - 1 - row, 0));
}

void TuningMasks::AddClarities(int y, int first, int count, double* perCents) const {
  for (const Adjustment& adjustment : m_adjustments) {
    const uint8_t* mask = GetMaskRow(*adjustment.mask, y);
    const int last = adjustment.mask->GetWidth() - 1;
    for (int x = 0; x < count; ++x)
      perCents[x] += adjustment.clarity * mask[std::min(m_columns[first + x], last)] / 255;
  }
}

void TuningMasks::Paint(Bgr24& pixel, int weight) const {
  BlendPixelRGB8(&pixel.blue, &m_color8.blue, static_cast<int>(weight / 255.0 * 150), BlendMode::Normal);
}
void TuningMasks::Paint(Rgba64& pixel, int weight) const {
  BlendPixelRGBA16(&pixel.red, &m_color16.red, static_cast<int>(weight / 255.0 * 38550), BlendMode::Normal,
                   AlphaHandling::KeepAlpha);
}
