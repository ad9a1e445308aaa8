/*
 * Translates the settings into what loops over pixels can look up quickly. In mode 0 these are
 * curves by hue, a percentage and perhaps weights for the protected saturation; in the other modes
 * one or two colour tables are filled. The getters are meant to be read after SetParameters has
 * returned true.
 */
#include "develop/color/AdvancedColorProcessor.h"

#include <algorithm>
#include <cmath>

#include "develop/color/AppearanceTables.h"
#include "foundation/system/DeltaTimer.h"
#include "imaging/core/SaturateToInt.h"

namespace {

// NaN counts as no change, and is sorted out before the conversion to an integer.
int ToPercent(float share) { return std::isnan(share) ? 0 : SaturateToInt(share * 100 + 0.5F); }

// Keeps a table that is there. False without memory for it.
bool Provide(std::unique_ptr<CColorLUT>& table, std::initializer_list<uint32_t> points) {
  // The points matter only for a new table; one that exists keeps its size. An empty one is
  // dropped below, so that the next call tries again.
  if (!table) table = std::make_unique<CColorLUT>(points, 3);
  if (table->IsEmpty()) table.reset();
  return table != nullptr;
}

}  // namespace

bool CAdvancedColorProcessor::SetParameters(const CAdvancedColorProcessorParams& params,
                                            bool wantsSaturationSlices) try {
  const DeltaTimer timer(u"CAdvancedColorProcessor::SetParameters");
  m_mode = params.mode;
  if (m_mode != 0) {
    AdvancedColorFields nothing;
    nothing.mode = m_mode;
    // `nothing` has been given the same mode, so only the other fields can make a difference. Mode
    // 2 counts as a change even with all of them at their defaults.
    m_changesColors = m_mode == 2 || params != nothing;
    if (!Provide(m_table, {8, 8, 8}) || (wantsSaturationSlices && !Provide(m_slices, {3, 8, 8, 8})))
      return false;
    FillColorLUTs(params, *m_table, wantsSaturationSlices ? m_slices.get() : nullptr);
    return true;
  }
  const float strength = params.protectedSaturation;
  // Built before the weights are fetched below, and left out when nothing would read them.
  if (strength != 0) m_tables.Build({}, 256);
  const auto holdsSomething = [](const AdvancedColorFields::Curve& curve) {
    return std::ranges::any_of(curve, [](int value) { return value != 0; });
  };
  // Replaces the whole record, which also sets weights back to null.
  m_curves = {.hue = params.hueCurve,
              .saturation = params.saturationCurve,
              .lightness = params.lightnessCurve,
              .isActive = holdsSomething(params.hueCurve) || holdsSomething(params.saturationCurve) ||
                          holdsSomething(params.lightnessCurve),
              .saturationPercent = ToPercent(params.saturation),
              .protectedSaturation = strength};
  // The sign chooses the table: -0.3 takes the negative weights. The pointer leads into m_tables,
  // so it is good only as long as those stay as they are.
  if (strength != 0)
    m_curves.weights = (strength < 0 ? m_tables.GetNegativeWeights() : m_tables.GetPositiveWeights()).data();
  return true;
} catch (const std::bad_alloc&) {
  // m_mode may already be the new one here, with the rest still from before.
  return false;
}
