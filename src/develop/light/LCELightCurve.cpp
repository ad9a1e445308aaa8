/*
 * Keeps a curve of gains for brightening and one for darkening, and finds how far each can be
 * scaled before a given share of the pixels clips. SetHistograms turns the counts into running
 * sums, so that the mass a curve clips takes one lookup for each level instead of a walk over the
 * histogram. FindCompression searches for a scale with these sums; Compress applies what it finds,
 * while ScaleCurves takes the caller's scale. These two and SetHistograms end with OnCurveChanged,
 * unless they return early with nothing changed.
 */
#include "develop/light/LCELightCurve.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "develop/light/TuningFile.h"
#include "imaging/core/SaturateToInt.h"

namespace {

constexpr int kLevels = 256;

// At a distance of one sigma this is about 0.61. Testing for 0 first means that a sigma of 0 gives
// 1 at the centre and 0 elsewhere, not 0 divided by 0.
double GetBell(double away, double sigma, bool flatBelow, bool flatAbove) {
  const bool isTop = away == 0 || (flatBelow && away < 0) || (flatAbove && away > 0);
  return isTop ? 1 : std::exp(-(away * away) / (2 * sigma * sigma));
}

// What is no number, and gains that would turn a side round, count as none.
double ScaleGain(double gain, double scale) {
  // Only the part above 1 is scaled: a gain of 3 at a scale of 0.5 becomes 2.
  gain = (gain - 1) * scale + 1;
  return gain > 1 ? gain : 1;
}

// The mass of each row, were its outermost 0, 1 and so on to 256 columns to clip: a pixel counts once for
// each level by which it passes the end.
std::vector<uint64_t> SumMasses(const std::vector<uint32_t>& histogram, bool isBright,
                                std::array<uint64_t, kLevels>& rowTotals) {
  std::vector<uint64_t> masses;
  masses.reserve(kLevels * (kLevels + 1));
  for (int row = 0; row < kLevels; ++row) {
    const uint32_t* counts = &histogram[row * kLevels];
    uint64_t pixels = 0, mass = 0;
    masses.push_back(0);
    for (int i = 0; i < kLevels; ++i) {
      pixels += counts[isBright ? kLevels - 1 - i : i];
      // Adding the running count again weighs each pixel by its depth: with 5 pixels at level 255
      // and 3 at 254, the bright side's masses start 0, 5, 13, and 13 is 5 * 2 + 3 * 1.
      masses.push_back(mass += pixels);
    }
    rowTotals[row] = pixels;
  }
  return masses;
}

}  // namespace

CLCELightCurve::CLCELightCurve(const char16_t* tuningFile) {
  auto read = [=](const char16_t* key, uint32_t missing) {
    return double{1} * ReadTuningValue(u"LCE", key, missing, tuningFile ? tuningFile : kTuningFile);
  };
  // Gains are divided by the largest one.
  m_brightening.maxGain = std::max(read(u"MaxBrighteningFac", 6), 1.0);
  m_darkening.maxGain = std::max(read(u"MaxDarkeningFac", 3), 1.0);
  // Kept in hundredths of a factor: 150 becomes a bump of 0.5.
  m_brightening.maxBump = read(u"100MaxAutoBrightnessAddAmp", 150) * 0.01 - 1;
  m_darkening.maxBump = read(u"100MaxAutoDarknessAddAmp", 120) * 0.01 - 1;
  m_brightening.sigma = read(u"FTGBrightenSigma", 60);
  m_darkening.sigma = read(u"FTGDarkenSigma", 60);
  m_brightening.offset = read(u"FTGBrightenOffsetDelta", 60);
  m_darkening.offset = read(u"FTGDarkenOffsetDelta", 70);
  m_brightening.envelopeSigma = read(u"MOGBrightenSigma", 60);
  m_darkening.envelopeSigma = read(u"MOGDarkenSigma", 70);
  m_brightening.percentile = read(u"AutoBrightenPercentile", 50);
  m_darkening.percentile = read(u"AutoDarkenPercentile", 50);
  m_brightening.levelPercent = read(u"BrightenLevelPercent", 70);
  m_darkening.levelPercent = read(u"DarkenLevelPercent", 70);
  m_modifySigma = read(u"ModifyCurveSigma", 40);
  m_envelopeMembers = static_cast<int>(std::clamp(read(u"MOGNumCurves", 15), 1.0, 256.0));
}

void CLCELightCurve::SaveCurves() {
  m_brightening.saved = m_brightening.curve, m_darkening.saved = m_darkening.curve;
  m_hasSaved = true;
}

void CLCELightCurve::SetHistograms(const uint32_t* brightening, const uint32_t* darkening) {
  constexpr size_t kCount = kLevels * kLevels;
  struct Change {
    Side& side;
    const uint32_t* counts;
    // Null counts as a change too: that side keeps its histogram but drops its band gains, and
    // OnCurveChanged runs.
    bool isChange = !counts || side.histogram.empty() ||
                    std::memcmp(counts, side.histogram.data(), kCount * sizeof(*counts)) != 0;
    std::vector<uint32_t> histogram = {};
    std::vector<uint64_t> masses = {};
    std::array<uint64_t, kLevels> rowTotals = {};
  } changes[] = {{m_brightening, brightening}, {m_darkening, darkening}};
  if (!changes[0].isChange && !changes[1].isChange) return;

  // Memory may run out: nothing changes before all is there.
  for (Change& change : changes) {
    if (!change.counts) continue;
    change.histogram.assign(change.counts, change.counts + kCount);
    change.masses = SumMasses(change.histogram, change.side.isBright, change.rowTotals);
  }
  // This loop only moves vectors and copies plain values, so it can't run out of memory halfway.
  for (Change& change : changes) {
    if (change.isChange) change.side.bandCount = 0;
    if (!change.counts) continue;
    change.side.histogram = std::move(change.histogram);
    change.side.masses = std::move(change.masses);
    change.side.rowTotals = change.rowTotals;
    // Both sides measure their shares against this one number. When both histograms are given, the
    // darkening one, being second, sets it.
    m_pixelCount = 0;
    for (uint64_t total : change.rowTotals) m_pixelCount += total;
  }
  OnCurveChanged();
}

int CLCELightCurve::CountClippedColumns(const Side& side, double gain) const {
  if (!side.isBright) {
    // With a gain of 2 this is 127.25, so the 128 columns from 0 to 127 clip, just those which
    // ApplyCurves would take below 0.
    const int threshold = SaturateToInt(255 - 255.5 / gain);
    return std::clamp(threshold + 1, 0, kLevels);
  }
  // A gain of 2 gives 129, so the 127 columns from 129 to 255 clip; a gain of 1 gives 258 and none
  // do.
  double threshold = std::ceil(257.5 / gain);
  if (m_clippingModel != 0) {
    // The tone curve goes by a logarithm, and its end lies at 257.5 as well.
    constexpr double kEnd = 1.029701057662588;  // (257.5 / 255)³
    static const double kReach = std::pow(49, kEnd) - 1, kFull = std::log(50);
    // Solved backwards for the level: with t as its share of 255, this is where gain³ * (50^(t³) -
    // 1) reaches kReach.
    threshold = 255 * std::cbrt(std::log(kReach / (gain * gain * gain) + 1) / kFull) + 0.5;
  }
  return std::clamp(kLevels - SaturateToInt(threshold), 0, kLevels);
}

uint64_t CLCELightCurve::CountClipMass(const Side& side, const Curve& curve, double scale) const {
  if (side.masses.empty()) return 0;
  uint64_t mass = 0;
  // Each row of masses has 257 entries, as 0 columns is a case of its own.
  for (int row = 0; row < kLevels; ++row)
    mass += side.masses[row * (kLevels + 1) + CountClippedColumns(side, ScaleGain(curve[row], scale))];
  return mass;
}

uint32_t CLCELightCurve::CountBrighteningClipMass(const Curve* curve, double scale) const {
  const uint64_t mass = CountClipMass(m_brightening, curve ? *curve : m_brightening.curve, scale);
  // The sum has 64 bits and is capped here, since a plain cast would wrap round to a small number.
  return static_cast<uint32_t>(std::min<uint64_t>(mass, UINT32_MAX));
}
uint32_t CLCELightCurve::CountDarkeningClipMass(const Curve* curve, double scale) const {
  const uint64_t mass = CountClipMass(m_darkening, curve ? *curve : m_darkening.curve, scale);
  return static_cast<uint32_t>(std::min<uint64_t>(mass, UINT32_MAX));
}

double CLCELightCurve::GetClipFraction(const Side& side) const {
  if (side.histogram.empty()) return -1;
  if (m_pixelCount == 0) return 0;
  // This can exceed 1, because a pixel pushed 10 levels over the end counts 10 times.
  return static_cast<double>(CountClipMass(side, side.curve, 1)) / static_cast<double>(m_pixelCount);
}

double CLCELightCurve::FindCompression(const Side& side, const Curve& curve, double fraction) const {
  if (side.histogram.empty()) return 0;
  const double wanted = static_cast<double>(m_pixelCount) * fraction + 0.5;
  // 1000 pixels and a fraction of 0.01 make 10. The target is at least 1, also for NaN, and the
  // cap keeps the cast within range.
  const uint64_t target = wanted >= 1 ? static_cast<uint64_t>(std::min(wanted, 1e18)) : 1;
  // With a largest gain of 2 the search ends once the bounds are less than 1/510 apart.
  const double step = 1 / (std::max(*std::ranges::max_element(curve), 0.0) * 255);

  // The scale lies between these, once both are known.
  double least = -1, most = -1, scale = 1;
  // Mass never falls as the scale grows, so halving the interval works. Until both bounds are
  // known, the scale grows by half or is halved: too little at 1 leads to 1.5, and too much there
  // to 1.25. The limit on rounds ends searches that can't succeed, such as with a flat brightening
  // curve, whose scale climbs to about 3325.
  for (int round = 0; round < 20; ++round) {
    const uint64_t mass = CountClipMass(side, curve, scale);
    if (mass == target || (least >= 0 && most >= 0 && most - least < step)) break;
    if (mass < target) {
      least = scale;
      scale = most >= 0 ? (most + scale) / 2 : scale * 1.5;
    } else {
      most = scale;
      scale = least >= 0 ? (least + scale) / 2 : scale / 2;
    }
  }
  return scale;
}

void CLCELightCurve::Compress(Side& side, bool allowIncrease, bool allowDecrease, double fraction,
                              double factor) {
  const double scale = FindCompression(side, side.curve, fraction) * factor;
  // A scale of exactly 1 needs no permission; the limit on the gains below then still applies.
  if (scale > 1 ? !allowIncrease : scale != 1 && !allowDecrease) return;
  CompressCurve(side.curve, scale, 2 * side.maxGain);
  OnCurveChanged();
}

void CLCELightCurve::ScaleCurves(bool brightening, bool darkening, double scale) {
  if ((!brightening && !darkening) || scale == 1 || std::isnan(scale)) return;
  for (Side* side : {&m_brightening, &m_darkening}) {
    if (!(side->isBright ? brightening : darkening)) continue;
    // Starting from the saved curve keeps repeated edits from piling up: a scale of 2 and then 3
    // triples the saved gains above 1, not six times.
    if (m_hasSaved) side->curve = side->saved;
    CompressCurve(side->curve, scale, 0);
  }
  OnCurveChanged();
}

int CLCELightCurve::ApplyCurves(int brighteningIndex, int darkeningIndex, int level) const {
  const double darkening = m_darkening.curve[std::clamp(darkeningIndex, 0, 255)];
  const double brightening = m_brightening.curve[std::clamp(brighteningIndex, 0, 255)];
  // Darkening stretches levels away from the light end: with gains of 2 and 1, level 128 goes to 0
  // and 255 to 254. With both gains 1, the 0.5 taken off here and the 0.5 added below cancel, so
  // 100 stays 100.
  const double value = (level - (255.5 - 255 / darkening)) * darkening * brightening;
  return std::clamp(SaturateToInt(value + 0.5), 0, 255);
}

void CLCELightCurve::CompressCurve(Curve& curve, double scale, double maxGain) {
  for (double& gain : curve) {
    gain = ScaleGain(gain, scale);
    if (maxGain >= 1) gain = std::min(gain, maxGain);
  }
}

CLCELightCurve::Curve CLCELightCurve::MakeFlatTopLevelGaussian(double center, double base, double height,
                                                               double sigma, bool flatBelow, bool flatAbove) {
  Curve curve;
  for (int i = 0; i < kLevels; ++i)
    curve[i] = base + height * GetBell(i - center, sigma, flatBelow, flatAbove);
  return curve;
}

void CLCELightCurve::MakeGaussianCurve(double center, double base, double height, double sigma,
                                       bool flatBelow, bool flatAbove, std::span<double> curve) {
  // Five entries lie at 0, 0.25, 0.5, 0.75 and 1, so center and sigma are shares here, not levels.
  // A single entry lies at 0; dividing by 1 avoids 0 / 0.
  const double last = curve.size() > 1 ? static_cast<double>(curve.size() - 1) : 1;
  for (size_t i = 0; i < curve.size(); ++i)
    curve[i] = base + height * GetBell(static_cast<double>(i) / last - center, sigma, flatBelow, flatAbove);
}
