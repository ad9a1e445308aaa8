// What the brushes and gradients of a development tell the unsharp mask.
#include "filters/edges/LocalSharpness.h"

#include "develop/corrections/LocalAdjustmentMaskSet.h"
#include "develop/settings/DevelopParams.h"

// Gathers from the three detail groups the readable masks with their sharpness, and the areas and
// size that go with them. A group without an active adjustment adds no masks, but isActive is set
// even if an active one has none that can be read.
LocalSharpness GetLocalSharpness(const CDevelopParams& params, bool showMask) {
  LocalSharpness local;
  const LocalAdjustmentGroup* groups[] = {&params.DetailBrushes, &params.DetailGradients,
                                          &params.DetailRadialGradients};
  int isActive[3] = {};
  for (int i = 0; i < 3; ++i) {
    isActive[i] = groups[i]->HasActiveAdjustment();
    if (!isActive[i]) continue;
    local.isActive = true;
    auto set = GatherLocalAdjustments(*groups[i], &LocalAdjustment::Sharpness);
    for (int k = 0; k < set.GetCount(); ++k)
      if (IsMaskReadable(set.Masks[k])) local.adjustments.push_back({set.Masks[k], set.Values[k]});
  }
  GetLocalAdjustmentMaskSize(kDetailMasks, params, local.maskSize);
  // The update area is taken over only while the brushes are active, the mask area in either case.
  if (params.DetailBrushes.Active) local.updateRect = params.DetailBrushes.UpdateRect;
  local.maskRect = params.DetailBrushes.MaskRect;
  if (showMask) {
    params.GetDetailMask(local.shownMask, isActive[0], isActive[1], isActive[2], &local.color8,
                         &local.color16);
    // Whoever gets the shown mask need only test for null.
    if (!IsMaskReadable(local.shownMask)) local.shownMask.Release();
  }
  return local;
}
