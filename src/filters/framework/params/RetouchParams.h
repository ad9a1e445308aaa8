// Parameters of the tools that mend spots and eyes, and of brushes and selections.
#pragma once

#include <vector>

#include "filters/framework/FilterParams.h"
#include "filters/framework/NumberedFields.h"
#include "filters/framework/params/FieldRules.h"

// Some names tell of another meaning than the fields have.
struct RepairBrushFields {
  int m_nBlurRadius = 0;     // of the stroke's soft border
  int m_nFeather = 0;        // the brush's diameter
  CDIBHandle m_dibSource;    // greys as large as the picture, the stroke isn't 0
  RECT m_rcTarget = {};      // the area that is healed
  int m_nSourceOffsetX = 0;  // from there to the area that the texture comes from
  int m_nSourceOffsetY = 0;
  std::vector<POINT> m_vecStroke;  // along its middle, without gaps
  bool operator==(const RepairBrushFields&) const = default;
};
class CRepairBrushParams : public TFilterParams<CRepairBrushParams, RepairBrushFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct OutsideInFields {
  int m_nFeather = 0;    // the brush's diameter
  int m_nParam2 = 1;     // 0: a disc in the middle is filled with the mean colour around it, not the stroke
  RECT m_rcTarget = {};  // the part that is cut out; empty: all of it
  std::vector<POINT> m_vecStroke;
  bool operator==(const OutsideInFields&) const = default;
};
class COutsideInParams : public TFilterParams<COutsideInParams, OutsideInFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct RepairFields {
  int m_nParam1 = 0;
  CDIBHandle m_dibTexture;  // greys around the middle of the range
  CDIBHandle m_dibSmooth;   // the area that gets it
  bool operator==(const RepairFields&) const = default;
};
class CRepairParams : public TFilterParams<CRepairParams, RepairFields> {
 public:
  using TFilterParams::TFilterParams;
};

// An entry in each list for every eye.
struct RedEyeFields {
  NearPoints<std::vector<DoublePoint>> m_vecEyePositions;
  std::vector<Real<double>> m_vecEyeSizes;
  std::vector<Real<double>> m_vecEyeDarkeningAmounts;
  bool operator==(const RedEyeFields&) const = default;
};
class CRedEyeParams : public TFilterParams<CRedEyeParams, RedEyeFields> {
 public:
  using TFilterParams::TFilterParams;
};

// A reset of the brushes keeps the area and the image.

struct DodgeAndBurnBrushFields {
  int m_nParam1 = 4;
  RECT m_rcRect = {};
  CDIBHandle m_dibImage;
  int m_nParam4 = 0;
  int m_nParam5 = 0;
  bool operator==(const DodgeAndBurnBrushFields&) const = default;
};
class CDodgeAndBurnBrushParams : public TFilterParams<CDodgeAndBurnBrushParams, DodgeAndBurnBrushFields> {
 public:
  void Reset() override { CFilterParams::Reset(), m_nParam1 = 4, m_nParam4 = m_nParam5 = 0; }
};

struct SaturationBrushFields {
  RECT m_rcRect = {};
  CDIBHandle m_dibImage;
  int m_nParam3 = 0;
  int m_nParam4 = 0;
  bool operator==(const SaturationBrushFields&) const = default;
};
class CSaturationBrushParams : public TFilterParams<CSaturationBrushParams, SaturationBrushFields> {
 public:
  void Reset() override { CFilterParams::Reset(), m_nParam3 = m_nParam4 = 0; }
};

struct BlurBrushFields {
  RECT m_rcRect = {};
  CDIBHandle m_dibImage;
  int m_nParam3 = 0;
  bool operator==(const BlurBrushFields&) const = default;
};
class CBlurBrushParams : public TFilterParams<CBlurBrushParams, BlurBrushFields> {
 public:
  void Reset() override { CFilterParams::Reset(), m_nParam3 = 0; }
};

class CHealAndCloneBrushParams : public TFilterParams<CHealAndCloneBrushParams, NumberedFields<0, 0, 0, 0>> {
};

struct AirBrushFields {
  CDIBHandle m_dibImage;
  int m_nParam2 = 0;
  int m_nParam3 = 0;
  bool operator==(const AirBrushFields&) const = default;
};
class CAirBrushParams : public TStrictParams<CAirBrushParams, AirBrushFields> {};

class CEraserBrushParams : public TStrictParams<CEraserBrushParams, NumberedFields<0>> {};

struct InpaintFields : NumberedFields<0, 0, 0, 0, 0, 0, 0, 0, 0, 0> {
  CDIBHandle m_dibImage;
  int m_nParam12 = 0;
  bool operator==(const InpaintFields&) const = default;
};
class CInpaintParams : public TFilterParams<CInpaintParams, InpaintFields> {};

struct MagicWandSelectorFields {
  COLORREF m_clrColor = 0;
  int m_nParam2 = 0;
  int m_nParam3 = 0;
  int m_nParam4 = 0;
  int m_nParam5 = 0;
  int m_nParam6 = 0;
  bool operator==(const MagicWandSelectorFields&) const = default;
};
class CMagicWandSelectorParams : public TFilterParams<CMagicWandSelectorParams, MagicWandSelectorFields> {};
