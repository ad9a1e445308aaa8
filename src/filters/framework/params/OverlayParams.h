// Parameters of what is laid over a picture: a border, a watermark or a text.
#pragma once

#include <string>

#include "filters/framework/FilterParams.h"
#include "foundation/Real.h"

// The numbers in the names are places in the list, with texts and images counted though they bear
// none: m_strText1 is the third field, so m_nParam4 follows it. A field put in between would break
// that.
struct BorderFields {
  int m_nParam1 = 0, m_nParam2 = 0;
  std::u16string m_strText1;
  int m_nParam4 = 0;
  std::u16string m_strText2;
  int m_nParam6 = 0, m_nParam7 = 0, m_nParam8 = 0, m_nParam9 = 0, m_nParam10 = 0, m_nParam11 = 0,
      m_nParam12 = 0, m_nParam13 = 0, m_nParam14 = 0, m_nParam15 = 0;
  Real<double> m_dParam16;
  int m_nParam17 = 1, m_nParam18 = 0, m_nParam19 = 0, m_nParam20 = 0;
  // Whether two images count as equal is decided by the comparison of CDIBHandle, not here.
  CDIBHandle m_dibImage1;
  CDIBHandle m_dibImage2;
  bool operator==(const BorderFields&) const = default;
};
class CBorderParams : public TFilterParams<CBorderParams, BorderFields> {};

struct WatermarkFields {
  std::u16string m_strText;
  int m_nParam2 = 100, m_nParam3 = 0, m_nParam4 = 0, m_nParam5 = 0;
  RECT m_rcRect1 = {};
  RECT m_rcRect2 = {};
  int m_nParam8 = 0, m_nParam9 = 0;
  // One of the two defaults here that aren't 0 or empty, next to the 100 of m_nParam2.
  Real<double> m_dParam10 = 1;
  CDIBHandle m_dibImage;
  bool operator==(const WatermarkFields&) const = default;
};
// This class and CTextParams build on TStrictParams, CBorderParams on TFilterParams; the structs
// themselves are declared alike.
class CWatermarkParams : public TStrictParams<CWatermarkParams, WatermarkFields> {};

struct TextFields {
  RECT m_rcRect1 = {};
  RECT m_rcRect2 = {};
  std::u16string m_strText1;
  std::u16string m_strText2;
  int m_nParam5 = 0, m_nParam6 = 100, m_nParam7 = 0, m_nParam8 = 0, m_nParam9 = 3, m_nParam10 = 0,
      m_nParam11 = 0, m_nParam12 = 0, m_nParam13 = 0, m_nParam14 = 0, m_nParam15 = 0, m_nParam16 = 40,
      m_nParam17 = 15, m_nParam18 = 0, m_nParam19 = 0, m_nParam20 = 0, m_nParam21 = 0, m_nParam22 = 0,
      m_nParam23 = 0, m_nParam24 = 0, m_nParam25 = 0, m_nParam26 = 0, m_nParam27 = 2, m_nParam28 = 0,
      m_nParam29 = 0, m_nParam30 = 0, m_nParam31 = 0, m_nParam32 = 20, m_nParam33 = 20, m_nParam34 = 1,
      m_nParam35 = 0, m_nParam36 = 0, m_nParam37 = 0;
  // A whole byte despite its prefix: 1 and 2 are different values to the comparison, which a bool
  // would make the same.
  uint8_t m_bParam38 = 0;
  int m_nParam39 = 0;
  std::u16string m_strText3;
  bool operator==(const TextFields&) const = default;
};
class CTextParams : public TStrictParams<CTextParams, TextFields> {};
