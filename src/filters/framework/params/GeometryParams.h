// Parameters of the filters that move pixels about. Centres are in thousandths of the width and the height.
#pragma once

#include <array>

#include "filters/framework/FilterParams.h"
#include "filters/framework/NumberedFields.h"
#include "filters/framework/params/FieldRules.h"

// A pixel whose source lies outside takes the background colour, or with m_bKeepEdges keeps its own place on
// that axis.

struct RadialWavesFields {
  int m_nCenterX = 500;
  int m_nCenterY = 500;
  int m_nAmplitude = 200;  // ten-thousandths of the diagonal
  int m_nWaveCount = 400;  // 500 less this are the waves around the centre
  int m_nShading = 30;
  bool m_bDistortX = true;
  bool m_bDistortY = true;
  bool m_bKeepEdges = true;
  COLORREF m_clrBackground = 0;
  bool operator==(const RadialWavesFields&) const = default;
};
class CRadialWavesParams : public TFilterParams<CRadialWavesParams, RadialWavesFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct RippleFields {
  int m_nCenterX = 500;
  int m_nCenterY = 500;
  int m_nAmplitude = 8;
  int m_nWavelength = 20;
  int m_nShading = 30;
  bool m_bDistortX = true;
  bool m_bDistortY = true;
  bool m_bKeepEdges = true;
  COLORREF m_clrBackground = 0;
  bool operator==(const RippleFields&) const = default;
};
class CRippleParams : public TFilterParams<CRippleParams, RippleFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct SwirlFields {
  int m_nCenterX = 500;
  int m_nCenterY = 500;
  int m_nRadius = 600;  // thousandths of the diagonal
  int m_nTwist = 100;   // at the centre; 200 is half a turn
  int m_nFalloff = 6;
  bool m_bDistortX = true;
  bool m_bDistortY = true;
  bool m_bKeepEdges = true;
  COLORREF m_clrBackground = 0;
  bool operator==(const SwirlFields&) const = default;
};
class CSwirlParams : public TFilterParams<CSwirlParams, SwirlFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct BulgeFields {
  int m_nCenterX = 500;
  int m_nCenterY = 500;
  int m_nRadius = 300;    // thousandths of the diagonal
  int m_nStrength = 100;  // below 0 inwards
  bool m_bDistortX = true;
  bool m_bDistortY = true;
  bool m_bKeepEdges = false;
  COLORREF m_clrBackground = 0;
  int m_nInterpolation = 1;  // 0: nearest pixel, 1: bilinear, else bicubic
  bool operator==(const BulgeFields&) const = default;
};
class CBulgeParams : public TFilterParams<CBulgeParams, BulgeFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct ShearFields {
  int m_nAmount = 200;  // the slope, in steps of 0.003
  int m_nPivot = 0;     // the line that stays in place: 0 the middle, -500 and 500 the edges
  bool m_bVertical = false;
  int m_nInterpolation = 1;  // as above
  COLORREF m_clrBackground = 0;
  bool operator==(const ShearFields&) const = default;
};
class CShearParams : public TFilterParams<CShearParams, ShearFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CWavesParams : public TFilterParams<CWavesParams, NumberedFields<0, 10, 20, 0, 0>> {};
class CWaterDropsParams : public TFilterParams<CWaterDropsParams, NumberedFields<300, 150, 25, 1, 1>> {};
class CShiftParams : public TFilterParams<CShiftParams, NumberedFields<45, 150, 80, 0, 0, 10>> {};
class CBlindsParams : public TFilterParams<CBlindsParams, NumberedFields<0, 30, 68, 0>> {};
class CMirrorParams : public TFilterParams<CMirrorParams, NumberedFields<500, 1>> {};
class CBathroomWindowParams : public TFilterParams<CBathroomWindowParams, NumberedFields<9, 0>> {};
class CPixelExplosionParams
    : public TFilterParams<CPixelExplosionParams, NumberedFields<500, 500, 45, 1, 1, 0>> {};
class CWaterParams : public TFilterParams<CWaterParams, NumberedFields<20, 5, 7, 5, 7, 5, 7, 7>> {};
class CShrinkParams : public TFilterParams<CShrinkParams, NumberedFields<0, 0, 0, 0>> {};
class CFlipParams : public TStrictParams<CFlipParams, NumberedFields<0, 0>> {};

struct TurbulenceFields {
  int m_nParam1 = 5;
  Real<float> m_fParam2 = 90;
  int m_nParam3 = 0;
  int m_nParam4 = 0;
  int m_nParam5 = 1;
  bool operator==(const TurbulenceFields&) const = default;
};
class CTurbulenceParams : public TFilterParams<CTurbulenceParams, TurbulenceFields> {};

struct JiggleFields {
  int m_nParam1 = 5;
  Real<float> m_fParam2 = 90;
  int m_nParam3 = 0;
  int m_nParam4 = 0;
  int m_nParam5 = 50;
  int m_nParam6 = 1;
  bool operator==(const JiggleFields&) const = default;
};
class CJiggleParams : public TFilterParams<CJiggleParams, JiggleFields> {};

struct ResizeFields {
  int m_nParam1 = 0;
  Real<float> m_fParam2, m_fParam3, m_fParam4, m_fParam5, m_fParam6, m_fParam7, m_fParam8;
  int m_nParam9 = 0;
  int m_nParam10 = 0;
  int m_nParam11 = 0;
  bool operator==(const ResizeFields&) const = default;
};
class CResizeParams : public TStrictParams<CResizeParams, ResizeFields> {};

struct TransformFields {
  int m_nParam1 = 0;
  int m_nParam2 = 1;
  SameBytes<std::array<float, 6>> m_matTransform = {{1, 0, 0, 1, 0, 0}};  // m11, m12, m21, m22, dx, dy
  int m_nParam3 = 1;
  int m_nParam4 = 0;
  int m_nParam5 = 0;
  int m_nParam6 = 0;
  bool operator==(const TransformFields&) const = default;
};
class CTransformParams : public TFilterParams<CTransformParams, TransformFields> {};
