// Parameters of the blurs, but for the Gaussian one's.
#pragma once

#include <array>

#include "filters/framework/FilterParams.h"
#include "filters/framework/NumberedFields.h"
#include "filters/framework/params/FieldRules.h"

class CDevelopParams;

struct RadialBlurFields {
  int m_nCenterX = 500;  // thousandths of the width
  int m_nCenterY = 500;  // and of the height
  int m_nAngle = 45;     // degrees
  int m_nDirection = 1;  // 0: each pixel is mixed with those behind it, else with those before it
  bool operator==(const RadialBlurFields&) const = default;
};
class CRadialBlurParams : public TFilterParams<CRadialBlurParams, RadialBlurFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct ZoomBlurFields {
  int m_nCenterX = 500;
  int m_nCenterY = 500;
  int m_nAmount = 500;   // the length of the streaks, in thousandths of a fifth of the diagonal
  int m_nDirection = 1;  // 0: the streaks come from the centre, else from the border
  bool operator==(const ZoomBlurFields&) const = default;
};
class CZoomBlurParams : public TFilterParams<CZoomBlurParams, ZoomBlurFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct AntialiasAroundCircleFields {
  COLORREF m_clrOutside = 0;
  bool operator==(const AntialiasAroundCircleFields&) const = default;
};
class CAntialiasAroundCircleParams
    : public TFilterParams<CAntialiasAroundCircleParams, AntialiasAroundCircleFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct VariableBlurFields {
  Real<float> m_fMaxRadius = 50;  // where the map is 255
  CDIBHandle m_dibBlurMap;        // an 8-bit grey for each pixel
  int m_nPasses = 2;
  const CDevelopParams* m_pDevelopParams = nullptr;  // not owned; its detail brushes take the map's place
  bool m_bParam5 = false;
  RECT m_rcSource = {};  // the part of the whole image that the source holds
  SIZE m_sizeFull = {};
  bool operator==(const VariableBlurFields&) const = default;
};
class CVariableBlurParams : public TFilterParams<CVariableBlurParams, VariableBlurFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CLinearBlurParams : public TFilterParams<CLinearBlurParams, NumberedFields<0, 50>> {};
class CMaskBlurParams : public TFilterParams<CMaskBlurParams, NumberedFields<0>> {};
class CDiffuseGlowParams : public TFilterParams<CDiffuseGlowParams, NumberedFields<15>> {};
class CSmartBlurParams : public TFilterParams<CSmartBlurParams, NumberedFields<80, 40>> {};

struct LensBlurFields {
  int m_nParam1 = 8;
  Real<double> m_dParam2 = 0.2;
  int m_nParam3 = 5;
  int m_nParam4 = 20;
  CDIBHandle m_dibParam5;
  int m_nParam6 = 1;
  bool operator==(const LensBlurFields&) const = default;
};
class CLensBlurParams : public TFilterParams<CLensBlurParams, LensBlurFields> {};

struct TiltShiftFields : NumberedFields<0, 50, 20> {
  NearPoints<std::array<DoublePoint, 4>> m_ptBand = {{{{0.5, 0.1}, {0.5, 0.4}, {0.5, 0.6}, {0.5, 0.9}}}};
  CLensBlurParams m_LensBlur;
  bool operator==(const TiltShiftFields&) const = default;
};
class CTiltShiftParams : public TFilterParams<CTiltShiftParams, TiltShiftFields> {};
