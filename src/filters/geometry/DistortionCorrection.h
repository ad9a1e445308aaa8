// Frees a photo of what its lens did to it: bent lines, colours that lie beside each other, and purple seams
// along edges. The picture keeps its size.
//   CDistortionCorrectionParams params({.m_nAmount = 12, .m_nMode = kDistortionBarrel});
//   CDIBHandle straight = CDistortionCorrection().Run(image, &params);
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/LensParams.h"

class CDistortionCorrection : public TFilter<CDistortionCorrection, CDistortionCorrectionParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 22,
                                       .name = 8149,
                                       .formats = {kFormatGrey8, kFormat24, kFormat32, kFormat64},
                                       .alphaMode = kAlphaSeparate,
                                       .presetOutput = true,
                                       .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CDistortionCorrectionParams& params) override;

  // Finds the edges along which fringes lie, for a source that is this part of a frame. They serve all
  // further runs with the same numbers, whatever the picture shows. False when it fails.
  bool GetBlurredEdgeMask(const CDIBHandle& source, SIZE frame, const RECT& part, float radius);
  void EnableCache(bool enable) override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;

 private:
  CDIBHandle m_edges;
  SIZE m_edgesFrame = {-1, -1};
  RECT m_edgesPart = {};
  float m_edgesRadius = 1;
};
