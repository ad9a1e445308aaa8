/*
 * Checks the conversion between RGB and HSL at 8 and 16 bits. Known colours fix the scale of hue,
 * saturation and lightness, and a grid over the whole cube then goes there and back.
 */
#include "imaging/core/HSL.h"

#include <gtest/gtest.h>

#include <array>

namespace {

using Color = std::array<int, 3>;

TEST(HSL, ConvertsStatedColors) {
  struct {
    const char* name;
    Color rgb;
    float hue, saturation, lightness;
  } rows[] = {{"black", {0, 0, 0}, kNoHue, 0, 0},
              {"grey", {51, 51, 51}, kNoHue, 0, 0.2f},
              {"white", {255, 255, 255}, kNoHue, 0, 1},
              {"red", {255, 0, 0}, 1, 1, 0.5f},
              {"yellow", {255, 255, 0}, 1 / 6.f, 1, 0.5f},
              {"green", {0, 255, 0}, 1 / 3.f, 1, 0.5f},
              {"cyan", {0, 255, 255}, 1 / 2.f, 1, 0.5f},
              {"blue", {0, 0, 255}, 2 / 3.f, 1, 0.5f},
              {"magenta", {255, 0, 255}, 5 / 6.f, 1, 0.5f},
              {"pale rose", {255, 204, 204}, 1, 1, 0.9f},
              {"dull orange", {102, 76, 51}, 0.0817f, 1 / 3.f, 0.3f}};
  for (auto& r : rows) {
    // 255 * 257 = 65535, so the factor gives each 8-bit colour its exact 16-bit equal and both
    // functions must agree.
    for (int scale : {1, 257}) {
      float hue, saturation, lightness;
      auto convert = scale == 1 ? RGBToHSL8 : RGBToHSL16;
      convert(r.rgb[0] * scale, r.rgb[1] * scale, r.rgb[2] * scale, hue, saturation, lightness);
      EXPECT_NEAR(hue, r.hue, 1e-4) << r.name << scale;
      EXPECT_NEAR(saturation, r.saturation, 1e-6) << r.name << scale;
      EXPECT_NEAR(lightness, r.lightness, 1e-6) << r.name << scale;
    }
  }
}

TEST(HSL, ColorsComeBack) {
  float h, s, l;
  // Steps of 5 still reach 255 and give 52 values for each channel. ASSERT ends the test at the
  // first wrong one instead of reporting thousands.
  for (int red = 0; red < 256; red += 5) {
    for (int green = 0; green < 256; green += 5) {
      for (int blue = 0; blue < 256; blue += 5) {
        BYTE r, g, b;
        RGBToHSL8(red, green, blue, h, s, l);
        HSLToRGB8(h, s, l, r, g, b);
        ASSERT_EQ((Color{r, g, b}), (Color{red, green, blue}));
        WORD wideR, wideG, wideB;
        RGBToHSL16(red * 257, green * 257, blue * 257, h, s, l);
        HSLToRGB16(h, s, l, wideR, wideG, wideB);
        // At 16 bits a float round trip may miss by one level; at 8 bits it must be exact.
        ASSERT_NEAR(wideR, red * 257, 1);
        ASSERT_NEAR(wideG, green * 257, 1);
        ASSERT_NEAR(wideB, blue * 257, 1);
      }
    }
  }
}

}  // namespace
