// The last stage of a development: clarity, soft focus, a vignette, colours, and what is shown on top.
#pragma once

#include "develop/settings/RawParams.h"
#include "filters/framework/FilterOf.h"

class CDevelopTuningPartIII : public TFilter<CDevelopTuningPartIII, CDevelopTuningPartIIIParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 52,
                                       .formats = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat64},
                                       .ignoresAlpha = true,
                                       .directGreys = true};

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
