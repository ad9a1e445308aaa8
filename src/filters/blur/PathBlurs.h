// Blurs along a path: pixels are mixed with their neighbours on the circle around a centre, or on the ray
// from it.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/BlurParams.h"

class CRadialBlur : public TFilter<CRadialBlur, CRadialBlurParams> {
 public:
  static constexpr FilterInfo kInfo = {.name = 8160};

  bool Render(const CDIB& source, const CDIB& output, const CRadialBlurParams& params) override;
};

class CZoomBlur : public TFilter<CZoomBlur, CZoomBlurParams> {
 public:
  static constexpr FilterInfo kInfo = {};

  bool Render(const CDIB& source, const CDIB& output, const CZoomBlurParams& params) override;
};
