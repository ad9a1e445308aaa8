// The library's general blur.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/FieldRules.h"

struct GaussianBlurFields {
  Real<float> m_fRadius = 30;       // no image below 0
  bool m_bIntegerRadius = false;    // a tent of whole weights, which is exact
  bool m_bRenormalizeEdges = true;  // else the edge's pixels go on beyond it
  bool m_bRoundGreys = false;       // else they are cut off, and even areas lose a level or two

  bool operator==(const GaussianBlurFields&) const = default;
};

class CGaussianBlurParams : public TFilterParams<CGaussianBlurParams, GaussianBlurFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CGaussianBlur : public TFilter<CGaussianBlur, CGaussianBlurParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 10,
                                       .name = 8152,
                                       .formats = {kFormat24, kFormat64, kFormatGrey8, kFormatGrey16},
                                       .alphaMode = kAlphaSeparate,
                                       .ignoresAlpha = true,
                                       .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CGaussianBlurParams& params) override;
  CDIBHandle ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params) override;
};
