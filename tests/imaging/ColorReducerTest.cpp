#include "imaging/conversion/ColorReducer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <random>
#include <span>

#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"

namespace {

std::vector<BYTE> Repeat(int width, const std::array<BYTE, 3>& bgr) {
  std::vector<BYTE> row(3 * width);
  for (size_t i = 0; i < row.size(); ++i) row[i] = bgr[i % 3];
  return row;
}

TEST(ColorReducer, ChoosesTheGrid) {
  struct {
    int asked, blues, greens, reds;
  } rows[] = {{256, 6, 7, 6}, {100, 4, 5, 5}, {16, 2, 3, 2},  {8, 2, 2, 2},
              {200, 5, 6, 6}, {250, 6, 6, 6}, {240, 5, 8, 6}, {7, 0, 0, 0}};
  for (auto& r : rows) {
    RGBQUAD colors[256];
    int count = CColorReducer(r.asked, kReducePlain, 1, 24).GetPalette(colors);
    ASSERT_EQ(count, r.blues * r.greens * r.reds) << r.asked;
    // Red runs fastest, blue slowest, each evenly from 0 to 255.
    for (int i = 0; i < count; ++i) {
      auto level = [](int place, int levels) { return (place * 255 + (levels - 1) / 2) / (levels - 1); };
      ASSERT_EQ(colors[i].rgbRed, level(i % r.reds, r.reds)) << r.asked << ", " << i;
      ASSERT_EQ(colors[i].rgbGreen, level(i / r.reds % r.greens, r.greens)) << r.asked << ", " << i;
      ASSERT_EQ(colors[i].rgbBlue, level(i / r.reds / r.greens, r.blues)) << r.asked << ", " << i;
    }
  }
}

// Colours of the grid come back as they are, whatever the method and however the rows hold them.
TEST(ColorReducer, KeepsColorsOfItsGrid) {
  RGBQUAD colors[256];
  int count = CColorReducer(240, kReducePlain, 1, 24).GetPalette(colors);
  std::vector<BYTE> pixels, indices(count);
  for (auto& color : std::span(colors, count))
    for (BYTE channel : {color.rgbBlue, color.rgbGreen, color.rgbRed}) pixels.push_back(channel);
  std::iota(indices.begin(), indices.end(), 0);

  for (int method : {kReducePlain, kReduceDiffused}) {
    CColorReducer direct(240, method, count, 24), indexed(240, method, count, 8, colors, count);
    for (int row = 0; row < 3; ++row) {
      std::vector<BYTE> out(count);
      direct.MapRow(pixels.data(), out.data(), row);
      EXPECT_EQ(out, indices) << method << ", row " << row;
      indexed.MapRow(indices.data(), out.data(), row);
      EXPECT_EQ(out, indices) << method << ", row " << row << ", by index";
    }
  }
}

TEST(ColorReducer, ReadsPackedRows) {
  const RGBQUAD colors[] = {{0, 0, 0, 0}, {255, 255, 255, 0}, {255, 0, 0, 0}};
  BYTE out[3];
  const BYTE nibbles[] = {0x12, 0x00};
  CColorReducer(8, kReducePlain, 3, 4, colors, 3).MapRow(nibbles, out, 0);
  EXPECT_EQ(std::vector(out, out + 3), (std::vector<BYTE>{7, 4, 0}));
  const BYTE bits[] = {0x40};
  CColorReducer(8, kReducePlain, 3, 1, colors, 2).MapRow(bits, out, 0);
  EXPECT_EQ(std::vector(out, out + 3), (std::vector<BYTE>{0, 7, 0}));
  const WORD words[] = {31 << 10, 31 << 5, 31};
  CColorReducer(8, kReducePlain, 3, 16).MapRow(reinterpret_cast<const BYTE*>(words), out, 0);
  EXPECT_EQ(std::vector(out, out + 3), (std::vector<BYTE>{1, 2, 4}));
}

// Over a whole pattern, or over enough pixels, the mean of each channel stays where it was.
TEST(ColorReducer, DitheringKeepsTheMean) {
  constexpr int kWidth = 64;
  const std::vector<BYTE> row = Repeat(kWidth, {100, 130, 200});
  for (int method : {kReduceOrdered, kReduceDiffused}) {
    CColorReducer reducer(240, method, kWidth, 24);
    RGBQUAD colors[256];
    reducer.GetPalette(colors);
    double blue = 0, green = 0, red = 0;
    for (int y = 0; y < kWidth; ++y) {
      BYTE out[kWidth];
      reducer.MapRow(row.data(), out, y);
      for (BYTE index : out) {
        blue += colors[index].rgbBlue;
        green += colors[index].rgbGreen;
        red += colors[index].rgbRed;
      }
    }
    constexpr double kPixels = kWidth * kWidth;
    EXPECT_NEAR(blue / kPixels, 100, 1.5) << method;
    EXPECT_NEAR(green / kPixels, 130, 1.5) << method;
    EXPECT_NEAR(red / kPixels, 200, 1.5) << method;
  }
}

// Beside a plane of errors for the whole picture, to which every pixel adds.
TEST(ColorReducer, DiffusesInSixteenths) {
  constexpr int kWidth = 9, kHeight = 8;
  CColorReducer reducer(216, kReduceDiffused, kWidth, 24);
  std::mt19937 random(3);
  std::array<std::array<int, kWidth + 2>, kHeight + 1> errors = {};
  for (int y = 0; y < kHeight; ++y) {
    BYTE row[3 * kWidth] = {}, out[kWidth];
    for (int x = 0; x < kWidth; ++x) row[3 * x + 2] = static_cast<BYTE>(random());
    reducer.MapRow(row, out, y);
    for (int i = 0, step = y % 2 ? -1 : 1; i < kWidth; ++i) {
      int x = y % 2 ? kWidth - 1 - i : i;
      int value = std::clamp(row[3 * x + 2] + ((errors[y][x + 1] + 8) >> 4), 0, 255);
      int level = (value + 24) / 51;  // the middle still belongs to the lower level
      ASSERT_EQ(out[x], level) << x << ", " << y;
      int error = value - level * 51;
      errors[y][x + 1 + step] += 7 * error;
      errors[y + 1][x + 1 - step] += 3 * error;
      errors[y + 1][x + 1] += 5 * error;
      errors[y + 1][x + 1 + step] += error;
    }
  }
}

TEST(ColorReducer, MakesWordsOfFiveBits) {
  const std::vector<BYTE> purple = Repeat(1, {255, 0, 255});
  WORD word = 0;
  CColorReducer(65536, kReducePlain, 1, 16).MapRow(purple.data(), &word, 0);
  EXPECT_EQ(word, 0x7C1F);

  // Black steps up where a threshold is 0, which is once per channel in the pattern; white never steps down.
  CColorReducer reducer(65536, kReduceOrderedTo555, 8, 16), bytes(65536, kReduceOrderedTo24, 8, 24);
  const std::vector<BYTE> black = Repeat(8, {0, 0, 0}), white = Repeat(8, {255, 255, 255});
  std::vector<std::array<int, 3>> raised;
  for (int row = 0; row < 8; ++row) {
    WORD out[8];
    reducer.MapRow(white.data(), out, row);
    for (WORD w : out) EXPECT_EQ(w, 0x7FFF);
    reducer.MapRow(black.data(), out, row);
    BYTE triples[24];
    bytes.MapRow(black.data(), triples, row);
    for (int x = 0; x < 8; ++x) {
      if (out[x]) raised.push_back({row, x, out[x]});
      EXPECT_EQ(triples[3 * x] >> 3 | triples[3 * x + 1] << 2 | triples[3 * x + 2] << 7, out[x]);
    }
  }
  EXPECT_EQ(raised, (std::vector<std::array<int, 3>>{{2, 0, 1 << 5}, {6, 6, 1}, {7, 0, 1 << 10}}));
}

TEST(ColorReducer, MakesThePaletteFor256Colors) {
  for (double gamma : {1.0, 2.2}) {
    HPALETTE palette = Create240ColorPalette(gamma);
    PALETTEENTRY entries[256];
    ASSERT_EQ(GetPaletteEntries(palette, 0, 256, entries), 240u);
    EXPECT_EQ(entries[0].peRed + entries[0].peGreen + entries[0].peBlue, 0);
    EXPECT_EQ(entries[239].peRed + entries[239].peGreen + entries[239].peBlue, 3 * 255);
    EXPECT_EQ(entries[1].peRed, gamma == 1 ? 51 : 122);
    EXPECT_TRUE(DeleteObject(palette));
  }
}

}  // namespace
