// Turns colours and greys into their opposites.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

class CNegative : public TFilter<CNegative, CNegativeParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .name = 8179,
      .formats = {kFormat24, kFormat64, kFormatGrey1, kFormatPalette1, kFormatGrey4, kFormatPalette4,
                  kFormatGrey8, kFormatPalette8}};

  bool Render(const CDIB& source, const CDIB& output, const CNegativeParams& params) override;
  // Holds for both ways of inverting: Invert leaves the alpha of a pixel as it was, and the colour
  // table has only its blue, green and red changed.
  bool SupportsAlpha(const CFilterParams* /*params*/) const override { return true; }
};
