/*
 * Checks gamma tables on single palette entries and on rows of 5-bit pixels, with expected values
 * that pin down cutting off instead of rounding.
 */
#include "imaging/conversion/GammaTable.h"

#include <gtest/gtest.h>

namespace {

TEST(GammaTable, CutsOffWhatItComputes) {
  // For 2.2, level 1 gives 255 * (1 / 255)^(1 / 2.2) = 20.5, cut to 20. Even at gamma 1 level 33
  // falls just short of itself and becomes 32, and gamma 0 does the same.
  struct {
    double gamma;
    int from, to;
  } rows[] = {{2.2, 0, 0},     {2.2, 1, 20},    {2.2, 33, 100},  {2.2, 64, 136}, {2.2, 128, 186},
              {2.2, 192, 224}, {2.2, 254, 254}, {2.2, 255, 255}, {0.5, 128, 64}, {1, 32, 32},
              {1, 33, 32},     {1, 34, 34},     {0, 33, 32}};
  for (auto& r : rows) {
    CGammaTable table;
    table.SetGamma(r.gamma);
    RGBQUAD color = {static_cast<BYTE>(r.from), 0, 0, 77};
    table.ApplyToPalette(&color, 1);
    EXPECT_EQ(color.rgbBlue, r.to) << r.gamma << ", " << r.from;
    EXPECT_EQ(color.rgbReserved, 77);
  }
}

TEST(GammaTable, MapsFiveBits) {
  CGammaTable table;
  const WORD row[] = {9 << 10 | 15 << 5 | 1, 0x8000};
  WORD out[2];
  table.ApplyToRow555(row, out, 2);
  // A table without a set gamma also cuts 9 to 8, and the unused top bit is dropped.
  EXPECT_EQ(out[0], 8 << 10 | 15 << 5 | 1);
  EXPECT_EQ(out[1], 0);
  table.SetGamma(2.2);
  table.ApplyToRow555(row, out, 1);
  EXPECT_EQ(out[0] & 0x3FF, 22 << 5 | 6);
}

}  // namespace
