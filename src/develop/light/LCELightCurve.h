// How much light local contrast gives and takes at each level.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

class CDIBHandle;

class CLCELightCurve {
 public:
  using Curve = std::array<double, 256>;  // the gain of each level, from 1 on

  // Its limits and widths can come from a file; null names the usual one.
  explicit CLCELightCurve(const char16_t* tuningFile = nullptr);
  virtual ~CLCELightCurve() = default;

  // Called last by everything that has changed a curve or a histogram.
  virtual void OnCurveChanged() {}

  // How bright pixels clip: 0 as the gain says, else as the tone curve of local contrast has it.
  void SetClippingModel(int model) { m_clippingModel = model; }

  void GetBrighteningCurve(Curve& out) const { out = m_brightening.curve; }
  void GetDarkeningCurve(Curve& out) const { out = m_darkening.curve; }
  void SetBrighteningCurve(const Curve& curve) { Set(m_brightening, curve); }
  void SetDarkeningCurve(const Curve& curve) { Set(m_darkening, curve); }
  void ResetBrighteningCurve() { Set(m_brightening, kFlat); }
  void ResetDarkeningCurve() { Set(m_darkening, kFlat); }
  // Edits start from the curves that were saved, until these are discarded.
  void SaveCurves();
  void DiscardSavedCurves() { m_hasSaved = false; }

  // So many pixels for each level of the local maximum, or minimum, and of the pixel itself: 256 rows of 256.
  // Null keeps what is there.
  void SetHistograms(const uint32_t* brightening, const uint32_t* darkening);

  // By how many levels a curve whose gains are scaled pushes pixels over the end, all together. Null: the
  // object's own curve. 0 without a histogram.
  uint32_t CountBrighteningClipMass(const Curve* curve, double scale) const;
  uint32_t CountDarkeningClipMass(const Curve* curve, double scale) const;
  // That mass as a share of the pixels; -1 without a histogram.
  double GetBrighteningClipFraction() const { return GetClipFraction(m_brightening); }
  double GetDarkeningClipFraction() const { return GetClipFraction(m_darkening); }
  // The scale at which it is that share; 0 without a histogram.
  double GetBrighteningCompression(const Curve* curve, double fraction) const {
    return FindCompression(m_brightening, curve ? *curve : m_brightening.curve, fraction);
  }
  double GetDarkeningCompression(const Curve* curve, double fraction) const {
    return FindCompression(m_darkening, curve ? *curve : m_darkening.curve, fraction);
  }
  // 1 divided by that scale of the object's own curve, or 0.
  double GetBrighteningCompressionInverse(double fraction) const {
    return Invert(GetBrighteningCompression(nullptr, fraction));
  }
  double GetDarkeningCompressionInverse(double fraction) const {
    return Invert(GetDarkeningCompression(nullptr, fraction));
  }

  // Scales a curve so that this share clips, if it may get stronger or weaker.
  void CompressBrighteningCurve(bool allowIncrease, bool allowDecrease, double fraction, double factor) {
    Compress(m_brightening, allowIncrease, allowDecrease, fraction, factor);
  }
  void CompressDarkeningCurve(bool allowIncrease, bool allowDecrease, double fraction, double factor) {
    Compress(m_darkening, allowIncrease, allowDecrease, fraction, factor);
  }
  void ScaleCurves(bool brightening, bool darkening, double scale);

  // What becomes of a pixel's level, with the gains of these two levels.
  int ApplyCurves(int brighteningIndex, int darkeningIndex, int level) const;

  // In LightCurveShapes.cpp: curves from a parameter, scaled so that a share of the pixels clips, and then by
  // a factor. `Build` fills a curve of the caller's, `Create` the object's own; both are false, and the curve
  // stays, without a histogram of that side.

  // Gains that rise towards the dark, or the light, end as a power of the distance from the other one.
  bool BuildPowerBrighteningCurve(double power, double fraction, double scale, Curve& out) const {
    return BuildPower(m_brightening, power, fraction, scale, out);
  }
  bool BuildPowerDarkeningCurve(double power, double fraction, double scale, Curve& out) const {
    return BuildPower(m_darkening, power, fraction, scale, out);
  }
  bool CreatePowerBrighteningCurve(double power, double fraction, double scale) {
    return Changed(BuildPower(m_brightening, power, fraction, scale, m_brightening.curve));
  }
  bool CreatePowerDarkeningCurve(double power, double fraction, double scale) {
    return Changed(BuildPower(m_darkening, power, fraction, scale, m_darkening.curve));
  }

  // Bells with a flat top towards that end, from which they draw back as the place goes from 0 to 1.
  bool BuildFTGBrighteningCurve(double place, double fraction, double scale, double sigma, bool flatTop,
                                Curve& out) const {
    return BuildFlatTop(m_brightening, place, fraction, scale, sigma, flatTop, out);
  }
  bool BuildFTGDarkeningCurve(double place, double fraction, double scale, double sigma, bool flatTop,
                              Curve& out) const {
    return BuildFlatTop(m_darkening, place, fraction, scale, sigma, flatTop, out);
  }
  bool CreateFTGBrighteningCurve(double place, double fraction, double scale) {
    return CreateFlatTop(m_brightening, place, fraction, scale);
  }
  bool CreateFTGDarkeningCurve(double place, double fraction, double scale) {
    return CreateFlatTop(m_darkening, place, fraction, scale);
  }

  // The upper edge of several such bells, whose places go from 0 to `width`.
  bool BuildMOGBrighteningCurve(double width, double sigma, double fraction, double scale, bool flatTop,
                                Curve& out) const {
    return BuildEnvelope(m_brightening, width, sigma, fraction, scale, flatTop, out);
  }
  bool BuildMOGDarkeningCurve(double width, double sigma, double fraction, double scale, bool flatTop,
                              Curve& out) const {
    return BuildEnvelope(m_darkening, width, sigma, fraction, scale, flatTop, out);
  }
  bool CreateMOGBrighteningCurve(double width, double fraction, double scale) {
    return CreateEnvelope(m_brightening, width, fraction, scale);
  }
  bool CreateMOGDarkeningCurve(double width, double fraction, double scale) {
    return CreateEnvelope(m_darkening, width, fraction, scale);
  }

  // The smallest parameter, in hundredths, that gives the level most of the gain which any of them gives it.
  // -1 without a histogram.
  double FindPowerBrighteningParameter(int level, double fraction, double scale) const {
    return FindPower(m_brightening, level, fraction, scale);
  }
  double FindPowerDarkeningParameter(int level, double fraction, double scale) const {
    return FindPower(m_darkening, level, fraction, scale);
  }
  double FindFTGBrighteningParameter(int level, double fraction, double scale) const {
    return FindFlatTop(m_brightening, m_brightening.sigma, level, fraction, scale);
  }
  double FindFTGDarkeningParameter(int level, double fraction, double scale) const {
    return FindFlatTop(m_darkening, m_darkening.sigma, level, fraction, scale);
  }
  double FindMOGBrighteningParameter(int level, double fraction, double scale) const {
    return FindFlatTop(m_brightening, m_brightening.envelopeSigma, level, fraction, scale);
  }
  double FindMOGDarkeningParameter(int level, double fraction, double scale) const {
    return FindFlatTop(m_darkening, m_darkening.envelopeSigma, level, fraction, scale);
  }

  // Both curves from how much light shadows, midtones and highlights are to get, or to lose below 0.
  bool CreateCurvesFromAmounts(double low, double middle, double high);
  // What the picture suggests for that; false without its first histogram. Null is passed over.
  bool GetAutomaticAmounts(double* low, double* middle, double* high) const;
  bool GetAutomaticAmountsAtLevels(int darkLevel, int middleLevel, double* low, double* middle,
                                   double* high) const;

  // In LightMeasures.cpp: what pictures themselves tell. False, or 0, for formats that the measure doesn't
  // know.
  struct ZoneLuminance {
    double average = 0, darkest = 0, brightest = 0, centre = 0;  // of three by three zones, from 0 to 1
  };
  static bool MeasureZoneLuminance8(const CDIBHandle& image, ZoneLuminance& zones);
  static bool MeasureZoneLuminance16(const CDIBHandle& image, ZoneLuminance& zones);
  // Near 1 for a picture that is dark, or has a dark middle.
  static double GetImageBrighteningEstimate(const CDIBHandle& image);
  // How dark and how bright two pictures of one byte a pixel are around their middle.
  static bool GetCentreWeightedLevels(const CDIBHandle& a, const CDIBHandle& b, double* dark, double* bright);

  // In LightCurveBands.cpp: curves as a sum of bells that lie evenly over the levels.

  // Gains of 1 add the side's largest gain, times the factor.
  void SumBrighteningBands(int bands, const double* gains, double factor, Curve& out) const {
    SumBands(m_brightening, bands, gains, factor, out);
  }
  void SumDarkeningBands(int bands, const double* gains, double factor, Curve& out) const {
    SumBands(m_darkening, bands, gains, factor, out);
  }
  bool SetBrighteningBands(int bands, const double* gains) { return SetBands(m_brightening, bands, gains); }
  bool SetDarkeningBands(int bands, const double* gains) { return SetBands(m_darkening, bands, gains); }
  // Gains with which this share clips. They are kept for that number of bands until there is another
  // histogram. From 1 to 256 bands; false for others, and without a histogram.
  bool FitBrighteningBandGains(double fraction, int bands, double* gains) {
    return FitBandGains(m_brightening, fraction, bands, gains);
  }
  bool FitDarkeningBandGains(double fraction, int bands, double* gains) {
    return FitBandGains(m_darkening, fraction, bands, gains);
  }
  // The same, held down to the scaled gain of the first band. The gains that come of it go out unless null.
  bool BuildBandBrighteningCurve(double scale, double fraction, double factor, int bands, double* outGains,
                                 Curve& out) {
    return BuildBands(m_brightening, scale, fraction, factor, bands, outGains, out);
  }
  bool BuildBandDarkeningCurve(double scale, double fraction, double factor, int bands, double* outGains,
                               Curve& out) {
    return BuildBands(m_darkening, scale, fraction, factor, bands, outGains, out);
  }
  bool CreateBandBrighteningCurve(double scale, double fraction, double factor, int bands, double* outGains) {
    return CreateBands(m_brightening, scale, fraction, factor, bands, outGains);
  }
  bool CreateBandDarkeningCurve(double scale, double fraction, double factor, int bands, double* outGains) {
    return CreateBands(m_darkening, scale, fraction, factor, bands, outGains);
  }
  // The share of the side's largest gain that such a curve gives the level; 0 when there is none.
  double GetBandBrighteningGainAtLevel(int bands, int level) {
    return GetBandGainAtLevel(m_brightening, bands, level);
  }
  double GetBandDarkeningGainAtLevel(int bands, int level) {
    return GetBandGainAtLevel(m_darkening, bands, level);
  }
  bool CreateBandBrighteningCurveForLevel(int level, double fraction, double factor, int bands,
                                          double* outGains) {
    return CreateBandsForLevel(m_brightening, level, fraction, factor, bands, outGains);
  }
  bool CreateBandDarkeningCurveForLevel(int level, double fraction, double factor, int bands,
                                        double* outGains) {
    return CreateBandsForLevel(m_darkening, level, fraction, factor, bands, outGains);
  }
  bool CreateAutomaticCurves(double amount);
  // The gain at the level around which the picture lies.
  double GetAutomaticBrighteningCompression();
  double GetAutomaticDarkeningCompression();

  // Adds a bell for each band to both curves: an amount of 1 reaches the gain. With a mode other than 0 the
  // amounts are first found by the picture, and curves start flat; -1 only finds them.
  void CreateCurvesFromBands(int bands, double* brighteningAmounts, double* darkeningAmounts, int mode,
                             double sigma, double brighteningGain, double darkeningGain);

  // Edits at single levels, from 0 to 255; with others nothing changes.
  void AdjustCurvesAtLevels(int brighteningLevel, int brighteningAmount, int darkeningLevel,
                            int darkeningAmount, double sigma);
  void AddLevelAdjustments(int count, const int* brighteningLevels, const double* brighteningAmounts,
                           const int* darkeningLevels, const double* darkeningAmounts, double sigma);
  // Amounts of 1 let these shares clip.
  void AddFittedLevelAdjustments(int count, const int* brighteningLevels, const double* brighteningAmounts,
                                 const int* darkeningLevels, const double* darkeningAmounts, double sigma,
                                 double brighteningFraction, double darkeningFraction);
  // The amounts with which all of them together do.
  void GetAutomaticLevelAdjustments(int count, const int* brighteningLevels, double* outBrightening,
                                    const int* darkeningLevels, double* outDarkening, double sigma,
                                    double brighteningFraction, double darkeningFraction) const;
  bool ModifyBrighteningCurve(int level, double fraction) { return Modify(m_brightening, level, fraction); }
  bool ModifyDarkeningCurve(int level, double fraction) { return Modify(m_darkening, level, fraction); }
  static double BrighteningLevelWeight(double amount, int level) { return (256.0 - level) * amount / 128; }
  static double DarkeningLevelWeight(double amount, int level) { return level * amount / 128; }

  // Scales the gains above 1, up to a limit unless it is below 1.
  static void CompressCurve(Curve& curve, double scale, double maxGain);

  // A bell around `center`, of this height above `base`, over the levels; with a flat side it doesn't fall
  // off there.
  static Curve MakeLevelGaussian(double center, double base, double height, double sigma) {
    return MakeFlatTopLevelGaussian(center, base, height, sigma, false, false);
  }
  static Curve MakeFlatTopLevelGaussian(double center, double base, double height, double sigma,
                                        bool flatBelow, bool flatAbove);
  // The same over entries that run from 0 to 1.
  static void MakeGaussianCurve(double center, double base, double height, double sigma, bool flatBelow,
                                bool flatAbove, std::span<double> curve);

 private:
  static constexpr Curve kFlat = [] {
    Curve flat;
    flat.fill(1);
    return flat;
  }();

  // Brightening and darkening are alike but for the end at which pixels clip.
  struct Side {
    const bool isBright;
    double maxGain = 1, maxBump = 0;
    double sigma = 0, envelopeSigma = 0, offset = 0;
    double percentile = 0, levelPercent = 0;

    Curve curve = kFlat, saved = kFlat;
    std::vector<uint32_t> histogram;  // none yet
    std::vector<uint64_t> masses;     // [row][columns that clip, 0 to 256]
    std::array<uint64_t, 256> rowTotals = {};
    Curve bandGains = {};
    int bandCount = 0;  // for which there are gains
  };

  void Set(Side& side, const Curve& curve) {
    side.curve = curve;
    OnCurveChanged();
  }
  bool Changed(bool isChange) {
    if (isChange) OnCurveChanged();
    return isChange;
  }
  void RestoreSaved();

  int CountClippedColumns(const Side& side, double gain) const;
  uint64_t CountClipMass(const Side& side, const Curve& curve, double scale) const;
  double GetClipFraction(const Side& side) const;
  double FindCompression(const Side& side, const Curve& curve, double fraction) const;
  void Compress(Side& side, bool allowIncrease, bool allowDecrease, double fraction, double factor);
  static double Invert(double scale) { return scale == 0 ? 0 : 1 / scale; }

  void Fit(const Side& side, double fraction, double scale, Curve& curve) const;
  static Curve MakePowerCurve(const Side& side, double power);
  static Curve MakeFlatTopCurve(const Side& side, double place, double sigma, bool flatTop);
  bool BuildPower(const Side& side, double power, double fraction, double scale, Curve& out) const;
  bool BuildFlatTop(const Side& side, double place, double fraction, double scale, double sigma, bool flatTop,
                    Curve& out) const;
  bool BuildEnvelope(const Side& side, double width, double sigma, double fraction, double scale,
                     bool flatTop, Curve& out) const;
  bool CreateFlatTop(Side& side, double place, double fraction, double scale) {
    return Changed(BuildFlatTop(side, place, fraction, scale, side.sigma, true, side.curve));
  }
  bool CreateEnvelope(Side& side, double width, double fraction, double scale) {
    return Changed(BuildEnvelope(side, width, side.envelopeSigma, fraction, scale, true, side.curve));
  }
  template <class Make>
  double FindParameter(const Side& side, int level, double fraction, double scale, const Make& make) const;
  double FindPower(const Side& side, int level, double fraction, double scale) const;
  double FindFlatTop(const Side& side, double sigma, int level, double fraction, double scale) const;

  static void SumBands(const Side& side, int bands, const double* gains, double factor, Curve& out);
  template <class Use>
  static void WalkBands(const Side& side, int bands, const Use& use);
  bool FitBands(Side& side, double fraction, int bands);
  bool FitBandGains(Side& side, double fraction, int bands, double* gains);
  bool BuildBands(Side& side, double scale, double fraction, double factor, int bands, double* outGains,
                  Curve& out);
  bool CreateBands(Side& side, double scale, double fraction, double factor, int bands, double* outGains);
  double GetBandGainAtLevel(Side& side, int bands, int level);
  bool CreateBandsForLevel(Side& side, int level, double fraction, double factor, int bands,
                           double* outGains);
  bool SetBands(Side& side, int bands, const double* gains);
  int FindPercentile(const Side& side) const;
  bool Modify(Side& side, int level, double fraction);

  Side m_brightening = {.isBright = true}, m_darkening = {.isBright = false};
  double m_modifySigma;
  int m_envelopeMembers;
  bool m_hasSaved = false;
  uint64_t m_pixelCount = 0;  // of the histogram that came last
  int m_clippingModel = 0;
};
