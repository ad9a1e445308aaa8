// Effects that move pixels about. Centres are in thousandths of the width and the height, counted from the
// lower left corner.
//   CSwirlParams params({.m_nTwist = 150});
//   CDIBHandle swirled = CSwirl().Run(image, &params);
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/GeometryParams.h"

// Turns a circle, most at its centre.
class CSwirl : public TFilter<CSwirl, CSwirlParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 19, .name = 8169, .alphaMode = kAlphaSeparate, .threads = true, .bands = true};

  bool Render(const CDIB& source, const CDIB& output, const CSwirlParams& params) override;
};

// Magnifies the centre of a circle, or shrinks it.
class CBulge : public TFilter<CBulge, CBulgeParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 20, .name = 8138, .alphaMode = kAlphaSeparate, .threads = true, .bands = true};

  bool Render(const CDIB& source, const CDIB& output, const CBulgeParams& params) override;
};

// Rings around a stone that fell into the water.
class CRipple : public TFilter<CRipple, CRippleParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 6,
                                       .name = 8164,
                                       .formats = {kFormat24, kFormat32},
                                       .alphaMode = kAlphaSeparate,
                                       .presetOutput = true};

  bool Render(const CDIB& source, const CDIB& output, const CRippleParams& params) override;
};

// Folds that run out from the centre.
class CRadialWaves : public TFilter<CRadialWaves, CRadialWavesParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 23,
                                       .name = 8161,
                                       .formats = {kFormat24, kFormat32},
                                       .alphaMode = kAlphaSeparate,
                                       .presetOutput = true};

  bool Render(const CDIB& source, const CDIB& output, const CRadialWavesParams& params) override;
};

// Slants the picture.
class CShear : public TFilter<CShear, CShearParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 24, .name = 8166, .alphaMode = kAlphaSeparate, .threads = true, .bands = true};

  bool Render(const CDIB& source, const CDIB& output, const CShearParams& params) override;
  // An output that is given may have any size.
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;
};
