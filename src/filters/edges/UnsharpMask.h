// Sharpens a picture by what its blurred copy lacks: its brightness only, so that colours stay. On request
// only at edges, and more or less under the masks of a development.
#pragma once

#include "filters/edges/LocalSharpness.h"
#include "filters/framework/FilterOf.h"
#include "filters/framework/params/DetailParams.h"
#include "imaging/conversion/LumaPlanes.h"

// The object keeps what it has made of its source, for runs that change only the strength. No pixel is
// compared: who gives it another picture of the same size and format calls ReleaseCache first.
class CUnsharpMask : public TFilter<CUnsharpMask, CUnsharpMaskParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 40,
      .formats = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64},
      .alphaMode = kAlphaKeep,  // it has the source's already
      .ignoresAlpha = true,
      .directGreys = true};

  void ReleaseCache();
  void EnableCache(bool enable) override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;

 private:
  struct ReferenceKey {
    float radius = -1;
    SIZE size = {};
    DIBPixelFormat format = kFormatNone;
    bool operator==(const ReferenceKey&) const = default;
  };
  struct EdgeKey {
    SIZE size = {};
    bool isRegion = false;
    RECT region = {};
    bool operator==(const EdgeKey&) const = default;
  };

  // The blurred luma of the source; the planes are ready then. Empty when it fails or is stopped.
  CDIBHandle GetBlurredLuma(float radius, const Progress& split, const Progress& blur);
  bool SplitColors(const CDIB& source, const Progress& progress);

  bool MakeEdgeMap(const CDIBHandle& input, const CUnsharpMaskParams& params, const Progress& progress);
  CDIBHandle FitEdgeMap(const CDIB& source, const CUnsharpMaskParams& params) const;

  LumaPlanes m_planes;  // greys have none
  ReferenceKey m_referenceKey;
  CDIBHandle m_edgeMap;
  EdgeKey m_edgeKey;
};
