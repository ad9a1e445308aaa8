#include "imaging/core/ToneCompare.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "ImagingTest.h"
#include "tests/TempFolder.h"

namespace {

class ToneCompare : public ImagingTest {};

// A row of 24-bit pixels: blue, green, red of each.
CDIBHandle MakeRow(const std::vector<BYTE>& bytes) {
  CDIBHandle dib = NewDIB({.width = static_cast<int>(bytes.size()) / 3, .height = 1});
  std::ranges::copy(bytes, dib->GetRow(0));
  return dib;
}

std::vector<BYTE> BytesOf(const CDIBHandle& dib) {
  if (!dib) return {};
  return {dib->GetRow(0), dib->GetRow(0) + dib->GetWidth() * dib->GetBitCount() / 8};
}

// A callback that stops after the rows that its context counts.
int32_t CountDown(void* left, int32_t, int32_t) { return --*static_cast<int*>(left) > 0; }

TEST_F(ToneCompare, LevelsLowerTheUpperHalf) {
  std::vector<BYTE> ramp(256 * 3), lowered(256 * 3);
  for (int i = 0; i < 256 * 3; ++i) {
    ramp[i] = static_cast<BYTE>(i / 3);
    lowered[i] = static_cast<BYTE>(i / 3 - (i / 3 > 128));
  }
  EXPECT_EQ(BytesOf(ApplyOutputLevelsDIB(MakeRow(ramp), 1, 255, 0)), lowered);
  EXPECT_EQ(BytesOf(ApplyOutputLevelsDIB(MakeRow({0, 64, 255}), 2, 200, 40)),
            (std::vector<BYTE>{40, 120, 199}));
  EXPECT_EQ(BytesOf(ApplyOutputLevelsDIB(MakeRow({0, 64, 255}), 1, 0, 255)),
            (std::vector<BYTE>{255, 191, 1}));
}

TEST_F(ToneCompare, RemovesACast) {
  const std::vector<BYTE> pixels = {10, 20, 30, 0, 128, 255};
  struct {
    const char* name;
    int amount;
    BYTE reference[3];
    std::vector<BYTE> result;
  } rows[] = {{"nothing asked", 0, {10, 200, 90}, pixels},
              {"grey is no cast", 100, {80, 80, 80}, pixels},
              {"half", 50, {50, 100, 150}, {13, 20, 25, 0, 133, 214}},
              {"no blue at all", 100, {0, 100, 100}, {255, 17, 26, 0, 112, 224}}};
  for (auto& r : rows) {
    EXPECT_EQ(BytesOf(RemoveColorCastDIB(MakeRow(pixels), r.amount, r.reference)), r.result) << r.name;

    CDIBHandle wide = NewDIB({.width = 1, .height = 1, .bits = 64}), result;
    auto* words = reinterpret_cast<WORD*>(wide->GetRow(0));
    for (int i = 0; i < 3; ++i) words[i] = pixels[2 - i] * 257;
    words[3] = 12345;
    result = RemoveColorCastDIB(wide, r.amount, r.reference);
    words = reinterpret_cast<WORD*>(result->GetRow(0));
    for (int i = 0; i < 3; ++i) EXPECT_EQ(words[i] / 257, r.result[2 - i]) << r.name;
    EXPECT_EQ(words[3], 12345);
  }
  BYTE color[3];
  const BYTE reference[] = {50, 100, 150};
  GetCastRemovedColor(color, 100, reference);
  for (BYTE channel : color) EXPECT_NEAR(channel, 109, 1);
}

TEST_F(ToneCompare, MarksWhatTheAdjustmentClipped) {
  CDIBHandle before = MakeRow({255, 255, 255, 9, 9, 9, 0, 0, 0, 9, 9, 9, 5, 6, 7});
  CDIBHandle after = MakeRow({255, 255, 255, 255, 255, 255, 0, 0, 0, 0, 0, 0, 255, 255, 0});
  EXPECT_EQ(BytesOf(MarkClippedPixelsDIB(before, after, RGB(1, 2, 3), RGB(4, 5, 6))),
            (std::vector<BYTE>{255, 255, 255, 3, 2, 1, 0, 0, 0, 6, 5, 4, 255, 255, 0}));
}

TEST_F(ToneCompare, ShowsDifferences) {
  // From grey to red, and to a brighter grey.
  CDIBHandle before = MakeRow({100, 100, 100, 100, 100, 100}), after = MakeRow({0, 0, 200, 163, 36, 100});
  struct {
    const char* name;
    uint32_t gain, mode;
    std::vector<BYTE> result;
  } rows[] = {{"channels", 4, kCompareChannels, {255, 255, 255, 252, 255, 0}},
              {"channels, huge gain", 0xFFFFFFFF, kCompareChannels, {255, 255, 255, 255, 255, 0}},
              {"hue", 1, kCompareHue, {0, 255, 0, 0, 255, 0}},
              {"saturation", 1, kCompareSaturation, {0, 255, 0, 0, 163, 0}},
              {"lightness", 50, kCompareLightness, {0, 0, 0, 0, 0, 25}},
              {"unknown", 1, 4, {}}};
  for (auto& r : rows) EXPECT_EQ(BytesOf(CompareDIB(before, after, r.gain, r.mode)), r.result) << r.name;

  CDIBHandle grey = NewDIB({.width = 2, .height = 1, .bits = 8}), other = NewDIB(grey->GetShape());
  grey->GetRow(0)[0] = other->GetRow(0)[1] = 10;
  grey->GetRow(0)[1] = other->GetRow(0)[0] = 15;
  EXPECT_EQ(BytesOf(CompareDIB(grey, other, 3, 0)), (std::vector<BYTE>{15, 15}));
}

TEST_F(ToneCompare, WritesTheCurve) {
  auto old = std::filesystem::current_path();
  tests::TempFolder folder;
  std::filesystem::current_path(folder.path);
  CDIBHandle first = MakeRow({5, 0, 7, 5, 0, 7, 255, 255, 240, 255, 255, 255});
  EXPECT_TRUE(DeriveToneCurveDIB(first, MakeRow({7, 7, 8, 10, 10, 11, 99, 99, 100, 0, 0, 0})));
  std::vector<int> curve, expected(255);
  std::ifstream file("Curve.txt");
  for (int value; file >> value;) curve.push_back(value);
  std::fill(expected.begin() + 2, expected.end(), 8);
  std::fill(expected.begin() + 250, expected.end(), 99);
  EXPECT_EQ(curve, expected);

  std::filesystem::remove("Curve.txt");
  std::filesystem::create_directory("Curve.txt");
  EXPECT_FALSE(DeriveToneCurveDIB(first, first));
  std::filesystem::current_path(old);
}

TEST_F(ToneCompare, RefusesAndStops) {
  CDIBHandle dib = MakePattern({.width = 4, .height = 4}), small = MakePattern({.width = 4, .height = 3});
  CDIBHandle deep = MakePattern({.width = 4, .height = 4, .bits = 32});
  const BYTE reference[] = {1, 2, 3};
  for (const CDIBHandle& other : {small, deep, CDIBHandle()}) {
    EXPECT_FALSE(MarkClippedPixelsDIB(dib, other, 0, 0));
    EXPECT_FALSE(CompareDIB(dib, other, 1, kCompareChannels));
    EXPECT_FALSE(DeriveToneCurveDIB(dib, other));
  }
  EXPECT_FALSE(ApplyOutputLevelsDIB(deep, 1, 255, 0));
  EXPECT_FALSE(RemoveColorCastDIB(deep, 1, reference));

  int rows = 2;
  EXPECT_FALSE(CompareDIB(dib, dib, 1, kCompareChannels, {CountDown, &rows}));
  EXPECT_EQ(rows, 0);
}

}  // namespace
