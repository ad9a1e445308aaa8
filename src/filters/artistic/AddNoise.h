// Scatters noise over a share of the pixels; a seed gives the same noise every time.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/DetailParams.h"

class CAddNoise : public TFilter<CAddNoise, CAddNoiseParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 30, .name = 8135, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const CAddNoiseParams& params) override;
};
