/*
 * Answers questions about the masks in the settings: whether one can be read, which size counts
 * and whether local tuning touches a property.
 */
#include "develop/corrections/LocalAdjustmentMaskSet.h"

#include <algorithm>

#include "imaging/core/DIB.h"

bool IsMaskReadable(const CDIBHandle& mask) {
  // A mask without pixels has no place (0, 0) either.
  return mask && mask->GetBitCount() == 8 && mask->IsInside(0, 0);
}

bool GetLocalAdjustmentMaskSize(int kind, const DevelopSettings& settings, SIZE& size) {
  for (const LocalAdjustmentGroup* group :
       {&settings.TuningBrushes, &settings.TuningGradients, &settings.TuningRadialGradients,
        &settings.DetailBrushes, &settings.DetailGradients, &settings.DetailRadialGradients}) {
    // Order decides here: brushes come before gradients, and those before radial gradients. A
    // group without a masked, active entry passes the question on to the next.
    if (group->MaskKind != kind || !group->HasActiveAdjustment()) continue;
    auto first = std::ranges::find_if(group->Entries, &LocalAdjustment::IsMaskedAndActive);
    if (first == group->Entries.end()) continue;
    size = first->Mask->GetSize();
    return true;
  }
  return false;
}

bool HasLocalTuning(const DevelopSettings& settings, int property) {
  return std::ranges::any_of(
      std::array{&settings.TuningBrushes, &settings.TuningGradients, &settings.TuningRadialGradients},
      [property](auto* group) { return group->HasActiveAdjustment() && group->HasActiveProperty(property); });
}
