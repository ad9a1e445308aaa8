// The noise reduction of a development. Brightness and colours are parted, since their noise differs.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/DetailParams.h"

class CPyramidNLMDenoise : public TFilter<CPyramidNLMDenoise, CPyramidNLMDenoiseParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 51,
                                       .name = 8159,
                                       .formats = {kFormat24, kFormat64, kFormatGrey8, kFormatGrey16},
                                       .directGreys = true};

 protected:
  // Greys without noise to take out, and images of other formats, come back themselves.
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
