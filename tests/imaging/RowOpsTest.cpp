#include "imaging/core/RowOps.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "imaging/conversion/ConvertRows.h"

namespace {

using Bytes = std::vector<BYTE>;

constexpr RGBQUAD kColors[16] = {{1, 2, 3, 0}, {4, 5, 6, 0}, {7, 8, 9, 0}};

TEST(RowOps, MakeOneLayoutOfAnother) {
  const WORD table[] = {0x1234, 0xABCD};
  struct {
    const char* name;
    std::function<void(const BYTE*, BYTE*)> work;
    Bytes from, to;
  } rows[] = {
      {"bits to colours",
       [](auto* f, auto* t) { ExpandRow1ToBgr(f, t, 2, kColors); },
       {0x40},
       {1, 2, 3, 4, 5, 6}},
      {"bits, red first",
       [](auto* f, auto* t) { ExpandRow1ToRgb(f, t, 2, kColors); },
       {0x40},
       {3, 2, 1, 6, 5, 4}},
      {"nibbles", [](auto* f, auto* t) { ExpandRow4ToBgr(f, t, 2, kColors); }, {0x21}, {7, 8, 9, 4, 5, 6}},
      {"pairs to nibbles", [](auto* f, auto* t) { ExpandRow2To4(f, t, 4); }, {0x1B}, {0x01, 0x23}},
      {"bytes to bits", [](auto* f, auto* t) { PackRow8To1(f, t, 10); }, Bytes(10, 1), {0xFF, 0xC0}},
      {"bytes to nibbles", [](auto* f, auto* t) { PackRow8To4(f, t, 3); }, {1, 2, 3}, {0x12, 0x30}},
      {"5-5-5", [](auto* f, auto* t) { ConvertRow555To24(f, t, 1); }, {0xFF, 0x7F}, {248, 248, 248}},
      {"5-6-5", [](auto* f, auto* t) { ConvertRow565To24(f, t, 1); }, {0xFF, 0xFF}, {248, 252, 248}},
      {"4-4-4", [](auto* f, auto* t) { ConvertRow444To24(f, t, 1); }, {0x21, 0xF0}, {0xF0, 0x10, 0x20}},
      {"to 5-5-5", [](auto* f, auto* t) { ConvertRow24To555(f, t, 1); }, {255, 255, 255}, {0xFF, 0x7F}},
      {"other order", [](auto* f, auto* t) { ConvertRowRgbaToBgra(f, t, 1); }, {1, 2, 3, 4}, {3, 2, 1, 4}},
      {"12 bits", [](auto* f, auto* t) { ConvertRow12To8(f, t, 2, false); }, {0xFF, 0xF0, 0x08}, {255, 0}},
      {"high bytes", [](auto* f, auto* t) { ConvertRow16To8(f, t, 1, true, true); }, {1, 2}, {253}},
      {"word table", [&](auto* f, auto* t) { MapRow4ThroughWordTable(f, t, 2, table); }, {0x01}, {0x1A}},
      {"dark pixels", [](auto* f, auto* t) { ThresholdRow24To1(f, t, 10); }, Bytes(30, 0), {0xFF, 0xC0}},
      {"no ink",
       [](auto* f, auto* t) { ConvertRowCmykToBgr(f, t, 1, false, false); },
       {0, 0, 0, 0},
       {255, 255, 255}},
      {"black",
       [](auto* f, auto* t) { ConvertRowCmykToBgr(f, t, 1, false, true); },
       {9, 9, 9, 255},
       {0, 0, 0}},
  };
  for (auto& r : rows) {
    Bytes to(r.to.size() + 1, 0x77);
    r.work(r.from.data(), to.data());
    EXPECT_EQ(to.back(), 0x77) << r.name << " wrote past the end";
    to.pop_back();
    EXPECT_EQ(to, r.to) << r.name;
  }
}

TEST(RowOps, PickTheNearestPixels) {
  struct {
    int bits, fromWidth, toWidth;
    Bytes from, to;
  } rows[] = {{8, 4, 2, {10, 20, 30, 40}, {10, 20}},
              {8, 2, 4, {10, 20}, {10, 10, 10, 20}},
              {1, 4, 2, {0xA0}, {0x00}},
              {4, 4, 2, {0x12, 0x34}, {0x12}},
              {24, 2, 1, {1, 2, 3, 4, 5, 6}, {1, 2, 3}}};
  for (auto& r : rows) {
    Bytes to(r.to.size(), 0xFF);
    EXPECT_TRUE(ScaleRowNearest(r.from.data(), r.fromWidth, to.data(), r.toWidth, r.bits));
    EXPECT_EQ(to, r.to) << r.bits << " bits, " << r.fromWidth << " to " << r.toWidth;
  }
  BYTE none[1];
  EXPECT_FALSE(ScaleRowNearest(none, 1, none, 1, 2));
}

TEST(RowOps, MirrorEveryBit) {
  Bytes row = {0x80, 0x3F};  // what follows the tenth pixel is nobody's
  MirrorRow1(row.data(), 10);
  EXPECT_EQ(row, (Bytes{0x00, 0x40}));
}

}  // namespace

// The wide rows against the arithmetic, at every length around their groups.
TEST(ConvertRowsTest, ConvertsRowsOfAnyLength) {
  for (int width = 1; width < 140; ++width) {
    std::vector<BYTE> from(static_cast<size_t>(3 * width)), wide(static_cast<size_t>(4 * width)),
        grey(static_cast<size_t>(width));
    for (size_t i = 0; i < from.size(); ++i) from[i] = static_cast<BYTE>(i * i * 31 + i * 7);
    Convert24To32(from.data(), wide.data(), width);
    Convert24ToGrey8(from.data(), grey.data(), width);
    for (size_t x = 0; x < grey.size(); ++x) {
      int b = from[3 * x], g = from[3 * x + 1], r = from[3 * x + 2];
      EXPECT_EQ(grey[x], (601 * g + 306 * r + 117 * b) >> 10) << width << " " << x;
      EXPECT_TRUE(wide[4 * x] == b && wide[4 * x + 1] == g && wide[4 * x + 2] == r && wide[4 * x + 3] == 255);
    }
  }
}
