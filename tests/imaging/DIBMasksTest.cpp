/*
 * Checks the helpers that build 8-bit masks and apply them to images, those that judge an image's
 * alpha, and the corner arithmetic of a quad. Each test fills small images or quads by hand and
 * compares exact values, so the expected numbers pin down rounding and clamping too. Images that
 * don't fit together are answered with false, and a gradient that can't be built with an empty
 * handle.
 */
#include "imaging/core/DIBMasks.h"

#include "imaging/core/QuadF.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class DIBMasks : public ImagingTest {
 protected:
  static CDIBHandle MakeMask(int width, int height, BYTE value) {
    CDIBHandle mask = NewDIB({.width = width, .height = height, .bits = 8});
    for (int y = 0; y < height; ++y) std::memset(mask->GetRow(y), value, width);
    return mask;
  }
};

// The fade isn't linear: half way, at x 60 between 10 and 110, it is down to 73, and it reaches 2
// at the end point before the 0 beyond. The y of a point is a memory row, as the slanted case
// shows: the middle of (40, 40) and (10, 0) is found at GetRow(20)[25].
TEST_F(DIBMasks, FadeBetweenTwoPoints) {
  CDIBHandle mask = CreateGradientMaskDIB({200, 100}, {10, 50}, {110, 50});
  ASSERT_TRUE(mask);
  struct {
    int x;
    BYTE value;
  } rows[] = {{0, 255}, {9, 255}, {10, 255}, {60, 73}, {110, 2}, {111, 0}, {199, 0}};
  for (auto& row : rows)
    for (int y : {0, 50, 99}) EXPECT_EQ(mask->GetRow(y)[row.x], row.value) << row.x << ", " << y;
  CDIBHandle slanted = CreateGradientMaskDIB({50, 50}, {40, 40}, {10, 0});
  EXPECT_EQ(slanted->GetRow(49)[49], 255);
  EXPECT_EQ(slanted->GetRow(20)[25], 73) << "half way";
  EXPECT_EQ(slanted->GetRow(0)[0], 0);

  // A callback that returns 0 leaves no mask, and neither do two equal points, which give the fade
  // no direction.
  auto refuse = [](void*, int32_t, int32_t) { return 0; };
  EXPECT_FALSE(CreateGradientMaskDIB({200, 100}, {10, 50}, {110, 50}, {refuse}));
  EXPECT_FALSE(CreateGradientMaskDIB({200, 100}, {10, 50}, {10, 50}));
}

TEST_F(DIBMasks, ShowTheirEdges) {
  CDIBHandle mask = MakeMask(9, 9, 0), target = MakeMask(9, 9, 7);
  for (int y = 2; y < 7; ++y) std::memset(mask->GetRow(y) + 4, 255, 5);
  mask->GetRow(4)[1] = 255;  // alone
  ASSERT_TRUE(MarkMaskEdges(mask, target));
  for (int y = 0; y < 9; ++y) {
    for (int x = 0; x < 9; ++x) {
      // Column 8 is set in the mask too, but it is the image's last column and gets no mark.
      // Column 7 is no edge, since its right neighbour is set. The lone pixel leaves no mark
      // either.
      bool inside = x >= 4 && x < 8 && y >= 2 && y < 7;
      bool edge = inside && (x == 4 || y == 2 || y == 6);
      EXPECT_EQ(target->GetRow(y)[x], edge ? 80 : 7) << x << ", " << y;
    }
  }
  EXPECT_FALSE(MarkMaskEdges(mask, MakeMask(9, 8, 0)));
  EXPECT_FALSE(MarkMaskEdges(NewDIB({.width = 9, .height = 9}), target));
}

TEST_F(DIBMasks, BrightenAndDarken) {
  CDIBHandle image = NewDIB({.width = 2, .height = 1}), mask = MakeMask(2, 1, 255);
  mask->GetRow(0)[1] = 90;
  // A mask of 255 adds 157, so 98 just reaches 255. A mask of 90 takes 8 away, and a 0 stays 0
  // instead of wrapping.
  const BYTE before[] = {0, 97, 98, 0, 8, 255}, after[] = {157, 254, 255, 0, 0, 247};
  std::memcpy(image->GetRow(0), before, 6);
  EXPECT_TRUE(AddMaskToDIB(image, mask));
  EXPECT_EQ(std::memcmp(image->GetRow(0), after, 6), 0);
  EXPECT_FALSE(AddMaskToDIB(image, {}));
  EXPECT_FALSE(AddMaskToDIB({}, mask));
  EXPECT_FALSE(AddMaskToDIB(image, MakeMask(1, 1, 0)));
}

TEST_F(DIBMasks, TellOpaqueAndTransparentImages) {
  for (int bits : {32, 64}) {
    for (int full : {0, 1}) {
      CDIBHandle image = NewDIB({.width = 7, .height = 3, .bits = bits});
      for (int y = 0; y < 3; ++y) std::memset(image->GetRow(y), full * 255, 7 * bits / 8);
      EXPECT_EQ(IsAlphaOpaque(image), full == 1) << bits;
      EXPECT_EQ(IsAlphaTransparent(image), full == 0) << bits;
      // The lowest bit of the last alpha.
      image->GetRow(1)[7 * bits / 8 - bits / 32] ^= 1;
      // A single changed bit in the middle row must spoil both answers, so neither check may stop
      // at the first row or round a 16-bit alpha to its high byte.
      EXPECT_FALSE(IsAlphaOpaque(image) || IsAlphaTransparent(image)) << bits;
    }
  }
  for (auto& image : {CDIBHandle(), MakeMask(3, 3, 0)})
    EXPECT_FALSE(IsAlphaOpaque(image) || IsAlphaTransparent(image));
}

TEST(QuadF, MovesAndMeasures) {
  QuadF quad{{{{1.9f, 2.5f}, {-0.5f, 3}, {4.2f, -1.7f}, {0, 0}}}};
  RECT bounds = quad.GetBounds();
  // Fractions are cut off towards zero: -0.5 gives 0 and -1.7 gives -1.
  EXPECT_EQ(bounds.left, 0);
  EXPECT_EQ(bounds.top, -1);
  EXPECT_EQ(bounds.right, 4);
  EXPECT_EQ(bounds.bottom, 3);

  QuadF square{{{{0, 0}, {3, 0}, {3, 4}, {0, 4}}}}, same = square;
  // With the six numbers as a to f, x becomes a*x + c*y + e and y becomes b*x + d*y + f: (3, 4)
  // goes to (-8 + 10, 6 + 20), which is (2, 26).
  const float turnAndMove[] = {0, 2, -2, 0, 10, 20};
  square.Transform(turnAndMove);
  EXPECT_EQ(square, (QuadF{{{{10, 20}, {10, 26}, {2, 26}, {2, 20}}}}));
  EXPECT_FLOAT_EQ(square.GetEdge01Length(), 6);
  EXPECT_FLOAT_EQ(square.GetEdge03Length(), 8);

  float each[24];
  for (int i = 0; i < 4; ++i) std::copy_n(turnAndMove, 6, each + 6 * i);
  same.TransformCorners(each);
  EXPECT_EQ(same, square);
  // The fifth number of the second group of six, the x shift of corner 1 alone.
  each[6 + 4] = 11;
  same.TransformCorners(each);
  square.Transform(turnAndMove);
  EXPECT_EQ(same.corners[1].x, square.corners[1].x + 1) << "each corner has its own";
  EXPECT_EQ(same.corners[2].x, square.corners[2].x);
}

}  // namespace
