// Shows the picture as a grey relief under a lamp.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CEmboss : public TFilter<CEmboss, CEmbossParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 13, .name = 8150, .threads = true, .overlap = 3, .directGreys = true};

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
