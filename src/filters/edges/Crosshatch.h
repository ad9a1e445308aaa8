// Strengthens what runs along the diagonals.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CCrosshatch : public TFilter<CCrosshatch, CCrosshatchParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 12, .name = 8144, .threads = true, .overlap = 3};

  int GetStripOverlap(int height, const CFilterParams* params) const override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
