// Takes noise out of brightness and colours level by level, from coarse to fine, where each is easiest to
// tell from the picture. It needs 9 pixels on each side.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/DetailParams.h"

class CPyramidNoiseRemoval : public TFilter<CPyramidNoiseRemoval, CPyramidNoiseRemovalParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 37, .name = 8159, .directGreys = true};

 protected:
  // Where there is nothing to do, the source itself. Without conversion greys and 64 bits are taken as well.
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
