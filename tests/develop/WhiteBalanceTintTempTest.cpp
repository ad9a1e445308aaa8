#include "develop/color/WhiteBalanceTintTemp.h"

#include <cmath>

#include "develop/color/ColorSystemModel.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

struct Factors {
  float red, green, blue;
};
Factors FactorsFor(float temperature, float tint) {
  Factors f;
  CWhiteBalanceTintTemp::GetChannelFactors(temperature, tint, f.red, f.green, f.blue);
  return f;
}

TEST(WhiteBalanceTintTempTest, OffsetsBecomeFactorsOfEqualBrightness) {
  // Of the light itself, and of the tint's share of 234.
  struct {
    const char* name;
    float temperature, tint;
    int kelvin;
    Factors ofTint;
  } rows[] = {
      {"cold", 0.5f, 0, 16242, {1, 1, 1}},
      {"warm", -0.5f, 0, 3455, {1, 1, 1}},
      {"coldest", 1.7f, 0, 50000, {1, 1, 1}},
      {"no number", NAN, 0, 1920, {1, 1, 1}},
      {"green", 0, 0.5f, 4990, {205 / 234.0f, 255 / 234.0f, 205 / 234.0f}},
      {"hardly any", 0, 0.004f, 4990, {1, 1, 1}},
  };
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    const Bgr24 light = CColorSystemModel().TemperatureToBGR(row.kelvin);
    const auto luma = static_cast<float>(CColorSystemModel::GetLightLuma(light));
    const Factors factors = FactorsFor(row.temperature, row.tint);
    EXPECT_NEAR(factors.red, light.red / luma * row.ofTint.red, 1e-5f);
    EXPECT_NEAR(factors.green, light.green / luma * row.ofTint.green, 1e-5f);
    EXPECT_NEAR(factors.blue, light.blue / luma * row.ofTint.blue, 1e-5f);
  }
  const Factors neutral = FactorsFor(0, 0);
  EXPECT_EQ(neutral.red * neutral.green * neutral.blue, 1);
}

class WhiteBalanceFilterTest : public ImagingTest {};

TEST_F(WhiteBalanceFilterTest, HighlightsBlackAndAlphaStay) {
  const Factors factors = FactorsFor(0.5f, 0);
  auto correct = [&](auto pixel, float amount) {
    using Pixel = decltype(pixel);
    CDIBHandle photo = NewDIB(MakeShape(Pixel::kFormat, {1, 1}));
    *PixelRow<Pixel>(*photo, 0) = pixel;
    CWhiteBalanceTintTempParams params;
    params.m_fTemperature = 0.5f, params.m_fStrength = amount;
    CWhiteBalanceTintTemp filter;
    return *PixelRow<Pixel>(*filter.Run(photo, &params), 0);
  };
  EXPECT_EQ(correct(Bgra32{255, 255, 255, 9}, 1), (Bgra32{255, 255, 255, 9}));
  EXPECT_EQ(correct(Bgra32{0, 0, 0, 255}, 1), (Bgra32{0, 0, 0, 255}));
  auto expected = [&](int full, float factor) {
    const float grey = static_cast<float>(full / 2 + 1), share = 1 - std::pow(0.502f, 8.0f);
    return std::min(grey + (grey / factor - grey) * share, static_cast<float>(full));
  };
  const Bgra32 bytes = correct(Bgra32{128, 128, 128, 7}, 1);
  EXPECT_NEAR(bytes.red, expected(255, factors.red), 1);
  EXPECT_NEAR(bytes.blue, expected(255, factors.blue), 1);
  const Rgba64 words = correct(Rgba64{32768, 32768, 32768, 77}, 1);
  EXPECT_NEAR(words.red, expected(65535, factors.red), 40);
  EXPECT_EQ(words.alpha, 77);
  EXPECT_EQ(correct(Bgra32{128, 128, 128, 7}, NAN), (Bgra32{128, 128, 128, 7}));
  EXPECT_EQ(correct(Rgba64{65535, 9, 60000, 7}, 1e30f).alpha, 7);
}

}  // namespace
