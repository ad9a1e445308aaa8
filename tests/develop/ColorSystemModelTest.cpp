/*
 * Checks the choice of a colour system and the ways between RGB, XYZ, temperature and tint. Some
 * functions are static and need no system, while the conversions between RGB and XYZ use the one
 * selected before. Inverse functions are mostly tested by sending a known value there and back.
 */
#include "develop/color/ColorSystemModel.h"

#include <gtest/gtest.h>

namespace {

TEST(ColorSystemModel, SelectsSystemWhiteAndCurve) {
  // Different numbers may select the same thing: systems 9 and 5 both give REC 709, gammas 0 and 2
  // the sRGB curve, and white 100 has the x of white 2.
  struct {
    uint32_t system, white, gamma;
    const char* name;
    double whiteX, curve;
  } rows[] = {{9, 7, 0, "CIE REC 709", 0.312713, kSrgbEncoding},
              {5, 2, 1, "CIE REC 709", 0.3457, kRec709Curve},
              {0, 3, 1, "NTSC", 0.312713, kRec709Curve},
              {8, 100, 2, "WIDE GAMUT RGB", 0.3457, kSrgbEncoding}};
  for (auto& r : rows) {
    CColorSystemModel model;
    model.SelectColorSystem(r.system, r.white, r.gamma);
    EXPECT_STREQ(model.GetColorSystem().name, r.name);
    EXPECT_EQ(model.GetColorSystem().white.x, r.whiteX) << r.name;
    EXPECT_EQ(model.GetColorSystem().gamma, r.curve) << r.name;
  }
}

TEST(ColorSystemModel, GivesLightsTheirColour) {
  struct {
    // Temperatures too low to glow visibly, as well as zero and negative ones, are black.
    int temperature, red, green, blue;
  } rows[] = {{3000, 255, 205, 152}, {6500, 208, 224, 255}, {26, 0, 0, 0}, {0, 0, 0, 0}, {-5000, 0, 0, 0}};
  for (auto& r : rows) {
    const Bgr24 color = CColorSystemModel().TemperatureToBGR(r.temperature);
    EXPECT_NEAR(color.red, r.red, 1) << r.temperature;
    EXPECT_NEAR(color.green, r.green, 1) << r.temperature;
    EXPECT_NEAR(color.blue, r.blue, 1) << r.temperature;
  }
  EXPECT_EQ(CColorSystemModel::TintToRGB(0), (Bgr24{255, 255, 255}));
  // Negative tints take the whole amount from green and half of it, rounded down, from blue: 255 -
  // 101 = 154 and 255 - 50 = 205. Positive ones take the amount from red and blue alike.
  EXPECT_EQ(CColorSystemModel::TintToRGB(-101), (Bgr24{255, 154, 205}));
  EXPECT_EQ(CColorSystemModel::TintToRGB(100), (Bgr24{155, 255, 155}));
}

TEST(ColorSystemModel, TellsTemperaturesFromColours) {
  for (int temperature : {2500, 4000, 5000, 6500, 10000}) {
    const auto found = CColorSystemModel::XYZToTemperature(CColorSystemModel::SpectrumToXYZ(temperature));
    EXPECT_NEAR(found.value_or(0), temperature, temperature * 0.005);
  }
  // On a line itself: 100 mired.
  const double u = 0.19032, v = 0.29326, sum = 2 * u - 8 * v + 4, x = 3 * u / sum, y = 2 * v / sum;
  EXPECT_NEAR(CColorSystemModel::XYZToTemperature({x, y, 1 - x - y}).value_or(0), 10000, 0.01);

  const CColorSystemModel model;
  EXPECT_NEAR(model.RGBToTemperature(0xFFFFFF), 5000, 20);
  // Black and the pure primaries at both ends lie too far from any glowing body, and 0 says that
  // there is no temperature.
  for (uint32_t color : {0x000000, 0x0000FF, 0xFF0000}) EXPECT_EQ(model.RGBToTemperature(color), 0) << color;
}

TEST(ColorSystemModel, FindsTheLightOfAColour) {
  CColorSystemModel model;
  // The limits bound the search, so they are set before it and have to enclose the 5200 and -18 to
  // be found.
  model.SetTemperatureTintLimits(4000, 6000, -30, 30);
  const Bgr24 body = model.TemperatureToBGR(5200), tint = CColorSystemModel::TintToRGB(-18);
  const auto luma = static_cast<float>(CColorSystemModel::GetLightLuma(body)),
             scale = static_cast<float>(CColorSystemModel::GetLightLuma(tint));
  // Builds the light channel by channel as body times tint. Each is divided by its own luma first,
  // so that brightness has no part in the search.
  const auto light =
      model.FindTemperatureAndTint(body.red / luma * tint.red / scale, body.green / luma * tint.green / scale,
                                   body.blue / luma * tint.blue / scale);
  ASSERT_TRUE(light);
  EXPECT_NEAR(light->temperature, 5200, 20);
  EXPECT_EQ(light->tint, -18);
  EXPECT_FALSE(model.FindTemperatureAndTint(1000, 0, 0));
}

TEST(ColorSystemModel, GoesToXYZAndBack) {
  for (uint32_t system = 0; system < std::size(kColorSystems); ++system) {
    CColorSystemModel model;
    model.SelectColorSystem(system, 7, 0);
    const auto& white = model.GetColorSystem().white;
    const auto xyz = model.RGBToXYZ({1, 1, 1});
    // Equal amounts of all primaries make the white of the system, and X / Y is x / y whatever the
    // brightness.
    EXPECT_NEAR(xyz[0] / xyz[1], white.x / white.y, 1e-9) << system;
    const auto rgb = model.XYZToRGB(model.RGBToXYZ({0.2, 0.7, 0.4}));
    EXPECT_NEAR(rgb[0], 0.2, 1e-9) << system;
    EXPECT_NEAR(rgb[1], 0.7, 1e-9) << system;
    EXPECT_NEAR(rgb[2], 0.4, 1e-9) << system;
  }
  const Chromaticity place = CColorSystemModel::UVToXY(CColorSystemModel::XYToUV({0.3, 0.4}));
  EXPECT_NEAR(place.x, 0.3, 1e-12);
  EXPECT_NEAR(place.y, 0.4, 1e-12);
  CColorSystemModel::Matrix singular = {};
  EXPECT_FALSE(CColorSystemModel::InvertMatrix(singular));
}

TEST(ColorSystemModel, FillsTransferTables) {
  struct {
    // Even curves lighten and the odd ones after them darken again. Curve 3 is a power of 1.8:
    // 0.5^1.8 * 65535 = 18820, and curve 2 its inverse with 44590.
    int curve, middle;  // for half of the scale
  } rows[] = {{0, 48192}, {1, 14027}, {2, 44590}, {3, 18820}, {4, 47824}, {5, 14263}};
  for (auto& r : rows) {
    std::vector<int> table(65536, -1);
    CColorSystemModel::BuildTransferTable(r.curve, table);
    EXPECT_EQ(table[0], 0) << r.curve;
    EXPECT_EQ(table[32768], r.middle) << r.curve;
    EXPECT_GT(table[65535], 65500) << r.curve;
  }
  std::vector<int> untouched(256, -1);
  // Curves outside 0 to 5 must leave the table alone, and an empty table must be borne as well.
  for (int curve : {-1, 6}) CColorSystemModel::BuildTransferTable(curve, untouched);
  EXPECT_EQ(untouched, std::vector<int>(256, -1));
  CColorSystemModel::BuildTransferTable(0, {});
}

}  // namespace
