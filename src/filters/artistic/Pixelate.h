// Gives the pixels of each cell their average colour.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CPixelate : public TFilter<CPixelate, CPixelateParams> {
 public:
  static constexpr FilterInfo kInfo = {.name = 8184};

  bool Render(const CDIB& source, const CDIB& output, const CPixelateParams& params) override;
};
