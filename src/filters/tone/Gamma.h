// Brightens or darkens the middle tones.
//   CGammaParams params({.m_dGamma = 2.2, .m_vecPalette = {the picture's colours, where it has a table}});
#pragma once

#include <vector>

#include "filters/framework/FilterOf.h"

struct GammaFields {
  double m_dGamma = 1;                // 0 stands for 1
  std::vector<RGBQUAD> m_vecPalette;  // of pictures with up to 8 bits: what their result shows, corrected
  bool operator==(const GammaFields& other) const;
};
class CGammaParams : public TFilterParams<CGammaParams, GammaFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CGamma : public TFilter<CGamma, CGammaParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormatGrey1, kFormatPalette1, kFormatGrey4,
                                                   kFormatPalette4, kFormatGrey8, kFormatPalette8, kFormat555,
                                                   kFormat24}};

  CDIBHandle ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params) override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
