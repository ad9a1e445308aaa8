// Blurs each pixel by its own amount: as a map of greys tells, or where the brushes and gradients of a
// development ask for less sharpness than there is.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/BlurParams.h"

class CVariableBlur : public TFilter<CVariableBlur, CVariableBlurParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 49,
                                       .name = 8152,
                                       .formats = {kFormat24, kFormat64, kFormatGrey8, kFormatGrey16},
                                       .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CVariableBlurParams& params) override;
  // The part that a development wants, where it names one.
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;
  bool SupportsAlpha(const CFilterParams* /*params*/) const override { return true; }
};
