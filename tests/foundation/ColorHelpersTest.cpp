/*
 * Checks the size of colour tables as told by bitmap headers, and the lightening of colours
 * towards white.
 */
#include "foundation/drawing/ColorHelpers.h"

#include <gtest/gtest.h>

namespace {

TEST(ColorHelpers, CountColoursBehindAHeader) {
  struct {
    const char* name;
    WORD bits;
    DWORD used;
    int count;
  } rows[] = {{"1 bit", 1, 0, 2},    {"4 bits", 4, 0, 16},
              {"8 bits", 8, 0, 256}, {"8 bits, 17 used", 8, 17, 17},
              {"24 bits", 24, 0, 0}, {"24 bits, 3 used", 24, 3, 3}};
  for (auto& r : rows) {
    // A stated number of colours wins over the bit depth, even at 24 bits; an entry takes 4 bytes,
    // so 17 colours take 68.
    BITMAPINFOHEADER header{.biSize = 40, .biBitCount = r.bits, .biClrUsed = r.used};
    EXPECT_EQ(GetDIBColorCount(&header), r.count) << r.name;
    EXPECT_EQ(GetDIBColorTableSize(&header), r.count * 4) << r.name;
  }
}

TEST(ColorHelpers, CoreHeadersHaveThreeByteColours) {
  BITMAPCOREHEADER core{.bcSize = 12, .bcWidth = 9, .bcHeight = 9, .bcPlanes = 1, .bcBitCount = 4};
  // Only 12 bytes lie behind the pointer, so the header's size has to be looked at before its
  // other fields; 16 colours of 3 bytes make 48.
  EXPECT_EQ(GetDIBColorTableSize(reinterpret_cast<BITMAPINFOHEADER*>(&core)), 48);
}

TEST(ColorHelpers, LightenOnlyByAFactorUpToOne) {
  // Half of the way from 0 to 255 is 127.5, which is rounded up.
  EXPECT_EQ(LightenColor(RGB(0, 0, 0), 0.5), RGB(128, 128, 128));
  EXPECT_EQ(LightenColor(RGB(10, 20, 30), 1), RGB(255, 255, 255));
  EXPECT_EQ(LightenColor(RGB(10, 20, 30), 0), RGB(10, 20, 30));
  EXPECT_EQ(LightenColor(RGB(10, 20, 30), 1.5), RGB(10, 20, 30));
}

}  // namespace
