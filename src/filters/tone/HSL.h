// Turns the hues, and raises or lowers saturation and lightness.
// The object keeps the hues of its first picture: another one of that size gets an object of its own, or
// EnableCache(false) first.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

class CHSL : public TFilter<CHSL, CHSLParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 1, .name = 8153, .formats = {kFormat24, kFormat64}, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const CHSLParams& params) override;
};
