// The light curves that follow from a few parameters: their shapes, and how strong the picture lets them be.
#include <algorithm>
#include <cmath>

#include "develop/light/LCELightCurve.h"

namespace {

using Curve = CLCELightCurve::Curve;

// How much shadows, midtones and highlights have to do with each level.
struct ToneWeights {
  // A base of 0 gives plain weights to multiply amounts with. A base of 1 gives gain curves that
  // FindCompression can measure.
  explicit ToneWeights(double base)
      : low(CLCELightCurve::MakeFlatTopLevelGaussian(30, base, 1, 50, true, false)),
        middle(CLCELightCurve::MakeLevelGaussian(90, base, 1, 50)),
        high(CLCELightCurve::MakeFlatTopLevelGaussian(150, base, 1, 50, false, true)) {}

  Curve low, middle, high;
};

bool IsLevel(int level) { return level >= 0 && level < 256; }

}  // namespace

// A scale of 1 uses all the strength that the fraction allows on this histogram, 0.5 half of it;
// maxGain goes along as the limit.
void CLCELightCurve::Fit(const Side& side, double fraction, double scale, Curve& curve) const {
  CompressCurve(curve, FindCompression(side, curve, fraction) * scale, side.maxGain);
}

// Falls from 2 at the side's own end, level 0 for a bright side and 255 for the other, to 1 at the
// far end. A power of 0 gives 2 everywhere, as pow(0, 0) is 1; a power of 1 makes the exponent 8
// and leaves about 1.004 at half way.
CLCELightCurve::Curve CLCELightCurve::MakePowerCurve(const Side& side, double power) {
  Curve curve;
  for (int i = 0; i < 256; ++i) curve[i] = 1 + std::pow((side.isBright ? 255 - i : i) / 255.0, 8 * power);
  return curve;
}

CLCELightCurve::Curve CLCELightCurve::MakeFlatTopCurve(const Side& side, double place, double sigma,
                                                       bool flatTop) {
  // The two sides mirror each other: with an offset of 0 a place of 0.2 is 51 levels, so the
  // middle lies at 204 for a bright side and at 51 for the other. A positive offset lets it move
  // past the last level.
  const double way = (side.offset + 255) * place;
  return side.isBright ? MakeFlatTopLevelGaussian(255 - way, 1, 1, sigma, flatTop, false)
                       : MakeFlatTopLevelGaussian(way, 1, 1, sigma, false, flatTop);
}

bool CLCELightCurve::BuildPower(const Side& side, double power, double fraction, double scale,
                                Curve& out) const {
  // Without a histogram there is nothing to measure, and out stays untouched.
  if (side.histogram.empty()) return false;
  out = MakePowerCurve(side, power);
  Fit(side, fraction, scale, out);
  return true;
}

bool CLCELightCurve::BuildFlatTop(const Side& side, double place, double fraction, double scale, double sigma,
                                  bool flatTop, Curve& out) const {
  if (side.histogram.empty()) return false;
  out = MakeFlatTopCurve(side, place, sigma, flatTop);
  Fit(side, fraction, scale, out);
  return true;
}

// Each member is as strong as it may be before the upper edge of all is taken.
bool CLCELightCurve::BuildEnvelope(const Side& side, double width, double sigma, double fraction,
                                   double scale, bool flatTop, Curve& out) const {
  if (side.histogram.empty()) return false;
  Curve envelope = kFlat;
  for (int k = 0; k < m_envelopeMembers; ++k) {
    // Spreads the members evenly from 0 to width: 4 members and a width of 0.6 give 0, 0.2, 0.4
    // and 0.6. A single member sits at 0, which also avoids a division by 0.
    const double place = m_envelopeMembers > 1 ? k * width / (m_envelopeMembers - 1) : 0;
    Curve member;
    // Always fitted in full; the caller's scale counts once, in the last Fit. The result needs no
    // check, as the histogram was tested above.
    BuildFlatTop(side, place, fraction, 1, sigma, flatTop, member);
    for (int i = 0; i < 256; ++i) envelope[i] = std::max(envelope[i], member[i]);
  }
  // The upper edge can be stronger than each member was allowed to be, so it has to be fitted
  // again.
  Fit(side, fraction, scale, envelope);
  out = envelope;
  return true;
}

// Tries the parameters from 0 to 1 in steps of 0.01 and returns the smallest that comes close
// enough to the largest gain at the level. Gives -1 without a histogram and 0 for a level out of
// range.
template <class Make>
double CLCELightCurve::FindParameter(const Side& side, int level, double fraction, double scale,
                                     const Make& make) const {
  if (side.histogram.empty()) return -1;
  if (!IsLevel(level)) return 0;
  std::array<double, 101> gains;
  double largest = 0;
  for (int t = 0; t <= 100; ++t) {
    Curve curve = make(t * 0.01);
    Fit(side, fraction, scale, curve);
    largest = std::max(largest, gains[t] = curve[level]);
  }
  // The percentage applies to the part above 1: a largest gain of 3 and 90 percent give 1 + 0.9 *
  // 2 = 2.8.
  const double threshold = side.levelPercent * 0.01 * (largest - 1) + 1;
  const auto found = std::ranges::find_if(gains, [=](double gain) { return gain >= threshold; });
  return found == gains.end() ? 0 : static_cast<double>(found - gains.begin()) * 0.01;
}

double CLCELightCurve::FindPower(const Side& side, int level, double fraction, double scale) const {
  return FindParameter(side, level, fraction, scale, [&](double q) { return MakePowerCurve(side, q); });
}
// Only the place is searched for; sigma stays fixed and the top is flat.
double CLCELightCurve::FindFlatTop(const Side& side, double sigma, int level, double fraction,
                                   double scale) const {
  return FindParameter(side, level, fraction, scale,
                       [&](double q) { return MakeFlatTopCurve(side, q, sigma, true); });
}

bool CLCELightCurve::CreateCurvesFromAmounts(double low, double middle, double high) {
  const ToneWeights weights(0);
  // Amounts above and below 0 count by factors of their own.
  auto weigh = [](double amount, double above, double below) {
    // The factors for negative amounts are negative too, so each product is 0 or more and no gain
    // falls below 1. A high amount of -1 adds up to 1 to darkening and 0.25 to brightening.
    return amount * (amount >= 0 ? above : below);
  };
  const double brightening[] = {weigh(low, 5, -0.05), weigh(middle, 3, -0.25), weigh(high, 2, -0.25)};
  const double darkening[] = {weigh(low, 0, -0.1), weigh(middle, 0.1, -0.5), weigh(high, 0.1, -1)};
  for (int i = 0; i < 256; ++i) {
    auto sum = [&](const double(&factors)[3]) {
      return 1 + weights.low[i] * factors[0] + weights.middle[i] * factors[1] + weights.high[i] * factors[2];
    };
    m_brightening.curve[i] = sum(brightening), m_darkening.curve[i] = sum(darkening);
  }
  OnCurveChanged();
  return true;
}

// Measures how strongly each tone could be raised in this picture and turns that into amounts.
// Each of the three pointers may be null.
bool CLCELightCurve::GetAutomaticAmounts(double* low, double* middle, double* high) const {
  if (m_brightening.histogram.empty()) return false;
  const ToneWeights weights(1);
  Curve darker, brighter;
  for (int i = 0; i < 256; ++i) {
    // Both curves rest on 1, so one of these has to go for the sum to rest on 1 again.
    darker[i] = weights.low[i] + weights.middle[i] - 1;
    brighter[i] = weights.middle[i] + weights.high[i] - 1;
  }
  auto strength = [&](const Curve& curve) {
    return std::min(m_brightening.maxGain, FindCompression(m_brightening, curve, 0.005));
  };
  const double middleStrength = strength(weights.middle);
  // Averages three strengths and takes a tenth: 3, 2 and 1 make 6 / 6 * 0.2 = 0.2.
  if (low) *low = (strength(weights.low) + strength(darker) + middleStrength) / 6 * 0.2;
  if (middle) *middle = middleStrength * 0.5 / 3;
  if (high) *high = 0.5 * std::min(m_darkening.maxGain, FindCompression(m_darkening, brighter, 0.01));
  return true;
}

bool CLCELightCurve::GetAutomaticAmountsAtLevels(int darkLevel, int middleLevel, double* low, double* middle,
                                                 double* high) const {
  if (m_brightening.histogram.empty()) return false;
  const ToneWeights weights(1);
  double amounts[3] = {};
  if (IsLevel(middleLevel)) {
    auto strength = [&](const Curve& curve, double at) {
      const double away = at - middleLevel;
      // The divisor is 2 * 50 * 50, a bell with the same sigma as the tone weights. A tone 50
      // levels away from middleLevel counts with exp(-0.5), about 0.61.
      return std::exp(-away * away / 5000) *
             std::min(m_brightening.maxGain, FindCompression(m_brightening, curve, 0.005));
    };
    const double middleStrength = strength(weights.middle, 90);
    // Shadows count only as far as they exceed half the midtones, and never below 0.
    amounts[0] = std::max(0.0, strength(weights.low, 30) - 0.5 * middleStrength) * 0.2;
    amounts[1] = middleStrength / 3;
    amounts[2] = strength(weights.high, 150) * 0.5;
  }
  if (IsLevel(darkLevel)) {
    // From level 150 upwards the subtraction has its full weight; at 100 it is exp(-0.5), about
    // 0.61. The amount can become negative, which CreateCurvesFromAmounts turns mainly into
    // darkening.
    const double away = std::max(150 - darkLevel, 0);
    amounts[2] -= std::exp(-0.0002 * away * away) *
                  std::min(m_brightening.maxGain, FindCompression(m_darkening, weights.high, 0.001));
  }
  // A negative level means that it isn't given, and the amounts that depend on it keep the
  // caller's values. A middleLevel above 255 does count as given, but sets low and middle to 0.
  if (low && middleLevel >= 0) *low = amounts[0];
  if (middle && middleLevel >= 0) *middle = amounts[1];
  if (high && (middleLevel >= 0 || darkLevel >= 0)) *high = amounts[2];
  return true;
}
