// Tints the shadows with one hue and the highlights with another.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

// Without saturations the result is the source itself.
class CSplitTone : public TFilter<CSplitTone, CSplitToningParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 43, .name = 8200, .formats = {kFormat64, kFormat24}};

  bool Render(const CDIB& source, const CDIB& output, const CSplitToningParams& params) override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
