// Two steps of healing: the fine texture of one area, which is then laid over another. Textures are greys
// around the middle of the range.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"
#include "filters/framework/params/RetouchParams.h"

// Each pixel's brightness less the mean of the area.
class CExtractTexture : public TFilter<CExtractTexture, CExtractTextureParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormat24, kFormat64}, .ignoresAlpha = true};

  bool Render(const CDIB& source, const CDIB& output, const CExtractTextureParams& params) override;
};

// The base with the texture on it. The source only tells which size and depth both must have.
class CRepair : public TFilter<CRepair, CRepairParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormat24, kFormat64},
                                       .alphaMode = kAlphaKeep,  // it is the base's
                                       .ignoresAlpha = true};

  bool Render(const CDIB& source, const CDIB& output, const CRepairParams& params) override;
};
