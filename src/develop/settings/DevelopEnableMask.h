// Which groups of settings a document holds, or an operation is about.
#pragma once

#include <array>
#include <cstdint>

// The values index both m_flags and kBits, so a new flag belongs before kDevelopFlagCount and
// needs a bit at the same place in kBits. Reordering one without the other changes what stored
// masks mean.
enum DevelopFlag {
  // Exposure goes value by value.
  kTreatmentFlag,
  kExposureFlag,
  kHighlightRecoveryFlag,
  kContrastFlag,
  kFillLightFlag,
  kSaturationFlag,
  kVibranceFlag,
  kWhiteBalanceFlag,
  kColorProfileFlag,
  kToneCurvesFlag,
  kBrightnessContrastCurvesFlag,
  kLightingFlag,
  kSharpeningFlag,
  kNoiseReductionFlag,
  kChromaticAberrationFlag,
  kLensDistortionFlag,
  kRotationFlag,
  kPerspectiveFlag,
  kVignetteFlag,
  kCropFlag,
  kAdvancedHSLFlag,
  kAdvancedBlackAndWhiteFlag,
  kSplitToneFlag,
  kRedEyeFlag,
  kClarityFlag,  // a value of exposure, too
  kTuningBrushesFlag,
  kTuningGradientsFlag,
  kTuningRadialGradientsFlag,
  kDetailBrushesFlag,
  kDetailGradientsFlag,
  kDetailRadialGradientsFlag,
  kPostCropVignetteFlag,
  kSoftFocusFlag,
  kStyleFlag,
  kCloneHealFlag,
  kDevelopFlagCount
};

class DevelopEnableMask {
 public:
  explicit DevelopEnableMask(int value = 1) { SetAll(value); }

  int& operator[](DevelopFlag flag) { return m_flags[flag]; }
  int operator[](DevelopFlag flag) const { return m_flags[flag]; }
  // Compares the plain numbers: flags of 1 and 2 differ here, though both store the same bit.
  bool operator==(const DevelopEnableMask&) const = default;

  void SetAll(int value) { m_flags.fill(value); }

  // The stored form, in which some bits carry no flag.
  uint64_t ToBits() const;
  void FromBits(uint64_t bits);

  // The detour through bits leaves each flag at 0 or 1, whatever nonzero number it held.
  void And(const DevelopEnableMask& other) { FromBits(ToBits() & other.ToBits()); }
  void Or(const DevelopEnableMask& other) { FromBits(ToBits() | other.ToBits()); }
  void Xor(const DevelopEnableMask& other) { FromBits(ToBits() ^ other.ToBits()); }
  // The inversion also sets the bits without a flag, but FromBits ignores them.
  void Invert() { FromBits(~ToBits()); }

  void ClearRedEye() { m_flags[kRedEyeFlag] = 0; }
  void SetGeometry();

 private:
  std::array<int, kDevelopFlagCount> m_flags;
};
