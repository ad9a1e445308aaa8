// The picture as if it were woven from ribbons, which pass over and under each other.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CWeave : public TFilter<CWeave, CWeaveParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 35, .name = 8193};

  bool Render(const CDIB& source, const CDIB& output, const CWeaveParams& params) override;
};
