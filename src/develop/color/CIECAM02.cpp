/*
 * Turns XYZ into measures of how a colour looks, and leads back from lightness and hue with either
 * chroma or saturation. CIECAM02_InitViewingConditions works out once what depends on the
 * surroundings; after that the model is just read. CIECAM02_Forward adapts a colour to the white,
 * compresses it to cone responses and derives the correlates from those. CIECAM02_InverseFromJsh
 * turns saturation into chroma and hands over to CIECAM02_InverseFromJCh, which undoes the steps
 * in reverse order.
 */
#include "develop/color/CIECAM02.h"

#include <cmath>

namespace {

using Vector = std::array<double, 3>;
using Matrix = std::array<Vector, 3>;

// Z passes through unmixed here, while kCAT02ToXYZ mixes all three, so the two are no exact
// inverses.
constexpr Matrix kXYZToCAT02 = {{{0.7328, 0.4296, -0.1624}, {-0.7036, 1.6975, 0.0061}, {0, 0, 1}}};
constexpr Matrix kCAT02ToHPE = {{{0.741367925262912, 0.218255280887808, 0.040386793849281},
                                 {0.286210918372393, 0.624709154325313, 0.089079927302293},
                                 {0, 0, 1}}};
constexpr Matrix kHPEToCAT02 = {{{1.55915239790497, -0.544722679659089, -0.014445309769858},
                                 {-0.714326717636859, 1.85030997288951, -0.135976111985472},
                                 {0, 0, 1}}};
constexpr Matrix kCAT02ToXYZ = {
    {{1.096124, -0.278869, 0.182745}, {0.454369, 0.473533, 0.072098}, {-0.009628, -0.005698, 1.015326}}};

constexpr double kDegrees = 57.29577950560105, kRadians = 0.017453292522222223;

constexpr struct {
  double adaptation, impact, chromaticInduction;  // F, c, Nc
} kSurrounds[] = {{1.0, 0.69, 1.0}, {0.9, 0.59, 0.95}, {0.8, 0.525, 0.8}, {0.8, 0.41, 0.8}};

Vector Times(const Matrix& matrix, const Vector& v) {
  Vector result;
  for (size_t i = 0; i < 3; ++i) result[i] = matrix[i][0] * v[0] + matrix[i][1] * v[1] + matrix[i][2] * v[2];
  return result;
}

double GetHue(double a, double b) {
  if (a == 0) return b == 0 ? 0 : b > 0 ? 90 : 270;
  // atan covers just -90 to 90 degrees, so the signs choose the quarter: a = -1, b = 1 gives -45 +
  // 180 = 135, and a = 1, b = -1 gives -45 + 360 = 315.
  const double angle = std::atan(b / a) * kDegrees;
  return a < 0 ? angle + 180 : b < 0 ? angle + 360 : angle;
}

// What the eye's three kinds of cones tell.
Vector ToResponses(const CIECAM02Model& model, const Vector& xyz) {
  Vector color = Times(kXYZToCAT02, xyz);
  for (size_t i = 0; i < 3; ++i) color[i] *= model.scale[i];
  color = Times(kCAT02ToHPE, color);
  for (double& x : color) {
    // The power takes the size, as a negative base would give no number; the sign is put back
    // afterwards. The compressed size stays below 400.
    const double strength = std::pow(model.luminance * std::abs(x) / 100, 0.42);
    x = std::copysign(400 * strength / (strength + 27.13), x) + 0.1;
  }
  return color;
}

double GetAchromatic(const CIECAM02Model& model, const Vector& responses) {
  // 0.305 is 0.1 * (2 + 1 + 0.05): it takes out the 0.1 that ToResponses adds, so black comes to
  // 0.
  return (2 * responses[0] + responses[1] + 0.05 * responses[2] - 0.305) * model.induction;
}

double GetEccentricity(const CIECAM02Model& model, double hue) {
  return 12500.0 / 13 * model.chromaticInduction * model.induction * (std::cos(hue * kRadians + 2) + 3.8);
}

}  // namespace

CIECAM02Model CIECAM02_InitViewingConditions(const CIECAM02ViewingConditions& conditions) {
  CIECAM02Model model;
  const int surround = conditions.surround;
  const auto& around = kSurrounds[surround >= 1 && surround <= 4 ? surround - 1 : 0];
  // The background and the white's Y must be above 0, as both end up as divisors.
  const double share = conditions.background / conditions.white[1], luminance = 5 * conditions.luminance;
  model.induction = 0.725 * std::pow(1 / share, 0.2);
  model.chromaticInduction = around.chromaticInduction;
  model.impact = around.impact;
  model.exponent = around.impact * (1.48 + std::sqrt(share));
  model.chromaBase = std::pow(1.64 - std::pow(0.29, share), 0.73);
  const double k = 1 / (luminance + 1), k4 = k * k * k * k;
  model.luminance = 0.2 * k4 * luminance + 0.1 * (1 - k4) * (1 - k4) * std::cbrt(luminance);
  double adaptation = conditions.adaptation;
  if (adaptation == -1)
    adaptation = around.adaptation -
                 0.2777777777777778 * std::exp((-conditions.luminance - 42) * 0.010869565217391304);
  const Vector white = Times(kXYZToCAT02, conditions.white);
  // With an adaptation of 1 the white gets three equal values, its Y; with 0 the factors are 1 and
  // change nothing.
  for (size_t i = 0; i < 3; ++i)
    model.scale[i] = conditions.white[1] * adaptation / white[i] + 1 - adaptation;
  // Must come after the rest, since it reads the scale, luminance and induction set above.
  model.whiteAchromatic = GetAchromatic(model, ToResponses(model, conditions.white));
  return model;
}

CIECAM02Correlates CIECAM02_Forward(const CIECAM02Model& model, const Vector& xyz) {
  const auto [red, green, blue] = ToResponses(model, xyz);
  const double a = red - 12 * green / 11 + blue / 11, b = (red + green - 2 * blue) / 9;
  CIECAM02Correlates look;
  look.hue = GetHue(a, b);
  look.lightness =
      100 * std::pow(GetAchromatic(model, {red, green, blue}) / model.whiteAchromatic, model.exponent);
  const double root = std::sqrt(look.lightness / 100), fourth = std::pow(model.luminance, 0.25);
  look.brightness = 4 / model.impact * root * (model.whiteAchromatic + 4) * fourth;
  const double t = GetEccentricity(model, look.hue) * std::sqrt(a * a + b * b) / (red + green + 1.05 * blue);
  look.chroma = std::pow(t, 0.9) * root * model.chromaBase;
  look.colorfulness = look.chroma * fourth;
  // A lightness of 0 makes both of them 0 and the quotient no number, which callers must allow
  // for.
  look.saturation = 100 * std::sqrt(look.colorfulness / look.brightness);
  return look;
}

Vector CIECAM02_InverseFromJsh(const CIECAM02Model& model, double lightness, double saturation, double hue) {
  // Solves the forward formulas for chroma: the square of saturation / 100 times the brightness is
  // the colourfulness, and the fourth root of the luminance drops out, being in both.
  const double chroma = 4 / model.impact * std::sqrt(lightness / 100) * (model.whiteAchromatic + 4) *
                        saturation * saturation * 0.0001;
  return CIECAM02_InverseFromJCh(model, lightness, chroma, hue);
}

Vector CIECAM02_InverseFromJCh(const CIECAM02Model& model, double lightness, double chroma, double hue) {
  // A chroma of 0 makes t 0 and p1 infinite, so a and b become 0, a grey. If the lightness is 0 as
  // well, 0 / 0 is no number, and the colour ends as black.
  const double t = std::pow(chroma / (std::sqrt(lightness / 100) * model.chromaBase), 1 / 0.9);
  const double achromatic = model.whiteAchromatic * std::pow(lightness / 100, 1 / model.exponent);
  const double p1 = GetEccentricity(model, hue) / t, p2 = achromatic / model.induction + 0.305, p3 = 1.05;
  const double sine = std::sin(hue * kRadians), cosine = std::cos(hue * kRadians);
  const double top = p2 * (2 + p3) * (460.0 / 1403);
  double a, b;
  // Divides by the larger of the two.
  if (std::abs(sine) >= std::abs(cosine)) {
    b = top / (p1 / sine + (2 + p3) * (220.0 / 1403) * cosine / sine - 27.0 / 1403 + p3 * 6300 / 1403);
    a = b * cosine / sine;
  } else {
    a = top / (p1 / cosine + (2 + p3) * (220.0 / 1403) - (27.0 / 1403 - p3 * 6300 / 1403) * sine / cosine);
    b = a * sine / cosine;
  }
  Vector color = {(460 * p2 + 451 * a + 288 * b) / 1403, (460 * p2 - 891 * a - 261 * b) / 1403,
                  (460 * p2 - 220 * a - 6300 * b) / 1403};
  for (double& x : color) {
    const double response = x - 0.1, size = std::abs(response);
    // Undoes the compression of ToResponses. The size must be below 400, as beyond it the base of
    // the power is negative.
    x = std::copysign(100 / model.luminance * std::pow(27.13 * size / (400 - size), 1 / 0.42), response);
  }
  color = Times(kHPEToCAT02, color);
  // What is no number becomes 0, too.
  for (size_t i = 0; i < 3; ++i) color[i] = (color[i] > 0 ? color[i] : 0) / model.scale[i];
  return Times(kCAT02ToXYZ, color);
}
