// Keeps the largest circle of a picture and paints the rest in one colour, with a soft rim.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/BlurParams.h"

class CAntialiasAroundCircle : public TFilter<CAntialiasAroundCircle, CAntialiasAroundCircleParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 32, .name = 8136, .threads = true, .bands = true};

  bool Render(const CDIB& source, const CDIB& output, const CAntialiasAroundCircleParams& params) override;
};
