/*
 * Cuts parts out of pictures of several depths and compares them with the source bit by bit, so
 * that depths below a byte go through the same loop as the rest. A second test hands CCrop
 * rectangles that reach outside or hold nothing, and expects an empty handle.
 */
#include "filters/geometry/Crop.h"

#include "tests/imaging/ImagingTest.h"

namespace {

class CropTest : public ImagingTest {};

TEST_F(CropTest, EveryFormatKeepsItsPixelsAndColours) {
  const DIBShape shapes[] = {{.bits = 1},  {.bits = 4}, {.bits = 8}, {.bits = 16, .grey16 = true},
                             {.bits = 24}, {.bits = 64}};
  for (DIBShape shape : shapes) {
    shape.width = 37, shape.height = 9;
    CDIBHandle source = MakePattern(shape);
    // 19 x 6 pixels. At one bit the cut starts at the fourth bit of a byte, and each row of the
    // part ends after three bits of its third byte, which leaves five that must be zero.
    CCropParams params({.m_rcCrop = {11, 2, 30, 8}});
    CDIBHandle part = CCrop().Run(source, &params);
    ASSERT_TRUE(part);
    EXPECT_EQ(part->GetPixelFormat(), source->GetPixelFormat());
    for (int y = 0; y < 6; ++y) {
      for (int x = 0; x < 19; ++x) {
        // Places count from the top, rows from the bottom.
        const BYTE *a = part->GetRow(5 - y), *b = source->GetRow(8 - 2 - y);
        // The leftmost pixel lies in the highest bits of its byte, hence 7 - i % 8.
        for (int bit = 0; bit < shape.bits; ++bit) {
          int i = x * shape.bits + bit, j = (x + 11) * shape.bits + bit;
          ASSERT_EQ(a[i / 8] >> (7 - i % 8) & 1, b[j / 8] >> (7 - j % 8) & 1)
              << shape.bits << " bits at " << x << ", " << y;
        }
      }
    }
    // Behind the last pixel.
    EXPECT_TRUE(shape.bits != 1 || (part->GetRow(0)[2] & 0x1F) == 0);
  }
}

TEST_F(CropTest, TakesNothingFromOutside) {
  CDIBHandle source = MakePattern({.width = 10, .height = 10});
  // One step beyond the left, the top, the right and the bottom, then a width of zero and a bottom
  // above the top.
  for (RECT part :
       {RECT{-1, 0, 5, 5}, {0, -1, 5, 5}, {0, 0, 11, 5}, {0, 0, 5, 11}, {5, 0, 5, 5}, {0, 6, 5, 5}}) {
    CCropParams params({.m_rcCrop = part});
    EXPECT_FALSE(CCrop().Run(source, &params)) << part.left << ", " << part.top;
  }
}

}  // namespace
