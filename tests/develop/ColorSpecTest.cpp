/*
 * Checks how a camera's matrices and the white of a light lead to a common connection space. A
 * profile is tested for usable matrices, then a spec made from it is given a white, tells what the
 * camera sees of it and finds the white again from that. Setting the white comes first, since both
 * the camera white and the matrix to the connection space depend on it.
 */
#include "develop/dng/ColorSpec.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr Chromaticity kD50 = {0.3457, 0.3585};

// The first row sets the number of columns, so there must be at least one row and none may be
// longer than the first.
dng_matrix MakeMatrix(std::initializer_list<std::initializer_list<double>> rows) {
  dng_matrix matrix = {.rows = static_cast<int>(rows.size()),
                       .columns = static_cast<int>(rows.begin()->size())};
  for (int i = 0; i < matrix.rows; ++i)
    std::copy(rows.begin()[i].begin(), rows.begin()[i].end(), matrix.entries[i].begin());
  return matrix;
}

const dng_matrix kCamera = MakeMatrix({{0.65, -0.1, -0.06}, {-0.45, 1.25, 0.22}, {-0.1, 0.2, 0.6}});
const dng_matrix kUnderLamps = MakeMatrix({{0.8, -0.2, -0.1}, {-0.4, 1.2, 0.2}, {-0.05, 0.15, 0.7}});
// The first three rows are those of kCamera, with a fourth plane added, so the matrix is no longer
// square.
const dng_matrix kFourPlanes =
    MakeMatrix({{0.65, -0.1, -0.06}, {-0.45, 1.25, 0.22}, {-0.1, 0.2, 0.6}, {-0.4, 1.2, 0.3}});

void ExpectNear(const dng_vector& a, const dng_vector& b, double tolerance) {
  ASSERT_EQ(a.count, b.count);
  for (int i = 0; i < a.count; ++i) EXPECT_NEAR(a.entries[i], b.entries[i], tolerance) << i;
}

TEST(ColorSpec, SpacesShareTheirWhite) {
  for (auto make : {dng_space_sRGB, dng_space_AdobeRGB, dng_space_ColorMatch, dng_space_ProPhoto}) {
    const dng_color_space space = make();
    // Full red, green and blue must give D50 in each space: 0.3457 / 0.3585 = 0.9643 for X, and (1
    // - 0.3457 - 0.3585) / 0.3585 = 0.8251 for Z.
    ExpectNear(space.toPCS * dng_vector{3, {1, 1, 1}}, {3, {0.9643, 1, 0.8251}}, 1e-4);
    ExpectNear(space.fromPCS * (space.toPCS * dng_vector{3, {0.1, 0.5, 0.9}}), {3, {0.1, 0.5, 0.9}}, 1e-9);
  }
  // The published matrix.
  const dng_matrix toPCS = dng_space_sRGB().toPCS;
  EXPECT_NEAR(toPCS.entries[0][0], 0.4361, 2e-4);
  EXPECT_NEAR(toPCS.entries[1][1], 0.7169, 2e-4);
  EXPECT_NEAR(toPCS.entries[2][2], 0.7142, 2e-4);
}

TEST(ColorSpec, ProfilesNeedMatricesWithAWayBack) {
  // The second row is twice the first, so the matrix loses a dimension and has no inverse.
  const dng_matrix flat = MakeMatrix({{1, 2, 3}, {2, 4, 6}, {1, 0, 1}});
  struct {
    const char* name;
    dng_matrix first, second;
    int planes;
    bool isValid;
  } rows[] = {{"one matrix", kCamera, {}, 3, true},
              {"two", kCamera, kUnderLamps, 3, true},
              {"four planes", kFourPlanes, {}, 4, true},
              {"none", {}, {}, 3, false},
              {"the second alone", {}, kCamera, 3, false},
              {"other planes", kCamera, {}, 4, false},
              {"two planes", MakeMatrix({{1, 0, 0}, {0, 1, 0}}), {}, 2, false},
              {"no way back", flat, {}, 3, false},
              {"nor for the second", kCamera, flat, 3, false}};
  for (auto& r : rows) {
    const dng_camera_profile profile = {.colorMatrix1 = r.first, .colorMatrix2 = r.second};
    EXPECT_EQ(profile.IsValid(r.planes), r.isValid) << r.name;
  }
}

// What the camera sees of a white tells the white again, and becomes the white of all spaces.
TEST(ColorSpec, FindsTheWhiteOfALight) {
  struct {
    const char* name;
    dng_camera_profile profile;
  } rows[] = {{"one matrix", {.colorMatrix1 = kCamera}},
              {"two", {.colorMatrix1 = kUnderLamps, .colorMatrix2 = kCamera}},
              {"the other way round",
               {.colorMatrix1 = kCamera,
                .colorMatrix2 = kUnderLamps,
                .calibrationIlluminant1 = 21,
                .calibrationIlluminant2 = 17}},
              {"one light twice",
               {.colorMatrix1 = kCamera, .colorMatrix2 = kUnderLamps, .calibrationIlluminant1 = 21}},
              {"four planes", {.colorMatrix1 = kFourPlanes}}};
  for (auto& r : rows) {
    SCOPED_TRACE(r.name);
    dng_color_spec spec(r.profile);
    for (double temperature : {2500, 3500, 5000, 9000}) {
      const Chromaticity light = dng_temperature{temperature, 10}.Get_xy_coord();
      spec.SetWhiteXY(light);
      // With two matrices the mix depends on the very white that is looked for, so this has to
      // settle on a white that agrees with its own mix. Swapping the matrices together with their
      // lights must not matter.
      const Chromaticity found = spec.NeutralToXY(spec.CameraWhite());
      EXPECT_NEAR(found.x, light.x, 1e-5) << temperature;
      EXPECT_NEAR(found.y, light.y, 1e-5) << temperature;
      const dng_vector white = spec.CameraToPCS() * spec.CameraWhite();
      // X / Y equals x / y, so the hue of the white can be compared without its brightness, which
      // the next check covers with a wider tolerance.
      EXPECT_NEAR(white.entries[0] / white.entries[1], kD50.x / kD50.y, 1e-3) << temperature;
      EXPECT_NEAR(white.entries[1], 1, 0.01) << temperature;
    }
  }
}

TEST(ColorSpec, LightsHaveTheirPlace) {
  const Chromaticity daylight = dng_temperature{5000, 0}.Get_xy_coord();
  EXPECT_NEAR(daylight.x, 0.3451, 1e-3);
  EXPECT_NEAR(daylight.y, 0.3516, 1e-3);
  // A positive tint leads away from the line of glowing bodies towards green, where y is higher.
  EXPECT_GT((dng_temperature{5000, 100}.Get_xy_coord().y), daylight.y);
  // Zero, negative, tiny, huge and undefined temperatures must all end at a place within the range
  // of real lights.
  for (double temperature : {0.0, -5.0, 1e-300, 1e300, std::nan("")}) {
    const Chromaticity place = dng_temperature{temperature, 0}.Get_xy_coord();
    EXPECT_GT(place.x, 0.2) << temperature;
    EXPECT_LT(place.x, 0.65) << temperature;
  }
}

TEST(ColorSpec, BearsWildWhites) {
  dng_color_spec spec({.colorMatrix1 = kUnderLamps, .colorMatrix2 = kCamera});
  for (double wild : {0.0, -1.0, 1e300, std::nan("")}) {
    spec.SetWhiteXY({wild, 0.3});
    // A comparison with NaN is false, so this refuses undefined entries as well as those that are
    // zero or negative.
    EXPECT_GT(spec.CameraWhite().MinEntry(), 0);
    spec.SetWhiteXY({0.3, wild});
    EXPECT_GT(spec.CameraWhite().MinEntry(), 0);
    const Chromaticity white = spec.NeutralToXY({3, {wild, wild, wild}});
    EXPECT_FALSE(std::isnan(white.x)) << wild;
  }
}

}  // namespace
