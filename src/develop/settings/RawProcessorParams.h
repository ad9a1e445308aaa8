// Parameters of a whole raw processor.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "develop/settings/RawParams.h"
#include "filters/framework/FilterParams.h"
#include "filters/framework/params/DetailParams.h"
#include "filters/framework/params/LensParams.h"

struct RawCurve {
  int nParam1 = 0;
  int nParam2 = 0;
  int nPointCount = 5;  // of the sixteen
  std::array<int, 16> nPointX = {};
  std::array<int, 16> nPointY = {};
  bool bTablesValid = false;
  std::array<Real<double>, 256> dTable1 = {};
  std::array<Real<double>, 256> dTable2 = {};
  int nParam3 = 0;

  // What tells one processor's curve from another's; IsEqualPart4 looks at the points and the tables.
  bool operator==(const RawCurve& other) const {
    return nParam1 == other.nParam1 && nParam2 == other.nParam2;
  }
};

// Copied, but no difference between two processors.
struct RawProcessorExtras {
  Real<double> m_dFactor5 = 1, m_dFactor6 = 1, m_dFactor7 = 1, m_dFactor8 = 1;
  bool operator==(const RawProcessorExtras&) const { return true; }
};

struct RawProcessorFields : RawProcessorExtras {
  CUnsharpMaskParams m_UnsharpMask{UnsharpMaskFields{.m_nAmount = 0}};
  std::vector<int> m_vecLut1 = std::vector<int>(65536);
  std::vector<int> m_vecLut2 = std::vector<int>(65536);
  std::vector<int> m_vecLut3 = std::vector<int>(65536);
  std::vector<int> m_vecLut4 = std::vector<int>(65536);
  Real<double> m_dFactor1 = 1, m_dFactor2 = 1, m_dFactor3 = 1, m_dFactor4 = 1;
  RawCurve m_Curve;
  int m_nParam11 = 0, m_nParam12 = 0, m_nParam13 = 0, m_nParam14 = 0, m_nParam15 = 0, m_nParam16 = 100,
      m_nParam17 = 1, m_nParam18 = 0, m_nParam19 = 0, m_nParam20 = 2, m_nParam21 = 0, m_nParam22 = 0;
  std::vector<int> m_vecLut5 = std::vector<int>(65536);
  std::vector<int> m_vecLut6 = std::vector<int>(65536);
  std::vector<int> m_vecLut7 = std::vector<int>(65536);
  std::vector<int> m_vecLut8 = std::vector<int>(65536);
  int m_nParam27 = 0, m_nParam28 = 0, m_nParam29 = 1, m_nParam30 = 0, m_nParam31 = 0;
  CDIBHandle m_dibImage;
  RECT m_rcRect = {};
  int m_nParam34 = 0;
  std::array<Real<double>, 3> m_dTriple1 = {1, 1, 1};
  std::array<Real<double>, 3> m_dTriple2 = {1, 1, 1};
  int64_t m_nParam38 = 0;
  std::u16string m_szName;
  int m_nParam40 = 0, m_nParam41 = 0, m_nParam42 = 0;
  CFreeAngleCropParams m_FreeAngleCrop;
  int m_nParam44 = 0, m_nParam45 = 0;
  CDemosaikParams m_Demosaik;
  int m_nParam47 = 0, m_nParam48 = 0;
  bool operator==(const RawProcessorFields&) const = default;
};

class CRawProcessorParams : public TFilterParams<CRawProcessorParams, RawProcessorFields> {
 public:
  // All but the image, its rectangle and what every filter is told.
  void AssignSettings(const CRawProcessorParams& other);

  // Whether the settings of one step of the work are the same.
  bool IsEqualPart1(const CRawProcessorParams& other) const;
  bool IsEqualPart2(const CRawProcessorParams& other) const;
  bool IsEqualPart3(const CRawProcessorParams& other) const;
  bool IsEqualPart4(
      const CRawProcessorParams& other) const;  // the curve; false while its tables aren't valid
  bool IsEqualPart5(const CRawProcessorParams& other) const;
  bool IsEqualPart6(const CRawProcessorParams& other) const;  // the sharpening
  bool IsEqualPart7(const CRawProcessorParams& other) const;
};
