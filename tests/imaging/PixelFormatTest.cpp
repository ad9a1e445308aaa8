/*
 * Pins down how a bitmap header maps to a format code, and what the table of conversion costs
 * promises to those who choose a format. The codes appear as plain numbers, so a changed value
 * shows up here. ChooseBestPixelFormat is checked against the same codes as the costs.
 */
#include "imaging/core/PixelFormat.h"

#include <gtest/gtest.h>

namespace {

// The colour table follows the header directly in memory, because the function gets only the
// header's address and finds the colours behind it. They start as zeros, which count as grey.
struct Header {
  BITMAPINFOHEADER header{.biSize = 40};
  RGBQUAD colors[256]{};
};

TEST(PixelFormat, FollowsFromTheHeader) {
  // The compression field can outrank the depth: 8 bits with 1000 gives 80, not 72. Depths without
  // a code give 0.
  struct {
    const char* name;
    WORD bits;
    DWORD compression;
    int format;
  } rows[] = {{"24", 24, 0, 40},
              {"32", 32, 1002, 296},
              {"64", 64, 1001, 48},
              {"grey16 wins", 8, 1000, 80},
              {"16", 16, 3, 37},
              {"8, grey colours", 8, 0, 72},
              {"48 has no code", 48, 0, 0},
              {"2 has none", 2, 0, 0}};
  for (auto& r : rows) {
    Header h;
    h.header.biBitCount = r.bits;
    h.header.biCompression = r.compression;
    EXPECT_EQ(GetPixelFormatFromHeader(&h.header), r.format) << r.name;
  }
}

TEST(PixelFormat, OneColourMakesATableColoured) {
  Header h;
  h.header.biBitCount = 8;
  h.header.biClrUsed = 16;
  // With biClrUsed at 16, entry 20 must not be looked at; entry 5 below is inside the table and
  // turns 72 into 136.
  h.colors[20] = {1, 2, 3, 0};  // beyond the table
  EXPECT_EQ(GetPixelFormatFromHeader(&h.header), 72);
  h.colors[5] = {30, 20, 10, 0};
  EXPECT_EQ(GetPixelFormatFromHeader(&h.header), 136);
}

TEST(PixelFormat, EveryRowOfCostsIsARanking) {
  const int formats[] = {37, 40, 48, 65, 68, 72, 80, 129, 132, 136, 296};
  for (int from : formats) {
    int seen = 0;
    // Each cost sets one bit. Eleven targets fill bits 0 to 10, which is 0x7FF, only if no two of
    // them cost the same.
    for (int to : formats) seen |= 1 << GetFormatConversionCost(from, to);
    EXPECT_EQ(seen, 0x7FF) << from;
    EXPECT_EQ(GetFormatConversionCost(from, from), 0);
  }
}

TEST(PixelFormat, CostsTellOfLosses) {
  struct {
    int from, to, cost, lossy;
  } rows[] = {{296, 48, 1, 0}, {48, 296, 1, 1}, {80, 48, 1, 0},
              {65, 48, 10, 0}, {40, 0, -1, 0},  {0, 40, -1, 0}};
  for (auto& r : rows) {
    // Starts at a value no row expects, which shows that the function writes it even when the cost
    // is -1.
    int lossy = 7;
    EXPECT_EQ(GetFormatConversionCost(r.from, r.to, &lossy), r.cost) << r.from << " to " << r.to;
    EXPECT_EQ(lossy, r.lossy) << r.from << " to " << r.to;
  }
}

TEST(PixelFormat, ChoosesTheCheapestThatCanBeReached) {
  const int all[] = {40, 296, 48}, deep[] = {296, 48}, plain[] = {40};
  EXPECT_EQ(ChooseBestPixelFormat(129, all, 3), 40);
  // 80 to 48 costs 1, the least there is between two different formats.
  EXPECT_EQ(ChooseBestPixelFormat(80, deep, 2), 48);
  EXPECT_EQ(ChooseBestPixelFormat(0, plain, 1), -1);
  EXPECT_EQ(ChooseBestPixelFormat(40, plain, 0), -1);
}

}  // namespace
