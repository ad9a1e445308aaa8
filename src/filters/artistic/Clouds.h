// Grey clouds in the source's size; what it shows doesn't count.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CClouds : public TFilter<CClouds, CCloudParams> {
 public:
  static constexpr FilterInfo kInfo = {};

  bool Render(const CDIB& source, const CDIB& output, const CCloudParams& params) override;
};
