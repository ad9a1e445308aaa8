// Parameters of the filters for sharpness, noise and local contrast.
#pragma once

#include <array>
#include <vector>

#include "filters/framework/FilterParams.h"
#include "filters/framework/NumberedFields.h"
#include "foundation/Real.h"

class CDevelopParams;

struct UnsharpMaskFields {
  int m_nAmount = 200;        // percent; below 1 nothing is sharpened
  Real<float> m_fRadius = 4;  // pixels
  int m_nThreshold = 0;       // in 8-bit levels: smaller differences count less
  int m_nDetail = 50;         // from 0 to 100: the more, the larger the differences that still count
  int m_nParam5 = 0;
  bool m_bFastPath16 = false;  // for small radii at 16 bits a channel
  bool m_bShowMask = false;    // the result shows how much stays sharp, as greys
  int m_nMaskAmount = 0;       // percent: the more, the stronger an edge has to be to stay sharp; 0: all is
  CDIBHandle m_dibMask;        // where edges are looked for; else in the source
  bool m_bCropMask = false;    // the edges are those of m_rcMaskCrop, else of a picture of m_sizeMaskRef
  SIZE m_sizeMaskRef = {};     // with 0 they are looked for in every run
  SIZE m_sizeMaskTarget = {};  // to which the edges are scaled; its width is that of the whole picture
  RECT m_rcMaskCrop = {};      // what the source shows of it
  const CDevelopParams* m_pDevelopParams = nullptr;  // not owned; its detail brushes steer the sharpening
  bool m_bShowDetailMask = false;                    // their selected mask is painted over the result
  int m_nParam16 = 0;
  bool operator==(const UnsharpMaskFields&) const = default;
};
class CUnsharpMaskParams : public TFilterParams<CUnsharpMaskParams, UnsharpMaskFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct HybridNoiseRemovalFields {
  int m_nRadius = 0;
  Real<double> m_dThreshold1;  // in hundreds of 8-bit levels
  Real<double> m_dThreshold2;
  bool operator==(const HybridNoiseRemovalFields&) const = default;
};
class CHybridNoiseRemovalParams : public TFilterParams<CHybridNoiseRemovalParams, HybridNoiseRemovalFields> {
 public:
  using TFilterParams::TFilterParams;
};

// How one level of the pyramid is smoothed, see PyramidLevels.h.
struct PyramidLevelSettings {
  Real<double> dBlend;           // of the shrunk details, and of the means
  Real<double> dThreshold;       // below which details shrink, in 8-bit levels
  Real<double> dMedianStrength;  // of the hybrid medians
  Real<double> dParam4;
  Real<double> dRangeWidth;  // of the means, whose window has the radius
  int nRadius = 0;
  int nIterations = 0;
  bool operator==(const PyramidLevelSettings&) const = default;
};
// The four levels of both kinds begin with the finest.
struct PyramidNoiseRemovalFields {
  Real<double> m_dStrength = 1;  // below 0.75 finer levels take over from coarser ones
  Real<double> m_dLumaScale;     // of thresholds and widths
  Real<double> m_dChromaScale;
  Real<double> m_dLumaBlend = 0.5;  // of the luma's blends and medians
  std::array<PyramidLevelSettings, 4> m_LumaLevels = {{
      {0.8, 200, 1, 0, 0, 3, 3},
      {0.8, 50, 0, 0, 0, 3, 3},
      {0.8, 12, 0, 0, 0, 3, 3},
      {0.8, 6, 0, 0, 0, 3, 3},
  }};
  std::array<PyramidLevelSettings, 4> m_ChromaLevels = {{
      {},
      {1, 0, 0, 0, 0.8, 2, 5},
      {1, 0, 0, 0, 0.4, 2, 5},
      {1, 0, 0, 0, 0.2, 2, 5},
  }};
  bool operator==(const PyramidNoiseRemovalFields&) const = default;
};
class CPyramidNoiseRemovalParams
    : public TFilterParams<CPyramidNoiseRemovalParams, PyramidNoiseRemovalFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct PyramidNLMDenoiseFields {
  Real<float> m_fScale = 1;  // of the image; noise is finer in a smaller one
  Real<float> m_fLuma;       // how much noise there is in the brightness, and in the colours
  Real<float> m_fLumaStrength = 1;
  Real<float> m_fColor;
  Real<float> m_fColorStrength = 1;
  int m_nShowLumaDetail = 0;  // the finest detail in place of the result
  int m_nShowColorDetail = 0;
  bool operator==(const PyramidNLMDenoiseFields&) const = default;
};
class CPyramidNLMDenoiseParams : public TFilterParams<CPyramidNLMDenoiseParams, PyramidNLMDenoiseFields> {
 public:
  using TFilterParams::TFilterParams;
};

// Numbers are for the step that applies the gain, or for the images of local extremes, which are kept while
// the first four of theirs stay as they are.
struct LCEFields {
  std::vector<Real<double>> m_vecCurve1;  // brightening: gains by the level of bright surroundings
  std::vector<Real<double>> m_vecCurve2;  // darkening: by that of dark ones; 256 each
  int m_nMinMax1 = 0;                     // how far bright surroundings reach
  int m_nMinMax2 = 0;                     // how far dark ones do
  int m_nApply1 = 67;                     // the share of a gain that each channel gets by itself, in per cent
  int m_nApply2 = 1;                      // logarithmic tones, without the curve table
  int m_nApply3 = 1;                      // tones along a sine, without it
  int m_nApply4 = 1;                      // through the curve table
  int m_nMinMax3 = 1;                     // a LocalLevelMode
  int m_nApply5 = 1;                      // darkening grows with the brightening, without the curve table
  int m_nMinMax4 = 2;                     // a LevelWeightModel
  int m_nApply6 = 0;                      // light in the dark, in per cent
  int m_nApply7 = 0;                      // S-curve, in per cent
  int m_nApply8 = 0;                      // clipped colours show red and green
  RECT m_rcParam = {};                    // the region; empty means all
  int m_nMinMax5 = 0;                     // surroundings over the whole range
  bool operator==(const LCEFields&) const = default;
};
class CLCEParams : public TFilterParams<CLCEParams, LCEFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct AddNoiseFields {
  int m_nDensity = 100;         // of 1024 pixels
  int m_nAmplitude = 200;       // in levels, up and down
  bool m_bTint = false;         // more of m_clrTint
  bool m_bUseKeyColor = false;  // less noise the further a pixel is from m_clrKey
  bool m_bMonochrome = true;
  COLORREF m_clrTint = 0;
  COLORREF m_clrKey = 0;
  int m_nSeed = 97;
  bool operator==(const AddNoiseFields&) const = default;
};
class CAddNoiseParams : public TFilterParams<CAddNoiseParams, AddNoiseFields> {
 public:
  using TFilterParams::TFilterParams;
};

struct MedianFields {
  int m_nPattern = 0;  // which neighbours count; 0: all eight
  bool operator==(const MedianFields&) const = default;
};
class CMedianParams : public TFilterParams<CMedianParams, MedianFields> {
 public:
  using TFilterParams::TFilterParams;
};

class CDespeckleParams : public TFilterParams<CDespeckleParams, NumberedFields<>> {};
class CWaveletParams : public TFilterParams<CWaveletParams, NumberedFields<1, 0>> {};
class CHybridMedianNoiseRemovalForRawProcessorParams
    : public TFilterParams<CHybridMedianNoiseRemovalForRawProcessorParams, NumberedFields<0, 0, 0>> {};

struct ClarityFilterFields {
  Real<double> m_dParam1;
  int m_nParam2 = 50;
  bool operator==(const ClarityFilterFields&) const = default;
};
class CClarityFilterParams : public TFilterParams<CClarityFilterParams, ClarityFilterFields> {};

struct HybridMedianNoiseRemovalFields {
  int m_nParam1 = 0;
  Real<double> m_dParam2;
  Real<double> m_dParam3;
  int m_nParam4 = 0;
  bool operator==(const HybridMedianNoiseRemovalFields&) const = default;
};
class CHybridMedianNoiseRemovalParams
    : public TFilterParams<CHybridMedianNoiseRemovalParams, HybridMedianNoiseRemovalFields> {};

struct LCEOldFields {
  std::vector<Real<double>> m_vecParam1;
  std::vector<Real<double>> m_vecParam2;
  int m_nParam3 = 0;
  int m_nParam4 = 0;
  int m_nParam5 = 0;
  int m_nParam6 = 0;
  int m_nParam7 = 0;
  int m_nParam8 = 0;
  bool operator==(const LCEOldFields&) const = default;
};
class CLCEOldParams : public TFilterParams<CLCEOldParams, LCEOldFields> {};
