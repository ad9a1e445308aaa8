// Heals what lies under a stroke: brightness and colours come from around it, the fine texture from another
// area. In place on request; a stroke that fails leaves the picture as it was.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/RetouchParams.h"

class CRepairBrush : public TFilter<CRepairBrush, CRepairBrushParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormat24, kFormat64}, .ignoresAlpha = true};

  // The area to heal and the one that the texture comes from, as far as the picture has both. False when
  // nothing is left.
  static bool CalcSourceAndTargetRects(const CDIB& image, const RepairBrushFields& params, RECT& target,
                                       RECT& source);

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;

 private:
  static bool Heal(const CDIBHandle& result, const CDIBHandle& source, const CRepairBrushParams& params);
};
