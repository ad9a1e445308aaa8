// Scales an image to any width and height.
//   CResampleParams params({.width = 160, .height = 107});
//   CDIBHandle thumbnail = CResample().Run(image, &params);
#pragma once

#include "filters/framework/FilterOf.h"

enum ResampleMethod : int {
  kResampleBox = 0,
  kResampleTriangle = 1,
  kResampleHermite = 2,
  kResampleQuadratic = 3,
  kResampleBSpline = 4,
  kResampleLanczos3 = 5,  // all other numbers as well
  kResampleMitchell = 6,
  kResampleSeparable = 7,    // sharpened on the way
  kResampleNearestGrey = 8,  // for 8-bit greys
};

struct ResampleFields {
  int width = 0;
  int height = 0;
  int method = kResampleLanczos3;
  float sharpness = 1;       // 0 to 1.5, for kResampleSeparable
  bool hueAdaptive = false;  // for kResampleSeparable
  bool allowSimd64 = true;   // 64-bit images may be summed in single precision

  bool operator==(const ResampleFields&) const = default;
};

class CResampleParams : public TFilterParams<CResampleParams, ResampleFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CResample : public TFilter<CResample, CResampleParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 7,
                                       .name = 8162,
                                       .formats = {kFormatGrey8, kFormat24, kFormat32, kFormat64},
                                       .alphaMode = kAlphaSeparate,
                                       .presetOutput = true,
                                       .directGreys = true};

  CResample() { m_nMaxThreads = 2; }

  bool Render(const CDIB& source, const CDIB& output, const CResampleParams& params) override;
  bool IsFormatSupported(int format, const CFilterParams* params) const override;
  SIZE GetOutputSize(const CDIBHandle& source, const CFilterParams* params) const override;
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;
  bool SupportsAlpha(const CFilterParams* params) const override;
  int GetThreadCount() const override { return m_nMaxThreads == 1 ? 1 : 2; }
  CDIBHandle ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params) override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
