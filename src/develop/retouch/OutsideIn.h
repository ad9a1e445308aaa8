// Cuts a part out of a picture and fills what lies under a brush's stroke there with the colours just outside
// the brush, from all sides.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/RetouchParams.h"

class COutsideIn : public TFilter<COutsideIn, COutsideInParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormat24, kFormat64},
                                       .alphaMode = kAlphaKeep,  // it comes with the pixels
                                       .ignoresAlpha = true};

  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
