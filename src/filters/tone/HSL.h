// Turns the hues, and raises or lowers saturation and lightness.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

class CHSL : public TFilter<CHSL, CHSLParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 1, .name = 8153, .formats = {kFormat24, kFormat64}, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const CHSLParams& params) override;
};
