#include "imaging/processing/ToneLevels.h"

#include "ImagingTest.h"
#include "imaging/core/Pixels.h"

namespace {

struct ToneLevels : ImagingTest {
  // Every level once.
  CDIBHandle MakeRamp(int bits) {
    CDIBHandle ramp = NewDIB({.width = 1 << bits, .height = 1, .bits = bits, .grey16 = bits == 16});
    for (int i = 0; i < 1 << bits; ++i) std::memcpy(ramp->GetRow(0) + i * bits / 8, &i, bits / 8);
    return ramp;
  }
};

template <class Pixel>
CDIBHandle MakeRow(const std::vector<Pixel>& pixels) {
  CDIBHandle row = NewDIB(MakeShape(Pixel::kFormat, {static_cast<int>(pixels.size()), 1}));
  std::ranges::copy(pixels, PixelRow<Pixel>(*row, 0));
  return row;
}

TEST_F(ToneLevels, NeutralSettingsChangeNothing) {
  const int depths[] = {8, 16, 24, 32, 64};
  for (int bits : depths) {
    SCOPED_TRACE(bits);
    CDIBHandle image = MakePattern({.width = 300, .height = 300, .bits = bits, .grey16 = bits == 16});
    int white = image->Is16BitPerChannel() ? 65535 : 255;
    EXPECT_TRUE(SamePixels(ApplyToneDIB(image, {.white = white}), image));
    // What is left of a calculation counts for nothing, too.
    EXPECT_TRUE(SamePixels(ApplyToneDIB(image, {.white = white, .curve = 3e-9}), image));
    if (bits < 24) continue;
    const LevelsParams all = {.high = white};
    EXPECT_TRUE(SamePixels(ApplyLevelsRGBDIB(image, all, all, all), image));
  }
}

TEST_F(ToneLevels, EachSettingHasItsCurve) {
  struct {
    const char* name;
    ToneAdjustParams params;
    int from, to;
  } rows[] = {{"at black", {.black = 50, .white = 150}, 50, 0},
              {"between black and white", {.black = 50, .white = 150}, 100, 128},
              {"at white", {.black = 50, .white = 150}, 150, 255},
              {"contrast", {.contrast = 50}, 64, 38},
              {"brightness", {.brightness = 10}, 100, 126},
              {"exposure", {.exposure = 1}, 25, 50},
              {"highlights are spared", {.exposure = 1}, 200, 238},
              {"gamma", {.gamma = 2}, 64, 128},
              {"brighter curve", {.curve = 1}, 100, 183},
              {"darker curve", {.curve = -1}, 100, 78},
              {"squares have no light below black", {.black = 128, .gamma = 0.5}, 0, 0},
              {"boundless exposure", {.exposure = 5000}, 1, 255}};
  for (auto& r : rows) {
    EXPECT_EQ(ApplyToneDIB(MakeRamp(8), r.params)->GetRow(0)[r.from], r.to) << r.name;
    ToneAdjustParams wide = r.params;
    wide.black *= 257, wide.white *= 257;
    CDIBHandle deep = ApplyToneDIB(MakeRamp(16), wide);
    EXPECT_NEAR(PixelRow<Grey16>(*deep, 0)[r.from * 257].grey, r.to * 257, 200) << r.name << ", 16 bits";
  }
}

TEST_F(ToneLevels, CurvesMakeColoursStronger) {
  struct {
    double curve, factor;
  } rows[] = {{1, 1.4}, {-1, 1.2}};
  for (auto& r : rows) {
    const BYTE* greys = nullptr;
    CDIBHandle ramp = ApplyToneDIB(MakeRamp(8), {.curve = r.curve});
    greys = ramp->GetRow(0);
    auto pixel = *PixelRow<Bgr24>(*ApplyToneDIB(MakeRow<Bgr24>({{90, 100, 120}}), {.curve = r.curve}), 0);
    EXPECT_NEAR(pixel.red - pixel.blue, (greys[120] - greys[90]) * r.factor, 1);
    EXPECT_NEAR(pixel.green - pixel.blue, (greys[100] - greys[90]) * r.factor, 1);
    auto wide = *PixelRow<Rgba64>(*ApplyToneDIB(MakeRow<Rgba64>({{120 * 257, 100 * 257, 90 * 257, 7}}),
                                                {.white = 65535, .curve = r.curve}),
                                  0);
    EXPECT_NEAR(wide.red, pixel.red * 257, 400);
    EXPECT_NEAR(wide.blue, pixel.blue * 257, 400);
    EXPECT_EQ(wide.alpha, 7);
  }
}

// Red where highlights go, even when shadows go as well.
TEST_F(ToneLevels, ShowsWhatIsClipped) {
  const Bgr24 kRed = {0, 0, 255}, kGreen = {0, 255, 0};
  CDIBHandle image =
      MakeRow<Bgr24>({{10, 100, 240}, {10, 100, 100}, {100, 100, 100}, {0, 255, 100}, {200, 50, 200}});
  const LevelsParams levels = {.low = 50, .high = 200};
  CDIBHandle toned = ApplyToneDIB(image, {.black = 50, .white = 200}, {}, true);
  CDIBHandle leveled = ApplyLevelsRGBDIB(image, levels, levels, levels, {}, true);
  const Bgr24 *tone = PixelRow<Bgr24>(*toned, 0), *level = PixelRow<Bgr24>(*leveled, 0);
  EXPECT_EQ(tone[0], kRed);
  EXPECT_EQ(tone[1], kGreen);
  EXPECT_EQ(tone[2], (Bgr24{85, 85, 85}));
  EXPECT_EQ(tone[3], (Bgr24{0, 255, 85})) << "nothing is lost that wasn't before";
  EXPECT_EQ(tone[4], kRed);
  EXPECT_EQ(level[0], kRed);
  EXPECT_EQ(level[1], kGreen);
  EXPECT_EQ(level[3], kRed);
  EXPECT_EQ(level[4], (Bgr24{255, 0, 255})) << "the levels themselves aren't lost";
}

TEST_F(ToneLevels, ChannelsHaveTheirOwnLevels) {
  const LevelsParams red = {.low = 0, .high = 100}, green = {.low = 100, .high = 200}, blue = {.gamma = 2};
  CDIBHandle from8 = MakeRow<Bgra32>({{64, 150, 50, 9}});
  auto pixel = *PixelRow<Bgra32>(*ApplyLevelsRGBDIB(from8, red, green, blue), 0);
  EXPECT_EQ(pixel, (Bgra32{128, 128, 128, 9}));
  // The square of what lies below low would be white.
  const LevelsParams dark = {.low = 128, .high = 255, .gamma = 0.5};
  auto black = *PixelRow<Bgr24>(*ApplyLevelsRGBDIB(MakeRow<Bgr24>({{0, 0, 0}}), dark, dark, dark), 0);
  EXPECT_EQ(black, Bgr24{});
}

// Sixteen colours, brighter as their numbers fall.
TEST_F(ToneLevels, PalettesBecomeAllGreys) {
  RGBQUAD colors[16];
  for (int i = 0; i < 16; ++i) colors[i] = {0, static_cast<BYTE>(255 - 17 * i), 99, 0};
  CDIBHandle image = NewDIB({.width = 17, .height = 1, .bits = 8, .colors = 16, .palette = colors});
  for (int i = 0; i < 17; ++i) image->GetRow(0)[i] = static_cast<BYTE>(i);
  CDIBHandle toned = ApplyToneDIB(image, {});
  ASSERT_EQ(toned->GetNumColors(), 256);
  EXPECT_EQ(toned->GetPixelFormat(), kFormatGrey8);
  for (int i = 0; i < 16; ++i) EXPECT_EQ(toned->GetRow(0)[i], 255 - 17 * i);
  EXPECT_EQ(toned->GetRow(0)[16], 0) << "an index without a colour";
  // In place the table changes only once it has been read.
  ASSERT_TRUE(IP_ApplyToneAdjustment(image, image, {}));
  EXPECT_TRUE(SamePixels(image, toned));
}

TEST_F(ToneLevels, WhatDoesNotSuitWritesNothing) {
  const LevelsParams levels, none = {.low = 9, .high = 9};
  const DIBShape same = {.width = 4, .height = 4};
  struct {
    const char* name;
    DIBShape source, result;
    int white = 255;
    bool isTone = true;
  } rows[] = {
      {"no range", same, same, 0},
      {"no range in levels", same, same, 0, false},
      {"another size", same, {.width = 4, .height = 3}},
      {"another size, levels", same, {.width = 3, .height = 4}, 255, false},
      {"another depth", same, {.width = 4, .height = 4, .bits = 32}},
      {"another depth, levels", same, {.width = 4, .height = 4, .bits = 64}, 255, false},
      {"five bits a channel", {.width = 4, .height = 4, .bits = 16}, {.width = 4, .height = 4, .bits = 16}},
      {"greys have no colours",
       {.width = 4, .height = 4, .bits = 8},
       {.width = 4, .height = 4, .bits = 8},
       255,
       false}};
  for (auto& r : rows) {
    CDIBHandle source = MakePattern(r.source), result = MakePattern(r.result),
               before = factory->CopyDIB(result);
    EXPECT_FALSE(r.isTone ? IP_ApplyToneAdjustment(source, result, {.white = r.white, .brightness = 50})
                          : IP_ApplyLevelsRGB(source, result, levels, r.white ? levels : none, levels))
        << r.name;
    EXPECT_TRUE(SamePixels(result, before)) << r.name;
  }
  EXPECT_TRUE(ApplyToneDIB({}, {}).IsNull());
  EXPECT_TRUE(ApplyLevelsRGBDIB({}, levels, levels, levels).IsNull());
}

TEST_F(ToneLevels, AStopLeavesTheRowsBeforeIt) {
  auto stopAtHalf = [](void*, int32_t done, int32_t) { return int32_t{done < 50}; };
  const Progress progress = {stopAtHalf, nullptr};
  CDIBHandle source = MakePattern({.width = 400, .height = 400});
  CDIBHandle result = NewDIB(source->GetShape());
  for (int y = 0; y < 400; ++y) std::memset(result->GetRow(y), 0, result->GetStride());
  ASSERT_FALSE(IP_ApplyToneAdjustment(source, result, {}, progress));
  for (int y = 0; y < 400; ++y)
    ASSERT_EQ(std::memcmp(result->GetRow(y), source->GetRow(y), 1200) == 0, y < 200) << y;
  EXPECT_TRUE(ApplyToneDIB(source, {}, progress).IsNull());
}

}  // namespace
