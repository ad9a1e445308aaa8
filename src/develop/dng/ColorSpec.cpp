/*
 * Builds the matrices between camera colours, XYZ under D50 and the usual RGB spaces, and finds
 * the light a picture was taken in. A dng_color_spec blends the two matrices of a profile by the
 * mired of the white. NeutralToXY searches for the white that fits a camera neutral and changes
 * nothing in the object. SetWhiteXY takes a white and stores the results, so CameraWhite and
 * CameraToPCS mean something only after it has been called.
 */
#include "develop/dng/ColorSpec.h"

#include <algorithm>
#include <cmath>

#include "develop/color/ColorSystemModel.h"

namespace {

constexpr Chromaticity kD50 = {0.3457, 0.3585}, kD65 = {0.3127, 0.3290};

// --- Assumptions: no file that we know confirms these numbers

// Kelvin of the lights that matrices are made for; 0 for others.
double GetIlluminantTemperature(int illuminant) {
  switch (illuminant) {
    case 17: return 2850;
    case 20: return 5500;
    case 21: return 6500;
    case 22: return 7500;
    case 23: return 5000;
    case 24: return 3200;
    default: return 0;
  }
}

// A tint of this size would be as far from the other lights as 1 in the diagram of 1960.
constexpr double kTintScale = -3000;

// Channels of the camera's white, and how far two whites may lie apart in one channel.
constexpr double kDarkestWhite = 0.001, kLeastChange = 0.1, kMostChange = 10;

constexpr int kNeutralRounds = 30;

// ---

dng_matrix MakeMatrix(const std::array<std::array<double, 3>, 3>& rows) {
  dng_matrix matrix = {.rows = 3, .columns = 3};
  for (int i = 0; i < 3; ++i) std::copy(rows[i].begin(), rows[i].end(), matrix.entries[i].begin());
  return matrix;
}

// With a Y of 1. Places outside the diagram count as its edge.
dng_vector ToXYZ(const Chromaticity& place) {
  const auto limit = [](double share) { return share > 1e-6 ? std::min(share, 1 - 1e-6) : 1e-6; };
  double x = limit(place.x), y = limit(place.y);
  // Shrinks both shares alike until a little is left for Z, so that Z never becomes negative.
  if (const double sum = x + y; sum > 1 - 1e-6) x *= (1 - 1e-6) / sum, y *= (1 - 1e-6) / sum;
  return {3, {x / y, 1, (1 - x - y) / y}};
}

Chromaticity ToXY(const dng_vector& xyz) {
  const double sum = xyz.entries[0] + xyz.entries[1] + xyz.entries[2];
  return sum > 0 ? Chromaticity{xyz.entries[0] / sum, xyz.entries[1] / sum} : kD50;
}

// What colours become when the eye has got used to the other white.
dng_matrix MapWhite(const Chromaticity& from, const Chromaticity& to) {
  // Goes to cone responses, scales each one by the ratio of the two whites, and comes back. The
  // limits keep a white with hardly any response in one channel from blowing colours up or wiping
  // them out.
  const dng_matrix cones =
      MakeMatrix({{{0.8951, 0.2664, -0.1614}, {-0.7502, 1.7135, 0.0367}, {0.0389, -0.0685, 1.0296}}});
  const dng_vector before = cones * ToXYZ(from), after = cones * ToXYZ(to);
  dng_vector change = {.count = 3};
  for (int i = 0; i < 3; ++i)
    change.entries[i] = std::clamp(std::max(after.entries[i], 0.0) / std::max(before.entries[i], 1e-6),
                                   kLeastChange, kMostChange);
  return Invert(cones) * change.AsDiagonal() * cones;
}

dng_color_space MakeSpace(Chromaticity red, Chromaticity green, Chromaticity blue, Chromaticity white) {
  const dng_vector columns[] = {ToXYZ(red), ToXYZ(green), ToXYZ(blue)};
  dng_matrix colors = {.rows = 3, .columns = 3};
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) colors.entries[i][j] = columns[j].entries[i];
  // How much of each primary it takes to add up to the white. With these shares, an RGB of 1, 1, 1
  // lands on the white of the space, which MapWhite then carries to D50.
  const dng_vector shares = Invert(colors) * ToXYZ(white);
  const dng_matrix toPCS = MapWhite(white, kD50) * colors * shares.AsDiagonal();
  return {toPCS, Invert(toPCS)};
}

// Mired are a million divided by kelvin, so 5000 K is 200. A white without a temperature counts as
// one end of the scale: the last line of the table if it is redder than D50, else 0.
double FindMired(const Chromaticity& white) {
  const dng_vector xyz = ToXYZ(white);
  const auto temperature =
      CColorSystemModel::XYZToTemperature({xyz.entries[0], xyz.entries[1], xyz.entries[2]});
  if (temperature) return 1e6 / *temperature;
  return white.x > kD50.x ? kIsotemperatureLines.back().mired : 0;
}

}  // namespace

dng_color_space dng_space_sRGB() { return MakeSpace({0.64, 0.33}, {0.30, 0.60}, {0.15, 0.06}, kD65); }
dng_color_space dng_space_AdobeRGB() { return MakeSpace({0.64, 0.33}, {0.21, 0.71}, {0.15, 0.06}, kD65); }
dng_color_space dng_space_ColorMatch() {
  return MakeSpace({0.630, 0.340}, {0.295, 0.605}, {0.150, 0.075}, kD50);
}
dng_color_space dng_space_ProPhoto() {
  return MakeSpace({0.7347, 0.2653}, {0.1596, 0.8404}, {0.0366, 0.0001}, kD50);
}

bool dng_camera_profile::IsValid(int planes) const {
  // A matrix has to lead from XYZ to all planes and also have a way back, since dng_color_spec
  // inverts it. The second matrix may be missing.
  const auto leadsThere = [planes](const dng_matrix& matrix, const dng_matrix& reduction) {
    return matrix.rows == planes && matrix.columns == 3 && !Invert(matrix, reduction).IsEmpty();
  };
  return leadsThere(colorMatrix1, reductionMatrix1) &&
         (colorMatrix2.IsEmpty() || leadsThere(colorMatrix2, reductionMatrix2));
}

Chromaticity dng_temperature::Get_xy_coord() const {
  const auto& lines = kIsotemperatureLines;
  // Nothing glows at 0 kelvin: the table ends before.
  const double mired = temperature > 0 ? std::min(1e6 / temperature, lines.back().mired) : lines.back().mired;
  // The search leaves out the first line, so there is always one before the match, and ends at the
  // last line when none fits.
  const auto next = std::find_if(lines.begin() + 1, lines.end() - 1,
                                 [mired](const IsotemperatureLine& line) { return line.mired >= mired; });
  const IsotemperatureLine &a = next[-1], &b = *next;
  const double way = (mired - a.mired) / (b.mired - a.mired);
  // The slopes become directions of length 1 before they are mixed, and the mixture is brought
  // back to length 1 below. A tint of 150 thus moves the place by exactly 0.05 along the line,
  // whatever its slope.
  const double lengthA = std::hypot(1, a.slope), lengthB = std::hypot(1, b.slope);
  const double alongU = std::lerp(1 / lengthA, 1 / lengthB, way),
               alongV = std::lerp(a.slope / lengthA, b.slope / lengthB, way);
  const double shift = tint / kTintScale / std::hypot(alongU, alongV);
  const double u = std::lerp(a.u, b.u, way) + shift * alongU, v = std::lerp(a.v, b.v, way) + shift * alongV;
  // From u and v of 1960 to x and y: u = 0.2 and v = 0.3 give a sum of 1, so x and y are both 0.3.
  const double sum = u - 4 * v + 2;
  return {1.5 * u / sum, v / sum};
}

dng_color_spec::dng_color_spec(const dng_camera_profile& profile) : m_profile(profile) {
  const double first = GetIlluminantTemperature(profile.calibrationIlluminant1),
               second = GetIlluminantTemperature(profile.calibrationIlluminant2);
  // One matrix serves all lights, and so does the first of two whose lights can't be told apart.
  if (profile.colorMatrix2.IsEmpty() || first == 0 || second == 0 || first == second) return;
  // Without this both stay 0, and their being equal tells FindMatrices to use the first matrix
  // alone.
  m_mired1 = 1e6 / first, m_mired2 = 1e6 / second;
}

dng_color_spec::Matrices dng_color_spec::FindMatrices(const Chromaticity& white) const {
  if (m_mired1 == m_mired2) return {m_profile.colorMatrix1, m_profile.reductionMatrix1};
  // 1 at the first light and 0 at the second, whichever is warmer; whites beyond them get the
  // nearer matrix. With illuminants 17 and 21, at about 351 and 154 mired, a white of 200 mired
  // takes 0.23 of the first.
  const double share = std::clamp((FindMired(white) - m_mired2) / (m_mired1 - m_mired2), 0.0, 1.0);
  const auto mix = [share](const dng_matrix& a, const dng_matrix& b) { return share * a + (1 - share) * b; };
  return {mix(m_profile.colorMatrix1, m_profile.colorMatrix2),
          mix(m_profile.reductionMatrix1, m_profile.reductionMatrix2)};
}

// The light decides on the matrix, and the matrix on the light.
Chromaticity dng_color_spec::NeutralToXY(const dng_vector& neutral) const {
  // Starts from D50 and repeats until the white moves by less than 1e-7. With a single matrix the
  // second round already repeats the first. If the rounds run out, the middle of the last two
  // whites is the answer.
  Chromaticity last = kD50;
  for (int round = 1;; ++round) {
    const Matrices matrices = FindMatrices(last);
    const Chromaticity next = ToXY(Invert(matrices.color, matrices.reduction) * neutral);
    if (std::abs(next.x - last.x) + std::abs(next.y - last.y) < 1e-7) return next;
    if (round == kNeutralRounds) return {(last.x + next.x) / 2, (last.y + next.y) / 2};  // it swings
    last = next;
  }
}

void dng_color_spec::SetWhiteXY(const Chromaticity& white) {
  const Matrices matrices = FindMatrices(white);
  m_cameraWhite = matrices.color * ToXYZ(white);
  // Divides by the largest channel, which becomes 1, and lifts very dark ones to the least value,
  // so that no channel ends up as 0.
  const double most = m_cameraWhite.MaxEntry();
  for (double& entry : m_cameraWhite.entries)
    entry = entry > kDarkestWhite * most ? std::min(entry / most, 1.0) : kDarkestWhite;

  // Read from the right: from D50 to the white of the picture, then to the camera. Scaling so that
  // white has 1 as its largest channel before inverting makes the camera's white, scaled the same
  // way, come out as D50 white. With more than three planes the reduction matrix helps to choose
  // the inverse.
  const dng_matrix fromPCS = matrices.color * MapWhite(kD50, white);
  m_cameraToPCS = Invert(1 / (fromPCS * ToXYZ(kD50)).MaxEntry() * fromPCS, matrices.reduction);
}
