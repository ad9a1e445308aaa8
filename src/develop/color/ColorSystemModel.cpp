/*
 * Turns a temperature or a tint into a colour and finds both again from a colour. A temperature
 * goes through the spectrum of a black body to XYZ, by the matrix of m_system to linear red, green
 * and blue, and then through gamut, curve and scale to packed bytes. The way back inverts the same
 * matrix, or tries pairs of temperature and tint one after another. Selecting another system
 * changes the matrix and the curve, so colours made before and after it don't belong together.
 */
#include "develop/color/ColorSystemModel.h"

#include <cmath>

#include "imaging/core/FillTable.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/core/SrgbCurve.h"

namespace {

using Vector = CColorSystemModel::Vector;
using Matrix = CColorSystemModel::Matrix;

// A gamma of 1 is the mark for Rec. 709 and not a linear curve; 0 is that. The marks have to be
// tested before the last line, which would take them for powers.
double ApplyCurve(double gamma, double value) {
  if (gamma == 0) return value;
  if (gamma == kRec709Curve) {
    if (value >= 0.018) return 1.099 * std::pow(value, 0.45) - 0.099;
    // A straight line up to 0.018, with the slope that meets the curve there: the bracket is about
    // 0.08125, and divided by 0.018 that gives about 4.51. Negative values stay on this line, so
    // none reaches the power.
    return value * (1.099 * std::pow(0.018, 0.45) - 0.099) * 55.55555555555556;
  }
  if (gamma == kSrgbEncoding) return EncodeSrgb(value, kSrgbEncoding);
  if (gamma == kSrgbDecoding) return DecodeSrgb(value);
  return std::pow(value, 1 / gamma);
}

// The entries of a transfer table, from 0 to 1.
double Transfer(int curve, double value) {
  switch (curve) {
    case 0: return EncodeSrgb(value);
    case 1: return DecodeSrgb(value);
    case 2: return std::pow(value, 0.5555555555555556);
    case 3: return std::pow(value, 1.8);
    case 4: return std::pow(value, 0.45454545454545453);
    default: return std::pow(value, 2.2);
  }
}

double Dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
Vector Times(const Matrix& matrix, const Vector& v) {
  return {Dot(matrix[0], v), Dot(matrix[1], v), Dot(matrix[2], v)};
}
// Perpendicular to both, so its product with either is 0. GetXYZToRGBMatrix rests on that.
Vector Cross(const Vector& a, const Vector& b) {
  return {a[1] * b[2] - b[1] * a[2], b[0] * a[2] - a[0] * b[2], a[0] * b[1] - b[0] * a[1]};
}
Vector ToXYZ(const Chromaticity& place) { return {place.x, place.y, 1 - place.x - place.y}; }

Bgr24 Unpack(uint32_t color) {
  return {static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8), static_cast<uint8_t>(color)};
}

}  // namespace

void CColorSystemModel::SetColorSystem(ColorSystem& record, uint32_t system, uint32_t whitePoint,
                                       uint32_t gammaMode) {
  // The copy comes first, as the next lines replace parts of it. The constructor's 4, 2, 2 gives
  // the primaries of "CIE" with the white of D50 and the sRGB curve.
  record = kColorSystems[system < std::size(kColorSystems) ? system : 5];
  if (whitePoint < std::size(kWhitePoints)) record.white = kWhitePoints[whitePoint];
  if (gammaMode == 1) record.gamma = kRec709Curve;
  if (gammaMode == 2) record.gamma = kSrgbEncoding;
}

void CColorSystemModel::SetTemperatureTintLimits(int minTemperature, int maxTemperature, int minTint,
                                                 int maxTint) {
  m_minTemperature = minTemperature, m_maxTemperature = maxTemperature;
  m_minTint = minTint, m_maxTint = maxTint;
}

uint32_t CColorSystemModel::TemperatureToRGB(int temperature) const {
  return XYZToPackedRGB(SpectrumToXYZ(temperature));
}

Bgr24 CColorSystemModel::TemperatureToBGR(int temperature) const {
  return Unpack(TemperatureToRGB(temperature));
}

Bgr24 CColorSystemModel::TintToRGB(int tint) {
  // Widened first, since the smallest int has no positive counterpart. Up to an amount of 255 the
  // result fits a byte: a tint of -100 takes 100 from green and 50 from red, which leaves 155 and
  // 205.
  const auto less = [amount = std::abs(int64_t{tint})](int share) {
    return static_cast<uint8_t>(255 - amount / share);
  };
  if (tint < 0) return {255, less(1), less(2)};
  return {less(1), 255, less(1)};
}

Vector CColorSystemModel::TintToWeights(int tint) {
  // Shares of the two ends, which add up to 1 from -150 to 150. At 0 both are 0.5 and all weights
  // come to 0.5; at 150 the first is 1 and the weights are 0.462, 0.615 and 0.2.
  const double above = std::abs(tint + 150.0) * 0.0033333333333333335,
               below = std::abs(tint - 150.0) * 0.0033333333333333335;
  return {0.462 * above + 0.538 * below, 0.615 * above + 0.385 * below, 0.2 * above + 0.8 * below};
}

void CColorSystemModel::BuildTransferTable(int curve, std::span<int> table) {
  if (curve < 0 || curve > 5) return;
  const auto length = static_cast<double>(table.size());
  // With 256 entries and curve 5, place 128 gets 55: 128 / 256 is 0.5, to the power of 2.2 about
  // 0.2176, times 256 about 55.7, cut off.
  FillTable(table, [=](int i) { return static_cast<int>(length * Transfer(curve, i / length)); });
}

// Robertson's rule: between the two lines that have the colour on different sides.
std::optional<double> CColorSystemModel::XYZToTemperature(const Vector& xyz) {
  // Places in the diagram of 1960, which the lines are given in. Black divides 0 by 0 here; no
  // comparison below holds for the result, so it gets no temperature.
  const double sum = xyz[0] + 15 * xyz[1] + 3 * xyz[2], u = 4 * xyz[0] / sum, v = 6 * xyz[1] / sum;
  double last = 0;
  for (size_t i = 0; i < kIsotemperatureLines.size(); ++i) {
    const IsotemperatureLine& line = kIsotemperatureLines[i];
    const double away = (v - line.v - line.slope * (u - line.u)) / std::sqrt(1 + line.slope * line.slope);
    // The distance has a sign, which changes between the two lines around the colour. The test for
    // 0 comes first, so nothing is divided by it.
    if (i > 0 && (away == 0 || last / away < 0)) {
      const double from = kIsotemperatureLines[i - 1].mired;
      // Mixed in mired, not in kelvin. Distances of 0.003 and -0.001 between lines at 100 and 110
      // mired give a share of 0.75, so 107.5 mired or about 9302 K.
      return 1e6 / (from + last / (last - away) * (line.mired - from));
    }
    last = away;
  }
  return {};
}

int CColorSystemModel::RGBToTemperature(uint32_t color) const {
  Vector rgb;
  // The bytes are decoded as sRGB whatever curve the system has, so this takes back
  // TemperatureToRGB for systems with the sRGB curve, like the constructor's.
  for (int i = 0; i < 3; ++i)
    rgb[i] = ApplyCurve(kSrgbDecoding, (color >> 8 * i & 255) * 0.00392156862745098);
  return SaturateToInt(XYZToTemperature(RGBToXYZ(rgb)).value_or(0));
}

std::optional<CColorSystemModel::Light> CColorSystemModel::FindTemperatureAndTint(float red, float green,
                                                                                  float blue) const {
  std::optional<Light> found;
  double best = 100;
  int step = 50;
  // Counted in 64 bits, so a limit near the largest int can't overflow. Limits the wrong way round
  // try nothing and find nothing.
  for (int64_t temperature = m_minTemperature; temperature <= m_maxTemperature; temperature += step) {
    if (temperature >= 2500 && temperature <= 7799) step = 10;
    // These steps begin only when a temperature is hit exactly. From 1920 it is: 50 at a time to
    // 2520, then by tens to 12000, and so on to 50000. From 1925 none is hit, and steps of 10 go
    // on to the end.
    for (auto& [from, size] : {std::pair(12000, 500), {21000, 1000}, {30000, 2000}, {40000, 5000}})
      if (temperature == from) step = size;
    const Bgr24 body = TemperatureToBGR(static_cast<int>(temperature));
    const double bodyLuma = GetLightLuma(body);
    for (int64_t tint = m_minTint; tint <= m_maxTint; tint += 3) {
      const Bgr24 scale = TintToRGB(static_cast<int>(tint));
      const double luma = GetLightLuma(scale);
      // Body and tint are each divided by their own luma, so that colours are compared and not
      // brightness. The colour asked for has to be divided the same way.
      const double r = scale.red / luma * (body.red / bodyLuma) - red,
                   g = scale.green / luma * (body.green / bodyLuma) - green,
                   b = scale.blue / luma * (body.blue / bodyLuma) - blue;
      const double error = std::sqrt((r * r + g * g + b * b) / 3);
      // Of equal errors the last one tried wins. Input that is no number fails the comparison, so
      // nothing is found.
      if (!(error <= best)) continue;
      best = error;
      found = {static_cast<int>(temperature), static_cast<int>(tint)};
    }
  }
  return found;
}

std::optional<CColorSystemModel::Light> CColorSystemModel::EstimateTemperatureAndTint(Bgr24 color) const {
  // For 200, 180, 150 the luma is 182, and the search gets about 1.099, 0.989 and 0.824.
  const auto luma = static_cast<float>(GetLightLuma(color));
  return FindTemperatureAndTint(color.red / luma, color.green / luma, color.blue / luma);
}

Vector CColorSystemModel::SpectrumToXYZ(double temperature) {
  Vector xyz = {};
  for (size_t i = 0; i < kColorMatching.size(); ++i) {
    const double radiance = BlackBodyRadiance(380 + 5 * static_cast<double>(i), temperature);
    for (int c = 0; c < 3; ++c) xyz[c] += radiance * kColorMatching[i][c];
  }
  const double sum = xyz[0] + xyz[1] + xyz[2];
  // At 0 K the exponent is infinite and every strength 0; below that the strengths are negative.
  // Both end here instead of in a division.
  if (!(sum > 0)) return {};  // too cold to be seen
  return {xyz[0] / sum, xyz[1] / sum, xyz[2] / sum};
}

double CColorSystemModel::BlackBodyRadiance(double wavelength, double temperature) {
  const double metres = wavelength * 1e-9;
  // Planck's law, with the two radiation constants in metres and kelvin. At 560 nm and 5000 K the
  // exponent is about 5.14.
  return 3.74183e-16 * std::pow(metres, -5) / (std::exp(0.014388 / (metres * temperature)) - 1);
}

Matrix CColorSystemModel::GetXYZToRGBMatrix() const {
  const Vector red = ToXYZ(m_system.red), green = ToXYZ(m_system.green), blue = ToXYZ(m_system.blue);
  // Each row is perpendicular to the two other primaries, so it gives 0 for them and answers to
  // its own alone.
  Matrix matrix = {Cross(green, blue), Cross(blue, red), Cross(red, green)};
  for (Vector& row : matrix) {
    // What the row makes of white with a Y of 1. Dividing by it turns that white into 1, 1, 1,
    // which needs a white whose y isn't 0.
    const double scale = Dot(row, ToXYZ(m_system.white)) / m_system.white.y;
    for (double& entry : row) entry /= scale;
  }
  return matrix;
}

Vector CColorSystemModel::XYZToRGB(const Vector& xyz) const { return Times(GetXYZToRGBMatrix(), xyz); }

Vector CColorSystemModel::RGBToXYZ(const Vector& rgb) const {
  Matrix matrix = GetXYZToRGBMatrix();
  InvertMatrix(matrix);
  return Times(matrix, rgb);
}

uint32_t CColorSystemModel::XYZToPackedRGB(const Vector& xyz) const {
  Vector rgb = XYZToRGB(xyz);
  // The order matters: a power of a negative number is no number, so white is added before the
  // curve. Scaling comes last, so that the largest channel ends at 1 whatever the curve did to it.
  ConstrainRGB(rgb);
  GammaCorrectRGB(rgb);
  NormalizeRGB(rgb);
  uint32_t packed = 0;
  for (int i = 0; i < 3; ++i) packed |= static_cast<uint32_t>(SaturateToInt(rgb[i] * 255) & 255) << 8 * i;
  return packed;
}

bool CColorSystemModel::InvertMatrix(Matrix& matrix) {
  Matrix inverse = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  // Gauss-Jordan without swapping rows: what turns the matrix into the identity turns the identity
  // into the inverse. On false the matrix may be partly reduced already.
  for (size_t k = 0; k < 3; ++k) {
    const double pivot = matrix[k][k];
    if (pivot == 0) return false;
    for (size_t j = 0; j < 3; ++j) matrix[k][j] /= pivot, inverse[k][j] /= pivot;
    for (size_t i = 0; i < 3; ++i) {
      if (i == k) continue;
      // Kept apart, because the loop sets this entry to 0 while later columns still need it; the
      // same goes for the pivot.
      const double share = matrix[i][k];
      for (size_t j = 0; j < 3; ++j)
        matrix[i][j] -= share * matrix[k][j], inverse[i][j] -= share * inverse[k][j];
    }
  }
  matrix = inverse;
  return true;
}

bool CColorSystemModel::ConstrainRGB(Vector& rgb) {
  // For 0.5, -0.2, 0.1 this is 0.2, and the colour becomes 0.7, 0, 0.3.
  const double white = -std::min({0.0, rgb[0], rgb[1], rgb[2]});
  if (!(white > 0)) return false;
  for (double& channel : rgb) channel += white;
  return true;
}

void CColorSystemModel::NormalizeRGB(Vector& rgb) {
  const double most = std::max({rgb[0], rgb[1], rgb[2]});
  if (!(most > 0)) return;
  const double scale = 1 / most;
  for (double& channel : rgb) channel *= scale;
}

double CColorSystemModel::GammaCorrect(double value) const { return ApplyCurve(m_system.gamma, value); }

void CColorSystemModel::GammaCorrectRGB(Vector& rgb) const {
  for (double& channel : rgb) channel = GammaCorrect(channel);
}

// The v here is one and a half times that of the 1960 diagram in XYZToTemperature, so the two
// can't be exchanged. D65 lies at about 0.1978, 0.4683.
Chromaticity CColorSystemModel::XYToUV(const Chromaticity& xy) {
  const double sum = -2 * xy.x + 12 * xy.y + 3;
  return {4 * xy.x / sum, 9 * xy.y / sum};
}

Chromaticity CColorSystemModel::UVToXY(const Chromaticity& uv) {
  const double sum = 6 * uv.x - 16 * uv.y + 12;
  return {9 * uv.x / sum, 4 * uv.y / sum};
}
