// Straightens what a lens has bent and lays colours over each other, as the raw file says.
//   CDNGLensCorrectionParams params({.m_WarpParams = file.m_warp});
//   CDIBHandle straight = CDNGLensCorrection().Run(image, &params);
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/LensParams.h"

class CDNGLensCorrection : public TFilter<CDNGLensCorrection, CDNGLensCorrectionParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .formats = {kFormat24, kFormat64}, .alphaMode = kAlphaKeep, .ignoresAlpha = true, .presetOutput = true};

  bool Render(const CDIB& source, const CDIB& output, const CDNGLensCorrectionParams& params) override;

  // The part of the whole image that this part of the result is made of.
  static RECT CalcSourceRect(const RECT& output, const CDNGLensCorrectionParams& params);

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
