// Filters that send each channel through a table.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

// Makes each channel stronger or weaker.
class CRGB : public TFilter<CRGB, CRGBParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 39, .name = 8163, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const CRGBParams& params) override;
};

// Leaves a few levels of each channel, from 2 to 255.
class CPosterize : public TFilter<CPosterize, CPosterizeParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 33, .name = 8158, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const CPosterizeParams& params) override;
};

// Tone curves. One that is shorter than the channels have levels makes it fail.
class CCurves : public TFilter<CCurves, CCurvesParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 41, .name = 8145, .formats = {kFormat24, kFormat32, kFormat64}};

  bool Render(const CDIB& source, const CDIB& output, const CCurvesParams& params) override;
};
