// Filters that look at a pixel's brightness, and at nothing else.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

// Inverts what is brighter than the threshold, or what is darker.
class CSolarize : public TFilter<CSolarize, CSolarizeParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 11, .name = 8168, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const CSolarizeParams& params) override;
};

// White above the threshold, else black.
class CThreshold : public TFilter<CThreshold, CThresholdParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 14, .name = 8170, .formats = {kFormat24, kFormatGrey8}, .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CThresholdParams& params) override;
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;
};

// One hue and saturation for the whole picture, which becomes one of 24 bits.
class CColorize : public TFilter<CColorize, CColorizeParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 18, .name = 8141, .formats = {kFormatGrey8, kFormat24}, .threads = true, .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CColorizeParams& params) override;
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;
};
