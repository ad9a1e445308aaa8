// The light curves as bands and bells over the levels, whose strength goes by the picture or by hand.
#include <algorithm>
#include <cmath>

#include "develop/light/LCELightCurve.h"
#include "foundation/system/DebugOutput.h"

namespace {

using Curve = CLCELightCurve::Curve;

// BuildBands holds one gain per band in a Curve, which has 256 entries, so more bands would run
// past its end.
constexpr int kMostBands = 256;

// Bands lie evenly over the levels.
double GetBandCenter(int band, int bands) { return bands > 1 ? band * 255.0 / (bands - 1) : 127.5; }

// Rests on 1 and rises by 1 to 2 at its middle, so that bump - 1 is a weight from 0 to 1.
Curve MakeBump(double center, double sigma) { return CLCELightCurve::MakeLevelGaussian(center, 1, 1, sigma); }

// A NaN fails the comparison and becomes 1 too, whereas std::max(gain, 1.0) would let it through.
double NotBelowOne(double gain) { return gain > 1 ? gain : 1; }

// Adds what the bump has above 1. No gain ends below 1.
void AddBump(Curve& curve, const Curve& bump, double factor) {
  for (int i = 0; i < 256; ++i) curve[i] = NotBelowOne(curve[i] + (bump[i] - 1) * factor);
}

bool IsLevel(int level) { return level >= 0 && level < 256; }
// A negative count is taken as an empty list and passes; the callers' loops then do nothing.
bool AreLevels(int count, const int* levels) {
  return std::all_of(levels, levels + std::max(count, 0), IsLevel);
}

// A gain of 1 leaves a divisor gain - 1 of 0; the amount is then 0 rather than infinite or NaN.
double Divide(double a, double b) { return b == 0 ? 0 : a / b; }

}  // namespace

// The gains are shares of side.maxGain: 0.5 with a maxGain of 4 and a factor of 1 makes a bell 2
// high on top of the flat 1. Five bands stand 63.75 levels apart with a sigma of 30, so
// neighbouring bells overlap and add up. No bands leave the flat curve.
void CLCELightCurve::SumBands(const Side& side, int bands, const double* gains, double factor, Curve& out) {
  out = kFlat;
  for (int b = 0; b < bands; ++b) {
    const double height = gains[b] * side.maxGain * factor;
    const Curve bell = MakeLevelGaussian(GetBandCenter(b, bands), 0, height, 150.0 / bands);
    for (int i = 0; i < 256; ++i) out[i] += bell[i];
  }
}

// The gains never rise on the way from the end that the side is for.
template <class Use>
void CLCELightCurve::WalkBands(const Side& side, int bands, const Use& use) {
  // Callers carry a running minimum from band to band, so the order matters: of 5 bands a bright
  // side takes 0 to 4, the other 4 to 0.
  for (int b = 0; b < bands; ++b) use(side.isBright ? b : bands - 1 - b);
}

// Finds the strength of each band alone, then scales all of them together until their sum fits the
// fraction. The result stays in the side and is reused while the number of bands is the same.
bool CLCELightCurve::FitBands(Side& side, double fraction, int bands) {
  if (side.histogram.empty() || bands < 1 || bands > kMostBands) return false;
  if (side.bandCount == bands) return true;
  // Marks the gains as missing while they are being overwritten; the count is set again only once
  // they are complete.
  side.bandCount = 0;
  for (int b = 0; b < bands; ++b) {
    const Curve bump = MakeBump(GetBandCenter(b, bands), 150.0 / bands);
    // A bright side tries each band with the whole fraction, the other splits it: 0.01 over 5
    // bands is 0.002 each.
    const double share = side.isBright ? fraction : fraction / bands;
    side.bandGains[b] = FindCompression(side, bump, share) / side.maxGain;
  }
  // The limits below make the sum respond unevenly to a scale, so it is measured anew each round.
  // It ends within 0.1 percent of the goal, or after ten rounds with what has been reached.
  for (int round = 0; round < 10; ++round) {
    Curve curve;
    SumBands(side, bands, side.bandGains.data(), 1, curve);
    const double scale = FindCompression(side, curve, fraction);
    if (scale > 0.999 && scale < 1.001) break;
    double most = 1;
    // Starting from 1, no band gets more than the whole maxGain or more than the band before it.
    // With a scale of 2 the gains 0.3, 0.4 and 0.1 become 0.6, 0.6 and 0.2.
    WalkBands(side, bands,
              [&](int b) { side.bandGains[b] = most = std::min(most, scale * side.bandGains[b]); });
  }
  side.bandCount = bands;
  return true;
}

bool CLCELightCurve::FitBandGains(Side& side, double fraction, int bands, double* gains) {
  if (!FitBands(side, fraction, bands)) return false;
  std::copy_n(side.bandGains.begin(), bands, gains);
  return true;
}

// The scale doesn't shrink all bands alike but caps them at a share of the first one's gain. The
// factor goes into the curve only, not into outGains.
bool CLCELightCurve::BuildBands(Side& side, double scale, double fraction, double factor, int bands,
                                double* outGains, Curve& out) {
  if (!FitBands(side, fraction, bands)) return false;
  // Works on a copy, so that the fitted gains in the side remain for other scales.
  Curve gains = side.bandGains;
  // With gains of 0.8, 0.5 and 0.2 a scale of 0.5 sets the cap to 0.4 and gives 0.4, 0.4 and 0.2.
  // A scale above 1 raises nothing.
  double most = scale * gains[side.isBright ? 0 : bands - 1];
  WalkBands(side, bands, [&](int b) { gains[b] = most = std::min(most, gains[b]); });
  if (outGains) std::copy_n(gains.begin(), bands, outGains);
  SumBands(side, bands, gains.data(), factor, out);
  return true;
}

bool CLCELightCurve::CreateBands(Side& side, double scale, double fraction, double factor, int bands,
                                 double* outGains) {
  return Changed(BuildBands(side, scale, fraction, factor, bands, outGains, side.curve));
}

// Tells what the fitted curve adds at the level, as a share of maxGain. A result of 0 also stands
// for a bad level or a failed fit.
double CLCELightCurve::GetBandGainAtLevel(Side& side, int bands, int level) {
  Curve curve;
  if (!IsLevel(level) || !BuildBands(side, 1, 0.01, 1, bands, nullptr, curve)) return 0;
  return (curve[level] - 1) / side.maxGain;
}

bool CLCELightCurve::CreateBandsForLevel(Side& side, int level, double fraction, double factor, int bands,
                                         double* outGains) {
  // The share found at the level serves as the scale, and so as the cap on the bands.
  return IsLevel(level) &&
         CreateBands(side, GetBandGainAtLevel(side, bands, level), fraction, factor, bands, outGains);
}

// Takes the gains as they are, again as shares of maxGain, without a fit and without touching the
// kept ones. With 0 bands the curve becomes flat.
bool CLCELightCurve::SetBands(Side& side, int bands, const double* gains) {
  if (bands < 0 || bands > kMostBands) return false;
  SumBands(side, bands, gains, 1, side.curve);
  OnCurveChanged();
  return true;
}

// A side without a histogram keeps its curve, as BuildBands gives up before it writes.
bool CLCELightCurve::CreateAutomaticCurves(double amount) {
  CreateBands(m_brightening, amount, 0.01, 1, 5, nullptr);
  // The single band is a wide bell around 127.5 with a sigma of 150. Its scale stops at 0.5, which
  // an amount of 1.25 reaches.
  CreateBands(m_darkening, std::min(0.4 * amount, 0.5), 0.01, 1, 1, nullptr);
  OnCurveChanged();
  return true;
}

// The level below, or above, which that share of the pixels' surroundings lies.
int CLCELightCurve::FindPercentile(const Side& side) const {
  // Doubled because the totals of both sides are added up below: 1000 pixels and a percentile of 5
  // allow 100 entries to be passed over.
  double rest = 2 * std::trunc(static_cast<double>(m_pixelCount) * side.percentile * 0.01 + 0.5);
  for (int i = 0; i < 256; ++i) {
    const int level = side.isBright ? i : 255 - i;
    rest -= static_cast<double>(m_brightening.rowTotals[level] + m_darkening.rowTotals[level]);
    if (rest < 0) return level;
  }
  // Reached when the totals never exceed the allowance, as without pixels; the end where the walk
  // began is taken.
  return side.isBright ? 0 : 255;
}

double CLCELightCurve::GetAutomaticBrighteningCompression() {
  if (m_brightening.histogram.empty()) return 0;
  const int level = FindPercentile(m_brightening);
  DebugPrintf(u"CLCELightCurve::GetAutomaticBrighteningCompression : %d", level);
  // Fits seven bands on the way, which replaces gains kept for another number of bands.
  return GetBandGainAtLevel(m_brightening, 7, level);
}
double CLCELightCurve::GetAutomaticDarkeningCompression() {
  if (m_darkening.histogram.empty()) return 0;
  const int level = FindPercentile(m_darkening);
  DebugPrintf(u"CLCELightCurve::GetAutomaticDarkeningCompression : %d", level);
  return GetBandGainAtLevel(m_darkening, 7, level);
}

// Lets repeated adjustments start from the same curves instead of piling up. Without saved curves
// they build on the current ones.
void CLCELightCurve::RestoreSaved() {
  if (!m_hasSaved) return;
  m_brightening.curve = m_brightening.saved, m_darkening.curve = m_darkening.saved;
}

// In mode 0 the amounts are input and go on top of the saved curves. In other modes they are
// computed from the picture and written to the caller's arrays, and the curves start anew; mode -1
// stops after the amounts and leaves the curves alone.
void CLCELightCurve::CreateCurvesFromBands(int bands, double* brighteningAmounts, double* darkeningAmounts,
                                           int mode, double sigma, double brighteningGain,
                                           double darkeningGain) {
  // A sigma of 0 asks for the width that goes with the number of bands, 30 for 5 bands.
  if (sigma == 0) sigma = 150.0 / bands;
  if (mode != 0) {
    for (int b = 0; b < bands; ++b) {
      const double center = GetBandCenter(b, bands);
      auto fit = [&](const Side& side, double width, double gain) {
        // An amount of 1 stands for the full gain. If the picture allows a strength of 1 and the
        // gain is 3, the amount is 1 / 2 = 0.5, and the bump added below is again 2 * 0.5 = 1
        // high.
        return std::min(1.0, Divide(FindCompression(side, MakeBump(center, width), 0.001), gain - 1));
      };
      brighteningAmounts[b] = fit(m_brightening, sigma, brighteningGain);
      darkeningAmounts[b] = fit(m_darkening, 2 * sigma, darkeningGain);
    }
    if (mode == -1) return;
    ResetBrighteningCurve();
    ResetDarkeningCurve();
  } else {
    RestoreSaved();
  }
  for (int b = 0; b < bands; ++b) {
    const Curve bump = MakeBump(GetBandCenter(b, bands), sigma);
    AddBump(m_brightening.curve, bump, (brighteningGain - 1) * brighteningAmounts[b]);
    AddBump(m_darkening.curve, bump, (darkeningGain - 1) * darkeningAmounts[b]);
  }
  OnCurveChanged();
}

void CLCELightCurve::AdjustCurvesAtLevels(int brighteningLevel, int brighteningAmount, int darkeningLevel,
                                          int darkeningAmount, double sigma) {
  // An amount of 4000 counts as 1 before it is weighted by its level. The weights are taken before
  // AddLevelAdjustments goes back to the saved curves.
  const double heights[] = {BrighteningLevelWeight(brighteningAmount * 0.00025, brighteningLevel),
                            DarkeningLevelWeight(darkeningAmount * 0.00025, darkeningLevel)};
  AddLevelAdjustments(1, &brighteningLevel, &heights[0], &darkeningLevel, &heights[1], sigma);
}

void CLCELightCurve::AddLevelAdjustments(int count, const int* brighteningLevels,
                                         const double* brighteningAmounts, const int* darkeningLevels,
                                         const double* darkeningAmounts, double sigma) {
  // Checked before anything changes, so one level out of range cancels the whole call.
  if (!AreLevels(count, brighteningLevels) || !AreLevels(count, darkeningLevels)) return;
  RestoreSaved();
  // Where the curve is 1.4, an amount of -1 is held at -0.4, so that the middle lands on 1.
  auto add = [&](Curve& curve, int level, double amount) {
    // At most down to 1 at its middle.
    const Curve bell = MakeLevelGaussian(level, 0, std::max(amount, 1 - curve[level]), sigma);
    for (int i = 0; i < 256; ++i) curve[i] += bell[i];
  };
  for (int j = 0; j < count; ++j) {
    add(m_brightening.curve, brighteningLevels[j], brighteningAmounts[j]);
    add(m_darkening.curve, darkeningLevels[j], darkeningAmounts[j]);
  }
  // The flanks of a lowering bell can still sink below 1 where the curve is lower than at the
  // middle. Clamping waits until all bells are in, so that a later one can make up for an earlier
  // one.
  for (Side* side : {&m_brightening, &m_darkening})
    for (double& gain : side->curve) gain = NotBelowOne(gain);
  OnCurveChanged();
}

// The amounts are relative here: 1 adds a bump as strong as the picture allows for it alone,
// whatever the curve already holds.
void CLCELightCurve::AddFittedLevelAdjustments(int count, const int* brighteningLevels,
                                               const double* brighteningAmounts, const int* darkeningLevels,
                                               const double* darkeningAmounts, double sigma,
                                               double brighteningFraction, double darkeningFraction) {
  if (!AreLevels(count, brighteningLevels) || !AreLevels(count, darkeningLevels)) return;
  RestoreSaved();
  for (int j = 0; j < count; ++j) {
    const Curve bright = MakeBump(brighteningLevels[j], sigma), dark = MakeBump(darkeningLevels[j], sigma);
    AddBump(m_brightening.curve, bright,
            FindCompression(m_brightening, bright, brighteningFraction) * brighteningAmounts[j]);
    AddBump(m_darkening.curve, dark,
            std::min(m_darkening.maxGain, FindCompression(m_darkening, dark, darkeningFraction)) *
                darkeningAmounts[j]);
  }
  OnCurveChanged();
}

// Finds amounts for AddFittedLevelAdjustments, which therefore needs the same levels, sigma and
// fractions to reproduce the strengths meant here.
void CLCELightCurve::GetAutomaticLevelAdjustments(int count, const int* brighteningLevels,
                                                  double* outBrightening, const int* darkeningLevels,
                                                  double* outDarkening, double sigma,
                                                  double brighteningFraction,
                                                  double darkeningFraction) const {
  if (!AreLevels(count, brighteningLevels) || !AreLevels(count, darkeningLevels)) return;
  // So little clips that the bells together stay within bounds.
  constexpr double kLittle = 0.0001;
  double cap = 100000;
  for (int j = 0; j < count; ++j) {
    const Curve bump = MakeBump(darkeningLevels[j], sigma);
    cap = std::min({cap, m_darkening.maxGain, FindCompression(m_darkening, bump, kLittle)});
  }
  // The weakest darkening bell, or maxGain if that is less, bounds all of them: 0.2 lets none go
  // beyond 1 before the common scale.
  cap *= 5;

  auto fit = [&](const Side& side, const int* levels, double fraction, double most, double mostTogether,
                 double* out) {
    Curve together = kFlat;
    for (int j = 0; j < count; ++j) {
      const Curve bump = MakeBump(levels[j], sigma);
      const double alone = std::min(most, FindCompression(side, bump, fraction));
      const double little = std::min(mostTogether, FindCompression(side, bump, kLittle));
      // Dividing by the strength alone cancels the factor that AddFittedLevelAdjustments puts in.
      // With alone 2, little 0.5 and a common scale of 3 the amount is 0.75, which there adds 2 *
      // 0.75 = 1.5, the same as 0.5 * 3.
      out[j] = Divide(little, alone);
      for (int i = 0; i < 256; ++i) together[i] += (bump[i] - 1) * little;
    }
    const double scale = FindCompression(side, together, fraction);
    for (int j = 0; j < count; ++j) out[j] *= scale;
  };
  // Brightening has no upper bound in either step, hence the infinite limits.
  fit(m_brightening, brighteningLevels, brighteningFraction, HUGE_VAL, HUGE_VAL, outBrightening);
  fit(m_darkening, darkeningLevels, darkeningFraction, m_darkening.maxGain, cap, outDarkening);
}

bool CLCELightCurve::Modify(Side& side, int level, double fraction) {
  if (!IsLevel(level)) return false;
  // Only this side goes back to its saved curve; the other keeps its current one.
  if (m_hasSaved) side.curve = side.saved;
  const Curve bump = MakeBump(level, m_modifySigma);
  AddBump(side.curve, bump, std::min(FindCompression(side, bump, fraction), side.maxBump));
  // The bump was measured by itself, so the curve with the bump on it has to be fitted once more
  // as a whole.
  Fit(side, fraction, 1, side.curve);
  OnCurveChanged();
  return true;
}
