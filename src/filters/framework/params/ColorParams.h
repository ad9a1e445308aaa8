// Parameters of the filters that change colours and tones. Shares are in percent unless it says otherwise.
#pragma once

#include <array>
#include <vector>

#include "filters/framework/FilterParams.h"
#include "filters/framework/NumberedFields.h"
#include "foundation/Real.h"

// The settings stand in plain structs, apart from the classes that carry them. TFilterParams takes
// such a struct as its second argument and the class itself as its first, and the members can then
// be used directly in the class, as CVibranceParams does with its tables. A new field belongs in
// the struct with its default beside it: the defaulted comparison takes it in by itself.
struct HSLFields {
  int m_nHue = 0;  // of the whole circle, as an offset
  int m_nSaturation = 0;
  int m_nLightness = 0;
  bool operator==(const HSLFields&) const = default;
};
// Inherits the constructors of its base, so it can be made from whatever TFilterParams accepts.
// Classes without that using line, such as CVibranceParams, have just the implicit constructors.
class CHSLParams : public TFilterParams<CHSLParams, HSLFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct ThresholdFields {
  int m_nThreshold = 128;
  bool operator==(const ThresholdFields&) const = default;
};
class CThresholdParams : public TFilterParams<CThresholdParams, ThresholdFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct SolarizeFields {
  int m_nThreshold = 180;      // of the mean of a pixel's channels
  // With the threshold at 180, a pixel of 250, 200 and 120 has a mean of 190: it belongs to the
  // inverted side when this is true, and to the other when it is false.
  bool m_bInvertAbove = true;  // else below
  bool operator==(const SolarizeFields&) const = default;
};
class CSolarizeParams : public TFilterParams<CSolarizeParams, SolarizeFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct PosterizeFields {
  int m_nLevels = 5;
  bool operator==(const PosterizeFields&) const = default;
};
class CPosterizeParams : public TFilterParams<CPosterizeParams, PosterizeFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct ColorizeFields {
  int m_nHue = 8;
  int m_nSaturation = 24;
  bool operator==(const ColorizeFields&) const = default;
};
class CColorizeParams : public TFilterParams<CColorizeParams, ColorizeFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CNegativeParams : public TFilterParams<CNegativeParams, NumberedFields<>> {};

// The three shares add up to 100 by default: 30 + 11 + 59. Blue stands before green here but after
// it in RGBFields, so a list of values given by position can't be carried from one struct to the
// other.
struct ChannelMixerFields {
  int m_nRed = 30;
  int m_nBlue = 11;
  int m_nGreen = 59;
  int m_nOffset = 0;  // in 8-bit levels
  bool operator==(const ChannelMixerFields&) const = default;
};
class CChannelMixerParams : public TFilterParams<CChannelMixerParams, ChannelMixerFields> {
 public:
  using TFilterParams::TFilterParams;
  // The qualified name calls the base's version directly; a bare Reset() would call this override
  // again without end. The comma keeps the order: the base's part first, then the fields.
  void Reset() override { CFilterParams::Reset(), ResetFields(); }
};

struct SaturationFields {
  int m_nAmount = 0;
  bool operator==(const SaturationFields&) const = default;
};
class CSaturationParams : public TFilterParams<CSaturationParams, SaturationFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct RGBFields {
  int m_nRed = 0;
  int m_nGreen = 0;
  int m_nBlue = 0;
  bool operator==(const RGBFields&) const = default;
};
class CRGBParams : public TFilterParams<CRGBParams, RGBFields> {
 public:
  using TFilterParams::TFilterParams;
  void Reset() override { CFilterParams::Reset(), ResetFields(); }
};

// An output for each input level: 256 of them, or 65536 for channels of 16 bits.
struct CurvesFields {
  // All four tables start empty, not as straight lines, and nothing in the struct ties their sizes
  // together, so whoever fills them has to match the channel depth. Tables of different sizes are
  // unequal even where their first entries agree.
  std::vector<int> m_vecMaster;  // what it adds to its input is added to each channel's curve
  std::vector<int> m_vecRed;
  std::vector<int> m_vecGreen;
  std::vector<int> m_vecBlue;
  bool m_bClipWarning = false;  // paints what loses its highlights red, and its shadows green
  bool operator==(const CurvesFields&) const = default;
};
class CCurvesParams : public TFilterParams<CCurvesParams, CurvesFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct SplitToningFields {
  int m_nShadowsHue = 0;  // degrees
  int m_nShadowsSaturation = 0;
  int m_nHighlightsHue = 0;
  int m_nHighlightsSaturation = 0;
  // Starts at the upper end of its range, not at the neutral middle of 0.
  int m_nBalance = 50;  // from -50, where all are shadows, to 50, where all are highlights
  bool operator==(const SplitToningFields&) const = default;
};
class CSplitToningParams : public TFilterParams<CSplitToningParams, SplitToningFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct WhiteBalanceTintTempFields {
  Real<float> m_fTemperature;  // both offsets from neutral
  Real<float> m_fTint;
  Real<float> m_fStrength;
  int m_nParam4 = 0;
  bool operator==(const WhiteBalanceTintTempFields&) const = default;
};
class CWhiteBalanceTintTempParams
    : public TFilterParams<CWhiteBalanceTintTempParams, WhiteBalanceTintTempFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct VibranceFields {
  int m_nParam1 = 0;
  int m_nParam2 = 0;
  int m_nParam3 = 0;
  // The parentheses matter: they give 256 zeros, while braces around 256 would give a single entry
  // of that value.
  std::vector<int> m_vecTable1 = std::vector<int>(256);
  std::vector<int> m_vecTable2 = std::vector<int>(256);
  std::vector<int> m_vecTable3 = std::vector<int>(256);
  int m_nParam7 = 0;
  int m_nParam8 = 50;
  int m_nParam9 = 50;
  int m_nParam10 = 85;
  int m_nParam11 = 85;
  int m_nParam12 = 0;
  bool operator==(const VibranceFields&) const = default;
};
class CVibranceParams : public TFilterParams<CVibranceParams, VibranceFields> {
 public:
  void Reset() override { CFilterParams::Reset(), ResetFields(); }
  // Back to 256 entries; those that were there stay unless the table is cleared first.
  void ResetTable1(bool clearFirst) { ResetTable(m_vecTable1, clearFirst); }
  void ResetTable2(bool clearFirst) { ResetTable(m_vecTable2, clearFirst); }
  void ResetTable3(bool clearFirst) { ResetTable(m_vecTable3, clearFirst); }

 private:
  // Works in place on the table it is given. One of 100 entries keeps them and gains 156 zeros,
  // one of 300 loses its last 44, and a cleared one ends as 256 zeros.
  static void ResetTable(std::vector<int>& table, bool clearFirst) {
    if (clearFirst) table.clear();
    table.resize(256);
  }
};

// The defaults are part of the fields' type, so a changed number makes another NumberedFields
// type. Filters with equal lists would share that type but stay distinct classes, as each passes
// itself as the first argument.
class CVignetteParams
    : public TFilterParams<CVignetteParams, NumberedFields<500, 500, 40, 200, 1, 0, 0, 0, 0, 200>> {};
class CColorSwapParams : public TFilterParams<CColorSwapParams, NumberedFields<0, 50, 0, 0, 500>> {};
class CGradientMapParams : public TFilterParams<CGradientMapParams, NumberedFields<0xFF0000, 31999>> {};

struct ColorCastFields {
  int m_nParam1 = 0;
  std::array<uint8_t, 3> m_rgbParam2 = {};
  std::array<uint8_t, 3> m_rgbParam3 = {};
  int m_nParam4 = 0;
  bool operator==(const ColorCastFields&) const = default;
};
class CColorCastParams : public TFilterParams<CColorCastParams, ColorCastFields> {};

struct WhiteBalanceFields {
  int m_nParam1 = 0;
  std::array<uint8_t, 3> m_rgbParam2 = {};
  bool operator==(const WhiteBalanceFields&) const = default;
};
class CWhiteBalanceParams : public TFilterParams<CWhiteBalanceParams, WhiteBalanceFields> {};

struct AutoColorFields {
  Real<double> m_dParam1 = 0.1;
  Real<double> m_dParam2 = 0.1;
  // Compared by address alone: an equal object elsewhere makes the parameters differ, while a
  // change to the object behind the same address goes unnoticed. It has to outlive each use
  // through this pointer.
  const void* m_pParam3 = nullptr;  // not owned
  int m_nParam4 = 0;
  bool operator==(const AutoColorFields&) const = default;
};
class CAutoColorParams : public TFilterParams<CAutoColorParams, AutoColorFields> {};

struct CurveVisualizerFields {
  std::vector<int> m_vecParam1;
  bool operator==(const CurveVisualizerFields&) const = default;
};
class CCurveVisualizerParams : public TFilterParams<CCurveVisualizerParams, CurveVisualizerFields> {};

struct ColorCubeFields {
  // As with m_pParam3 of AutoColorFields, the comparison sees the address and not what lies there.
  const void* m_pParam1 = nullptr;  // not owned
  bool operator==(const ColorCubeFields&) const = default;
};
class CColorCubeParams : public TFilterParams<CColorCubeParams, ColorCubeFields> {};

struct SkinTuneFields {
  Real<float> m_fParam1;
  Real<float> m_fParam2;
  Real<float> m_fParam3 = 0.003f;
  bool operator==(const SkinTuneFields&) const = default;
};
class CSkinTuneParams : public TFilterParams<CSkinTuneParams, SkinTuneFields> {};

struct FillFunctionFields {
  // These two are Near and not Real, so values a little apart still count as equal when parameters
  // are compared.
  Near<float> m_fParam1;
  Near<float> m_fParam2;
  int m_nParam3 = 0;
  int m_nParam4 = 0;
  int m_nParam5 = 0;
  int m_nParam6 = 0;
  int m_nParam7 = 0;
  int m_nParam8 = 0;
  CDIBHandle m_dibParam9;
  bool operator==(const FillFunctionFields&) const = default;
};
class CFillFunctionParams : public TStrictParams<CFillFunctionParams, FillFunctionFields> {};

struct DehazeFields {
  Real<float> m_fParam1;
  bool operator==(const DehazeFields&) const = default;
};
class CDehazeParams : public TFilterParams<CDehazeParams, DehazeFields> {};
