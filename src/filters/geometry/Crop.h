// Cuts a rectangle out of an image of any format.
//   CCropParams params({.m_rcCrop = {10, 10, 90, 60}});  // from the picture's upper left corner
//   CDIBHandle part = CCrop().Run(image, &params);
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/LensParams.h"

class CCrop : public TFilter<CCrop, CCropParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 55,
      .name = 8206,
      .formats = {kFormatGrey1, kFormatPalette1, kFormatGrey4, kFormatPalette4, kFormatGrey8, kFormatPalette8,
                  kFormat555, kFormat24, kFormat32, kFormat64, kFormatGrey16},
      .alphaMode = kAlphaSeparate,
      .presetOutput = true};

  bool Render(const CDIB& source, const CDIB& output, const CCropParams& params) override;
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;
  bool SupportsAlpha(const CFilterParams* /*params*/) const override { return true; }
  // Whether there is such a part.
  static bool IsInside(const CDIB& source, const RECT& part);

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
