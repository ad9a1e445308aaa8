// Parameters of the filters that make paintings, textures and edges of photos.
#pragma once

#include "filters/framework/FilterParams.h"
#include "filters/framework/NumberedFields.h"
#include "foundation/Real.h"

class CSobelParams : public TFilterParams<CSobelParams, NumberedFields<>> {};
class CCrayonDrawingParams : public TFilterParams<CCrayonDrawingParams, NumberedFields<>> {};
class CCrosshatchParams : public TFilterParams<CCrosshatchParams, NumberedFields<>> {};
class CEdgeDetectParams : public TFilterParams<CEdgeDetectParams, NumberedFields<>> {};
class CPencilParams : public TFilterParams<CPencilParams, NumberedFields<>> {};
class CSeamlessTextureParams : public TFilterParams<CSeamlessTextureParams, NumberedFields<>> {};

struct DauberFields {
  int m_nBrushSize = 500;          // radius in thousandths of half the diagonal
  int m_nDensity = 200;            // chance of a daub, in 4096ths
  bool m_bUseSourceColors = true;  // else the canvas is filled with m_clrColor
  COLORREF m_clrColor = 0;
  int m_nSeed = 1;
  bool operator==(const DauberFields&) const = default;
};
class CDauberParams : public TFilterParams<CDauberParams, DauberFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct CloudFields {
  int m_nOctaves = 4;
  Real<double> m_dPersistence = 80;  // from one octave's amplitude to the next
  Real<double> m_dFrequency = 33;
  int m_nCover = 20;               // taken off the noise, of 0 to 255
  Real<double> m_dSharpness = 99;  // what is left of the sky for each level above it
  int m_nParam6 = 0;
  int m_nParam7 = 0;
  int m_nParam8 = 0;
  int m_nParam9 = 0xFFFFFF;
  bool operator==(const CloudFields&) const = default;
};
class CCloudParams : public TFilterParams<CCloudParams, CloudFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct OldFields {
  int m_nAmount = 180;
  bool operator==(const OldFields&) const = default;
};
class COldParams : public TFilterParams<COldParams, OldFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct ExtractTextureFields {
  int m_nMeanBrightness = 1;  // of the area that the texture comes from
  bool operator==(const ExtractTextureFields&) const = default;
};
class CExtractTextureParams : public TFilterParams<CExtractTextureParams, ExtractTextureFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct WeaveFields {
  int m_nRibbonWidth = 100;  // thousandths of the shorter side
  int m_nGapWidth = 100;     // in 250ths of the ribbon's width
  COLORREF m_clrBackground = 0;
  bool operator==(const WeaveFields&) const = default;
};
class CWeaveParams : public TFilterParams<CWeaveParams, WeaveFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct PixelateFields {
  int m_nCellWidth = 80;  // percent of a tenth of the diagonal
  int m_nCellHeight = 80;
  bool m_bSquareCells = true;  // the width counts for both
  bool operator==(const PixelateFields&) const = default;
};
class CPixelateParams : public TFilterParams<CPixelateParams, PixelateFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct GlowingEdgesFields {
  int m_nIntensity = 500;  // 1 to 1000
  COLORREF m_clrColor = 0;
  bool operator==(const GlowingEdgesFields&) const = default;
};
class CGlowingEdgesParams : public TFilterParams<CGlowingEdgesParams, GlowingEdgesFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct ScatteredTilesFields {
  int m_nTileWidth = 600;  // thousandths of a tenth of the diagonal
  int m_nTileHeight = 1;
  bool m_bSquareTiles = true;  // the width counts for both
  int m_nDisplacement = 80;    // thousandths of three tenths of the diagonal
  int m_nParam5 = 0;
  int m_nSeed = 1;
  bool operator==(const ScatteredTilesFields&) const = default;
};
class CScatteredTilesParams : public TFilterParams<CScatteredTilesParams, ScatteredTilesFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct OilPaintFields {
  int m_nRadius = 2;  // pixels
  int m_nLevels = 20;
  int m_nSaturation = 2;  // more of the colour that is strongest
  bool operator==(const OilPaintFields&) const = default;
};
class COilPaintParams : public TFilterParams<COilPaintParams, OilPaintFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct EmbossFields {
  int m_nAzimuth = 0;  // where the light comes from, in degrees
  int m_nElevation = 15;
  int m_nDepth = 15;
  bool m_bConvertToSourceFormat = true;
  bool operator==(const EmbossFields&) const = default;
};
class CEmbossParams : public TFilterParams<CEmbossParams, EmbossFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CStainedGlassParams : public TFilterParams<CStainedGlassParams, NumberedFields<35, 1>> {};
class CDifferenceFilterParams : public TFilterParams<CDifferenceFilterParams, NumberedFields<1, 1, 1, 1>> {};
class CRainParams
    : public TFilterParams<CRainParams, NumberedFields<280, 500, 50, 500, 10, 25, 3, 0xC8C8C8>> {};
class COutlineParams : public TFilterParams<COutlineParams, NumberedFields<20, 50, 1, 0, 0, 0>> {};
class CSkeletonizeParams : public TFilterParams<CSkeletonizeParams, NumberedFields<0>> {};
class CContoursParams : public TFilterParams<CContoursParams, NumberedFields<10, 8, 0, 45, 0>> {};
class CGraniteParams : public TFilterParams<CGraniteParams, NumberedFields<0, 1, 0>> {};
class CSunspotParams : public TFilterParams<CSunspotParams, NumberedFields<200, 800, 45>> {};
class CDropShadowParams : public TFilterParams<CDropShadowParams, NumberedFields<0, 0>> {};
class CSheetMetalParams : public TFilterParams<CSheetMetalParams, NumberedFields<4, 5, 45, 0, 0>> {};
class CSpreadParams : public TFilterParams<CSpreadParams, NumberedFields<300, 300, 0>> {};
class CTopographyParams : public TFilterParams<CTopographyParams, NumberedFields<5, 7>> {};
class CLomoParams : public TFilterParams<CLomoParams, NumberedFields<20, 50>> {};
class CCollageParams : public TFilterParams<CCollageParams, NumberedFields<50, 50, 50, 2, 1, 0>> {};
class CCartoonParams : public TFilterParams<CCartoonParams, NumberedFields<75, 20, 50, 75, 60, 60, 1>> {};
class CDramaticParams : public TFilterParams<CDramaticParams, NumberedFields<50, 50, 0, 0, 0>> {};
class CPaintingParams
    : public TFilterParams<CPaintingParams, NumberedFields<100, 1200, 15, 25, 1, 0xFFFFFF, 1, 0, 0, 0>> {};
class CChildhoodParams : public TFilterParams<CChildhoodParams, NumberedFields<0>> {};
class CGrungeParams : public TFilterParams<CGrungeParams, NumberedFields<0>> {};
class CPhotoEffectParams : public TFilterParams<CPhotoEffectParams, NumberedFields<0>> {};
class CGloomParams : public TFilterParams<CGloomParams, NumberedFields<1, 0, 0, 0>> {};

struct OrtonFields {
  Real<double> m_dParam1 = 0.2;
  int m_nParam2 = 0;
  int m_nParam3 = 0;
  bool operator==(const OrtonFields&) const = default;
};
class COrtonParams : public TFilterParams<COrtonParams, OrtonFields> {};
