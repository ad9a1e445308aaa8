#include "develop/render/ToneTables.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numeric>

#include "develop/render/ToneCurveTables.h"

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(ToneTables, ChangeNothingByDefault) {
  for (int full : {255, 65535}) {
    std::vector<int> levels(full + 1);
    std::iota(levels.begin(), levels.end(), 0);
    EXPECT_EQ(MakeExposureTable(levels, 0, 1), levels);
    EXPECT_EQ(MakeToneTable(full, ToneAmounts(ExposureSettings())), levels);
  }
  const ChannelGains gains = ComputeWhiteBalanceGains({.Active = 1});
  EXPECT_EQ(gains.red * gains.green * gains.blue, 1);
  EXPECT_FALSE(MakeColorParams({}, false));
}

TEST(ToneTables, WhiteBalanceTakesOutTheLight) {
  auto gains = [](int temperature, int tint, int strength = 100) {
    return ComputeWhiteBalanceGains(
        {.Active = 1, .AsShot = 0, .Temperature = temperature, .Tint = tint, .Strength = strength});
  };
  const ChannelGains warm = gains(3000, 0), cold = gains(9000, 0);
  EXPECT_LT(warm.red, 1);
  EXPECT_GT(warm.blue, 1.3);
  EXPECT_GT(cold.red, 1);
  EXPECT_LT(cold.blue, 1);
  EXPECT_LT(gains(5000, -50).red, gains(5000, -50).green);
  EXPECT_EQ(gains(3000, 0, 0).blue, 1);
  EXPECT_EQ(gains(0, 0).blue, 1);
  // Lights without any blue, or none at all.
  for (int temperature : {-1, 0, 20, 500}) {
    for (double gain : {gains(temperature, 1).red, gains(temperature, 1).blue}) {
      EXPECT_GT(gain, 0) << temperature;
      EXPECT_LE(gain, 65535) << temperature;
    }
  }
  EXPECT_FALSE(IsWhiteBalanceActive({.Active = 1, .AsShot = 0}));
  EXPECT_TRUE(IsWhiteBalanceActive({.Active = 1, .AsShot = 0, .Tint = 1}));
  const std::vector<int> weights = MakeWhiteBalanceWeights(255);
  EXPECT_EQ(weights[0], 16384);
  EXPECT_EQ(weights[128], 16318);
  EXPECT_EQ(weights[255], 0);
}

TEST(ToneTables, ExposureGoesByLevels) {
  EXPECT_EQ(ExposeLevel(255, 255, 1, 1), 255);
  EXPECT_LT(ExposeLevel(200, 255, 1, 1), 200);
  EXPECT_GT(ExposeLevel(100, 255, 0, 2), 100);
  std::vector<int> levels(256), mirrored(256);
  std::iota(levels.begin(), levels.end(), 0);
  std::reverse_copy(levels.begin(), levels.end(), mirrored.begin());
  LocalExposureTable table;
  table.Prepare(levels, 1, 0);
  for (int level : {0, 1, 100, 255}) {
    EXPECT_EQ(table.GetRow(level)[128], level);  // 0 EV
    EXPECT_LE(table.GetRow(level)[0], level);
    EXPECT_GE(table.GetRow(level)[255], level);
  }
  table.Prepare(levels, 1, 0.5);
  const int recovered = table.GetRow(200)[128];
  EXPECT_LT(recovered, 200);
  table.Prepare(levels, 1, 0.50005);
  EXPECT_EQ(table.GetRow(200)[128], recovered);
  table.Prepare(mirrored, 1, 0.5);
  EXPECT_EQ(table.GetRow(55)[128], recovered);
}

TEST(ToneTables, ToneHasItsOrder) {
  struct {
    const char* name;
    ExposureSettings settings;
    int level, result;
  } rows[] = {{"black level", {.Active = 1, .BlackLevel = 51}, 102, 64},
              {"white level", {.Active = 1, .WhiteLevel = 204}, 102, 128},
              {"switched off", {.Active = 0, .Contrast = 50, .WhiteLevel = 204}, 102, 102},
              {"fill light", {.Active = 1, .FillLight = 0.5}, 128, 179},
              {"fill light below black", {.Active = 1, .FillLight = 0.5, .BlackLevel = 51}, 0, 0},
              {"contrast", {.Active = 1, .Contrast = 50}, 64, 38},
              {"less contrast", {.Active = 1, .Contrast = -50}, 64, 77},
              {"contrast around the middle", {.Active = 1, .Contrast = 100}, 128, 129},
              {"no range", {.Active = 1, .BlackLevel = 100, .WhiteLevel = 100}, 70, 70}};
  for (auto& r : rows) EXPECT_EQ(ToneLevel(r.level, 255, ToneAmounts(r.settings)), r.result) << r.name;
}

TEST(ToneTables, BearWildNumbers) {
  for (double wild : {kInfinity, -kInfinity, std::nan(""), 1e300, -1e300}) {
    ExposeLevel(100, 255, wild, 1), ExposeLevel(100, 255, 0, wild);
    ToneAmounts amounts;
    amounts.SetContrast(wild), amounts.SetFillLight(wild);
    ToneLevel(100, 255, amounts);
    LocalExposureTable table;
    table.Prepare({0}, 1, wild);
    EXPECT_EQ(table.GetRow(0)[128], 0);
  }
  ExposureSettings settings = {.Active = 1, .HighlightRecovery = 1e300, .Saturation = INT32_MAX};
  CDevelopParams params;
  params.Exposure = settings;
  EXPECT_TRUE(MakeColorParams(params, false));
}

TEST(ToneTables, ColourSettingsGoByTheMode) {
  CDevelopParams settings;
  settings.Exposure = {.Active = 1, .HighlightRecovery = 0.05};
  ASSERT_TRUE(MakeColorParams(settings, false));
  EXPECT_FLOAT_EQ(MakeColorParams(settings, false)->saturation, 0.01F);
  EXPECT_FALSE(MakeColorParams(settings, true));

  settings.AdvancedHSL.Active = 1, settings.AdvancedHSL.HueSliders[3] = 50;
  settings.AdvancedHSL.HueCurve[7] = 8, settings.AdvancedHSL.BrightnessCurve[9] = 10;
  settings.AdvancedBlackAndWhite = {
      .Active = 1, .BrightnessBandValues = {20}, .TintAmount = 30, .TintHue = 40};
  settings.AdvancedHSL.Mode = 0;
  auto params = MakeColorParams(settings, true);
  ASSERT_TRUE(params);
  EXPECT_EQ(params->mode, 0);
  EXPECT_EQ(params->hueCurve[7], 8);
  EXPECT_EQ(params->lightnessCurve[9], 10);
  EXPECT_EQ(params->hueBands[3], 0);

  settings.AdvancedHSL.Mode = 1;
  params = MakeColorParams(settings, true);
  EXPECT_FLOAT_EQ(params->hueBands[3], 0.5F);
  EXPECT_EQ(params->hueCurve[7], 0);

  settings.Exposure.Treatment = 1;
  params = MakeColorParams(settings, true);
  EXPECT_EQ(params->mode, 2);
  EXPECT_FLOAT_EQ(params->lightnessBands[0], 0.2F);
  EXPECT_FLOAT_EQ(params->colorizeSaturation, 0.3F);
  EXPECT_EQ(params->colorizeHue, 40);
  EXPECT_EQ(params->hueBands[3], 0);
}

TEST(ToneTables, CrossProcessCurvesStayInRange) {
  const auto curves = BuildCrossProcessCurves<Bgr24>();
  EXPECT_EQ(curves[0], (Bgr24{26, 0, 0}));
  EXPECT_EQ(curves[255], (Bgr24{230, 255, 255}));
  EXPECT_EQ(BuildCrossProcessCurves<Rgba64>()[65535].red, 65535);
}

CurveNodes MakeCurve(std::initializer_list<std::pair<double, double>> nodes, double gamma = 1) {
  CurveNodes curve = {
      .NodeCount = static_cast<int>(nodes.size()), .NodesX = {}, .NodesY = {}, .Gamma = gamma};
  for (size_t i = 0; i < nodes.size(); ++i)
    curve.NodesX[i] = nodes.begin()[i].first, curve.NodesY[i] = nodes.begin()[i].second;
  return curve;
}

TEST(ToneCurveTables, FollowTheCurves) {
  const CurveNodes identity, rising = MakeCurve({{0, 0}, {0.5, 0.75}, {1, 1}}),
                             falling = MakeCurve({{0, 1}, {1, 0}});
  struct {
    const char* name;
    ToneCurveTables::Curves curves;
    bool isGrey;
    int red, green;  // of the level 100
  } rows[] = {{"identity", {}, false, 100, 100},
              {"all channels", {falling}, false, 155, 155},
              {"one channel", {identity, falling}, false, 155, 100},
              {"the channel's own first", {rising, falling}, false, 216, 160},
              {"greys", {falling, falling, rising}, true, 155, 155},
              {"gamma", {MakeCurve({{0, 0}, {1, 1}}, 2)}, false, 160, 160},
              {"no gamma", {MakeCurve({{0, 0}, {1, 1}}, 0)}, false, 100, 100},
              {"negative gamma", {MakeCurve({{0, 0}, {1, 1}}, -1)}, false, 100, 100},
              {"no node", {MakeCurve({})}, false, 100, 100},
              {"one node", {MakeCurve({{0.5, 0.2}})}, false, 100, 100},
              {"one place", {MakeCurve({{0.5, 0.2}, {0.5, 0.9}})}, false, 100, 100}};
  for (auto& r : rows) {
    ToneCurveTables tables;
    ASSERT_TRUE(tables.Prepare(r.curves, 256, r.isGrey)) << r.name;
    EXPECT_NEAR(tables.GetTable(0)[100], r.red, 1) << r.name;
    EXPECT_NEAR(tables.GetTable(1)[100], r.green, 1) << r.name;
  }
}

TEST(ToneCurveTables, AreMadeAnewForOtherSettings) {
  ToneCurveTables tables;
  const CurveNodes falling = MakeCurve({{0, 1}, {1, 0}});
  ASSERT_TRUE(tables.Prepare({CurveNodes(), falling}, 256, false));
  EXPECT_EQ(tables.GetTable(0)[0], 255);
  ASSERT_TRUE(tables.Prepare({CurveNodes(), falling}, 65536, false));
  EXPECT_EQ(tables.GetTable(0)[0], 65535);
  ASSERT_TRUE(tables.Prepare({CurveNodes(), falling}, 65536, true));
  EXPECT_EQ(tables.GetTable(0)[0], 0);
  ASSERT_TRUE(tables.Prepare({}, 65536, true));
  CurveNodes tooMany;
  tooMany.NodeCount = 257;
  EXPECT_FALSE(tables.Prepare({tooMany}, 65536, true));
  EXPECT_TRUE(tables.IsEmpty());
  EXPECT_TRUE(tables.Prepare({}, 65536, true));
  for (double wild : {std::nan(""), kInfinity, -1e300})
    EXPECT_TRUE(tables.Prepare({MakeCurve({{0, wild}, {wild, 1}, {0.5, 0.5}}, wild)}, 256, false));
}

}  // namespace
