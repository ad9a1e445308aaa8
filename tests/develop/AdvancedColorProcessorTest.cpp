/*
 * Checks how colour settings become lookup tables and hue curves, mostly by sending synthetic
 * colours through the result. MakeHue supplies the input, Map sends it through the colour table,
 * and GetSpread measures the distance from grey. SetParameters has to succeed before any getter is
 * used, because the mode and its second argument decide which tables exist. Many checks compare
 * two processors, or input with output, so they hold without fixed expected colours.
 */
#include "develop/color/AdvancedColorProcessor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "develop/color/AppearanceTables.h"

namespace {

using Params = CAdvancedColorProcessorParams;
using Color = std::array<uint16_t, 3>;

// Input and output share one array, so Evaluate has to work in place. A table must exist, which
// mode 0 doesn't provide.
Color Map(const CAdvancedColorProcessor& processor, Color color) {
  processor.GetColorLUT()->Evaluate(color.data(), color.data());
  return color;
}

// Of a pure colour at so many degrees.
Color MakeHue(int degrees) {
  Color color;
  for (int i = 0; i < 3; ++i) {
    // The distance in degrees from the channel's own hue (0, 120 or 240), the short way round the
    // circle. Adding 540 keeps the remainder from going negative: 0 degrees against 240 gives 300
    // - 180 = 120.
    const int away = std::abs((degrees - 120 * i + 540) % 360 - 180);
    // Full within 60 degrees, falling to the floor at 120. For 30 degrees the distances are 30, 90
    // and 150, which gives 50000, 32500 and 15000.
    color[i] = static_cast<uint16_t>(15000 + std::clamp(120 - away, 0, 60) * 35000 / 60);
  }
  return color;
}

int GetSpread(const Color& color) { return std::ranges::max(color) - std::ranges::min(color); }

TEST(AdvancedColorProcessor, KeepsHueCurves) {
  CAdvancedColorProcessor processor;
  Params params;
  params.mode = 0;
  struct {
    float saturation;
    int percent;
  } rows[] = {{0.254F, 25}, {-0.254F, -24}, {std::nanf(""), 0}, {1e30F, INT32_MAX}};
  // The percentages fit adding a half and cutting towards zero: 25.4 + 0.5 gives 25, but -25.4 +
  // 0.5 = -24.9 gives -24. NaN becomes 0, and a value too large stops at the largest integer.
  for (auto& r : rows) {
    params.saturation = r.saturation;
    EXPECT_TRUE(processor.SetParameters(params, false));
    EXPECT_EQ(processor.GetHueCurves().saturationPercent, r.percent);
    EXPECT_FALSE(processor.GetHueCurves().isActive);
    EXPECT_EQ(processor.GetHueCurves().weights, nullptr);
  }
  // One changed entry, the last, is enough to make the curves active. Each curve is set back
  // afterwards, so the next one is tested alone.
  for (auto* curve : {&params.hueCurve, &params.saturationCurve, &params.lightnessCurve}) {
    (*curve)[255] = -1;
    EXPECT_TRUE(processor.SetParameters(params, false));
    EXPECT_TRUE(processor.GetHueCurves().isActive);
    (*curve)[255] = 0;
  }
  EXPECT_EQ(processor.GetColorLUT(), nullptr);
}

TEST(AdvancedColorProcessor, SparesSkin) {
  CAdvancedColorProcessor processor;
  Params params;
  params.mode = 0;
  struct {
    float strength, atSkin, elsewhere;
  } rows[] = {{0.5F, 0.15F, 1}, {-0.5F, 0.717F, 1}};
  for (auto& r : rows) {
    params.protectedSaturation = r.strength;
    ASSERT_TRUE(processor.SetParameters(params, false));
    const float* weights = processor.GetHueCurves().weights;
    ASSERT_TRUE(weights);
    // With 256 entries round the circle, 14 is about 20 degrees, the hue taken for skin further
    // down. Entries 0 and 255 are neighbours across the seam and keep nearly the same weight,
    // while 128 lies opposite.
    EXPECT_NEAR(weights[14], r.atSkin, 0.001);
    EXPECT_NEAR(weights[0], r.atSkin, 0.01);
    EXPECT_NEAR(weights[255], r.atSkin, 0.02);
    EXPECT_NEAR(weights[128], r.elsewhere, 0.001);
  }
}

TEST(AdvancedColorProcessor, LeavesColoursWithoutSettings) {
  CAdvancedColorProcessor processor;
  ASSERT_TRUE(processor.SetParameters({}, false));
  // The step divides 65535 into 15 equal parts, so both black and white are tested. The counter is
  // an int because a 16-bit one would wrap before the loop could end.
  for (int level = 0; level <= 65535; level += 4369) {
    const auto grey = static_cast<uint16_t>(level);
    for (uint16_t channel : Map(processor, {grey, grey, grey})) EXPECT_NEAR(channel, level, 50);
  }
  for (int degrees = 0; degrees < 360; degrees += 15) {
    const Color color = MakeHue(degrees), mapped = Map(processor, color);
    // Colours may move by about 5243 levels, far more than the 50 allowed for greys.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(mapped[i], color[i], 0.08 * 65535) << degrees;
  }
}

TEST(AdvancedColorProcessor, ChangesSaturation) {
  CAdvancedColorProcessor grey, dull, strong, spared;
  Params params;
  params.saturation = -1;
  ASSERT_TRUE(grey.SetParameters(params, false));
  params.saturation = -0.4F;
  ASSERT_TRUE(dull.SetParameters(params, false));
  params.saturation = 0.6F;
  ASSERT_TRUE(strong.SetParameters(params, false));
  // The plain saturation goes back to zero, so that the protected one acts alone.
  params.saturation = 0, params.protectedSaturation = 0.6F;
  ASSERT_TRUE(spared.SetParameters(params, false));
  for (int degrees = 0; degrees < 360; degrees += 30) {
    const Color color = MakeHue(degrees);
    EXPECT_EQ(GetSpread(Map(grey, color)), 0) << degrees;
    EXPECT_LT(GetSpread(Map(dull, color)), GetSpread(color)) << degrees;
    EXPECT_GT(GetSpread(Map(strong, color)), GetSpread(color)) << degrees;
  }
  // Skin gains less than grass.
  auto gain = [&](int degrees) {
    // Spread after the mapping divided by the spread before: 1 means unchanged, and more means
    // stronger colour.
    return static_cast<double>(GetSpread(Map(spared, MakeHue(degrees)))) / GetSpread(MakeHue(degrees));
  };
  EXPECT_LT(gain(20), gain(120) - 0.05);
}

TEST(AdvancedColorProcessor, TurnsOneBand) {
  CAdvancedColorProcessor plain, turned;
  Params params;
  ASSERT_TRUE(plain.SetParameters(params, false));
  params.hueBands[6] = 1;
  ASSERT_TRUE(turned.SetParameters(params, false));
  auto change = [&](int degrees) {
    // Compares with a processor without settings, not with the input, so that what the table
    // itself shifts isn't taken for an effect of the band.
    const Color before = Map(plain, MakeHue(degrees)), after = Map(turned, MakeHue(degrees));
    int most = 0;
    for (int i = 0; i < 3; ++i) most = std::max(most, std::abs(before[i] - after[i]));
    return most;
  };
  EXPECT_GT(change(240), 5000);
  for (int degrees : {0, 30, 60, 90, 120}) EXPECT_LT(change(degrees), 100) << degrees;
}

TEST(AdvancedColorProcessor, ColorizesWithOneHue) {
  CAdvancedColorProcessor processor;
  Params params;
  // A hue of 40 degrees lies between red and yellow, so every input must come out with red above
  // green and green above blue.
  params.mode = 2, params.colorizeSaturation = 0.5F, params.colorizeHue = 40;
  ASSERT_TRUE(processor.SetParameters(params, false));
  for (int degrees = 0; degrees < 360; degrees += 30) {
    const auto [red, green, blue] = Map(processor, MakeHue(degrees));
    EXPECT_GT(red, green) << degrees;
    EXPECT_GT(green, blue) << degrees;
  }
}

TEST(AdvancedColorProcessor, SlicesStandForSaturations) {
  CAdvancedColorProcessor processor, more;
  Params params;
  params.lightnessBands = {-1, 0.5F, 1, 0, 0, -0.5F, 1, 1};
  ASSERT_TRUE(processor.SetParameters(params, false));
  EXPECT_EQ(processor.GetSaturationLUT(), nullptr);
  ASSERT_TRUE(processor.SetParameters(params, true));
  const CColorLUT* slices = processor.GetSaturationLUT();
  ASSERT_TRUE(slices);
  // Both processors share the lightness bands, so the top slice can be compared with a colour
  // table built for full saturation.
  params.saturation = 1;
  ASSERT_TRUE(more.SetParameters(params, false));
  for (int degrees = 0; degrees < 360; degrees += 40) {
    const Color color = MakeHue(degrees);
    auto map = [&](int saturation) {
      const uint16_t input[] = {static_cast<uint16_t>(saturation), color[0], color[1], color[2]};
      // The first of the four inputs picks the saturation: 0 stands for -1, the middle for 0 and
      // 65535 for 1. The colour follows in the other three.
      Color output;
      slices->Evaluate(input, output.data());
      return output;
    };
    EXPECT_EQ(GetSpread(map(0)), 0) << degrees;
    // 0 lies half a level from its node.
    const Color middle = map(32768), expected = Map(processor, color), high = map(65535);
    for (int i = 0; i < 3; ++i) {
      EXPECT_NEAR(middle[i], expected[i], 1) << degrees;
      EXPECT_NEAR(high[i], Map(more, color)[i], 1) << degrees;
    }
  }
}

TEST(AdvancedColorProcessor, BearsWildSettings) {
  CAdvancedColorProcessor processor;
  // Infinite, NaN and huge values go into every setting at once, also with modes such as -7. Such
  // input has to be accepted, not refused; the resulting colours aren't checked.
  for (float wild : {1e30F, -1e30F, std::numeric_limits<float>::infinity(), std::nanf("")}) {
    for (int mode : {1, 2, 3, -7}) {
      Params params;
      params.mode = mode, params.saturation = wild, params.protectedSaturation = wild;
      params.colorizeSaturation = wild, params.colorizeHue = wild;
      params.hueBands.fill(wild), params.saturationBands.fill(wild), params.lightnessBands.fill(wild);
      EXPECT_TRUE(processor.SetParameters(params, true));
    }
  }
}

TEST(AdvancedColorProcessor, BandsBlendIntoEachOther) {
  AdvancedColorFields::Bands amounts;
  amounts.fill(0.7F);
  // Equal amounts must give a flat curve, so the shares of the bands add up to one at every hue,
  // also where they overlap.
  for (float value : BuildHueBandCurve(amounts)) EXPECT_FLOAT_EQ(value, 0.7F);
  amounts.fill(0);
  amounts[3] = 1;
  const auto curve = BuildHueBandCurve(amounts);
  // Turns degrees into the nearest of 256 steps: 91 gives 65 and 358 gives 255.
  auto at = [&](double degrees) { return curve[static_cast<size_t>(std::lrint(degrees * 256 / 360))]; };
  for (int degrees = 91; degrees < 133; degrees += 7) EXPECT_EQ(at(degrees), 1) << degrees;
  // About 0.607, the height of a bell curve one standard deviation from its top. The two flanks
  // lie evenly about 111.5 degrees, outside the stretch where the band has its full amount.
  EXPECT_NEAR(at(80), std::exp(-0.5), 0.05);
  EXPECT_NEAR(at(143), std::exp(-0.5), 0.05);
  for (int degrees : {0, 20, 200, 300, 358}) EXPECT_LT(at(degrees), 1e-4) << degrees;
}

TEST(AdvancedColorProcessor, ParamsDifferByEachField) {
  Params params;
  EXPECT_EQ(params.mode, 1);
  auto copy = params.Clone();
  EXPECT_TRUE(params.IsEqual(copy.get()));
  // The last band shows that the comparison reaches the end of the array, and that the clone holds
  // values of its own.
  params.lightnessBands[7] = 0.1F;
  EXPECT_FALSE(params.IsEqual(copy.get()));
}

}  // namespace
