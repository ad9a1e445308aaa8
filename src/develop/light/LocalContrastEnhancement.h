// Light where a picture is dark and depth where it is bright, without a loss of contrast: gains go by the
// levels around each pixel.
#pragma once

#include <array>
#include <memory>

#include "develop/light/LocalContrastGains.h"
#include "develop/light/LocalMinMax.h"
#include "filters/framework/FilterOf.h"
#include "filters/framework/params/DetailParams.h"

// How many pixels there are of each level (the column) in surroundings of each level (the row).
using LevelHistogram = std::array<uint32_t, 256 * 256>;

class CLocalContrastEnhancement : public TFilter<CLocalContrastEnhancement, CLCEParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .formats = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64}, .directGreys = true};

  // Makes the two images of a picture's dark and bright levels, the costliest part, unless they are there.
  // The key is the picture's name, two numbers that its callers choose; without one, a picture of the same
  // size counts as the same. False when it fails or is stopped, and then there are none.
  bool PrepareMinMaxDIBs(const CDIBHandle& source, const LocalMinMaxSettings& settings,
                         bool normalize = false, const Progress& progress = {}, const SIZE* key = nullptr);
  void ClearMinMaxDIBs();
  CDIBHandle GetMinDIB() const { return m_levels.min; }
  CDIBHandle GetMaxDIB() const { return m_levels.max; }
  // Hands them over. False when one is missing.
  bool TakeMinMaxDIBs(CDIBHandle& min, CDIBHandle& max);
  // y counts from the top. False in column 0 and row 0, outside, and without the images.
  bool GetLevelsAt(int x, int y, int* maxLevel, int* minLevel) const;
  // With false the images go, and from then on each request makes new ones. A run of the filter takes those
  // that are there only while this is on.
  void EnableCache(bool enable) override;

  // Counts the picture's levels against the two images. False when they don't fit.
  bool CreateMinMaxHistograms(const CDIBHandle& source, const char16_t* tuningFile = kTuningFile);
  void SetCreateHistograms(bool create) { m_createsHistograms = create; }  // whenever new images are made
  const LevelHistogram* GetBlackLevelHistogram() const { return m_blackLevels.get(); }  // null until counted
  const LevelHistogram* GetWhiteLevelHistogram() const { return m_whiteLevels.get(); }
  const std::array<uint32_t, 256>& GetLuminanceHistogram() const { return m_luminance; }
  // Counts the levels of the last result: of greys, and of 64-bit pictures that didn't go through the curve
  // table.
  void SetCollectOutputHistogram(bool collect) { m_collectsOutput = collect; }
  const std::array<uint32_t, 256>& GetOutputHistogram() const { return m_outputLevels; }

  static std::unique_ptr<LocalCurveTable> CreateCurveLUT(std::span<const double> brightening, bool is16Bit) {
    return MakeLocalCurveTable(brightening, is16Bit);
  }

  // The settings' region.
  SIZE GetOutputSize(const CDIBHandle& source, const CFilterParams* params) const override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;

 private:
  bool CreateMinMaxDIBs(const CDIBHandle& source, const LocalMinMaxSettings& settings, bool normalize,
                        const Progress& progress);
  bool ApplyFilter(const CDIB& source, const CDIB& output, const RECT& region, const CLCEParams& params,
                   const Progress& progress);

  LocalMinMax m_levels;
  LocalMinMaxSettings m_settings;  // of those images
  SIZE m_key = {};                 // 0, 0 without one
  bool m_keepsLevels = true;
  std::unique_ptr<LevelHistogram> m_blackLevels, m_whiteLevels;
  std::array<uint32_t, 256> m_luminance = {}, m_outputLevels = {};
  bool m_createsHistograms = false, m_collectsOutput = false;
};
