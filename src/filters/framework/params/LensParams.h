// Parameters of the filters that crop, turn and straighten pictures.
#pragma once

#include <array>
#include <vector>

#include "develop/dng/DngWarp.h"
#include "filters/framework/FilterParams.h"
#include "filters/framework/params/FieldRules.h"
#include "filters/framework/params/LensFunModWrapper.h"

// What comes from outside the source takes the background colour, which m_bTransparentBackground makes
// transparent; with m_bKeepEdges the nearest edge goes on, and under a lens pixels take those at their own
// place. m_bSmoothEdges softens the border. Interpolation: 0 nearest pixel, 1 bilinear, else bicubic.

struct CropFields {
  RECT m_rcCrop = {};
  RECT m_rcRect2 = {};
  bool operator==(const CropFields&) const = default;
};
class CCropParams : public TFilterParams<CCropParams, CropFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct FreeAngleRotateFields {
  Real<double> m_dAngle;  // degrees
  int m_nInterpolation = 2;
  COLORREF m_clrBackground = 0;
  bool m_bSmoothEdges = false;
  bool m_bTransparentBackground = false;
  bool m_bUseSourceGeometry = false;  // the source is m_rcSource of an image of m_sizeSource
  RECT m_rcSource = {};
  SIZE m_sizeSource = {};
  bool m_bUseOutputRect = false;  // only m_rcOutput of the turned image is wanted
  RECT m_rcOutput = {};
  int m_nParam11 = 0;  // not 0: transparent pixels aren't mixed with others
  bool operator==(const FreeAngleRotateFields&) const = default;
};
class CFreeAngleRotateParams : public TFilterParams<CFreeAngleRotateParams, FreeAngleRotateFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct FreeAngleCropFields {
  SameBytes<std::array<DoublePoint, 4>> m_ptCorners = {};
  int m_nParam2 = 1;
  int m_nParam3 = 0;
  Real<double> m_dParam4 = 1;
  int m_nParam5 = 0;
  int m_nParam6 = 0;
  int m_nParam7 = 1;
  int m_nParam8 = 1;
  int m_nParam9 = 0;
  bool operator==(const FreeAngleCropFields&) const = default;
};
class CFreeAngleCropParams : public TFilterParams<CFreeAngleCropParams, FreeAngleCropFields> {
 public:
  // Whether the corners are set and their sides aren't all 1 long, as those of the whole picture are.
  bool IsCropSet() const;
};

struct PerspectiveCorrectionFields {
  std::vector<POINT> m_vecCorners;  // four, in pixels of m_rcReference: what becomes the output's rectangle
  bool m_bKeepEdges = false;
  bool m_bTransparentBackground = false;
  bool m_bSmoothEdges = false;
  COLORREF m_clrBackground = 0;
  int m_nInterpolation = 2;
  RECT m_rcReference = {};
  SIZE m_sizeOutput = {};         // 0: the source's size
  bool m_bUseOutputRect = false;  // the source is m_rcSource of the whole image, and m_rcOutput is wanted
  RECT m_rcSource = {};
  RECT m_rcOutput = {};
  bool m_bSkipQuadCheck = false;  // else corners that form no convex shape leave the picture as it is
  int m_nParam13 = 0;             // not 0: transparent pixels aren't mixed with others
  bool operator==(const PerspectiveCorrectionFields&) const = default;
};
class CPerspectiveCorrectionParams
    : public TFilterParams<CPerspectiveCorrectionParams, PerspectiveCorrectionFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct DistortionCorrectionFields {
  int m_nCenterX = 500;  // thousandths of the whole image
  int m_nCenterY = 500;
  int m_nAmount = 0;
  int m_nMode = 0;  // 0 and 1: radial, one the reverse of the other; 2: fisheye
  bool m_bKeepEdges = false;
  bool m_bTransparentBackground = false;
  bool m_bSmoothEdges = false;
  COLORREF m_clrBackground = 0;
  int m_nInterpolation = 2;
  int m_nScale = 100;                 // percent
  bool m_bUseSourceGeometry = false;  // the source is m_rcSource of an image of m_sizeFull
  SIZE m_sizeFull = {};
  RECT m_rcSource = {};
  bool m_bUseLensProfile = false;
  bool m_bUseLensProfileTCA = false;
  int m_nRedCyan = 0;
  int m_nBlueYellow = 0;
  int m_nDefringeStrength = 0;
  int m_nDefringeRadius = 1;
  int m_nDefringeColor = 50;
  bool m_bParam21 = false;
  std::vector<Real<double>> m_vecParam22 = std::vector<Real<double>>(4);
  NotCopied<CLensFunModWrapper> m_pLensProfile;
  bool operator==(const DistortionCorrectionFields&) const = default;
};
class CDistortionCorrectionParams
    : public TFilterParams<CDistortionCorrectionParams, DistortionCorrectionFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct DNGLensCorrectionFields {
  dng_warp_params_rectilinear m_WarpParams;
  RECT m_rcSource = {};  // the part of the whole image that the source holds
  SIZE m_sizeFull = {};  // 0: the source's own size
  bool operator==(const DNGLensCorrectionFields&) const = default;
};
class CDNGLensCorrectionParams : public TFilterParams<CDNGLensCorrectionParams, DNGLensCorrectionFields> {
 public:
  using TFilterParams::TFilterParams;
};
