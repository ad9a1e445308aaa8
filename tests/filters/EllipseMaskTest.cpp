/*
 * Checks the grey mask that CreateEllipseMaskDIB draws: which pixels lie inside the ellipse, how
 * far the feather spreads its rims, and that no mask comes back for an empty size or when the
 * callback returns 0.
 */
#include "filters/blur/EllipseMask.h"

#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using EllipseMask = ImagingTest;

// Along the axis and across it, in memory rows.
TEST_F(EllipseMask, LiesAlongItsAxis) {
  const MaskEllipse ellipse = {.axis = {220, 110}, .center = {120, 60}, .width = 40};
  for (bool invert : {false, true}) {
    CDIBHandle mask = CreateEllipseMaskDIB({300, 200}, ellipse, invert, 5);
    ASSERT_TRUE(mask);
    ASSERT_EQ(mask->GetPixelFormat(), kFormatGrey8);
    // Inside is dark in the plain mask and light in the inverted one, so both passes can use the
    // same points.
    auto isInside = [&](int x, int y) { return (PixelRow<Grey8>(*mask, y)[x].grey < 128) != invert; };
    for (POINT inside : {POINT{120, 60}, POINT{165, 82}, POINT{75, 38}, POINT{113, 74}})
      EXPECT_TRUE(isInside(inside.x, inside.y)) << inside.x << ", " << inside.y;
    // The axis vector is (100, 50), some 112 long. Along it, points 50 from the centre are inside
    // and points 62 away are outside, so 112 is the full length. Across it, 16 is inside and 25
    // outside, which fits a width of 40.
    for (POINT outside : {POINT{175, 88}, POINT{65, 32}, POINT{109, 82}, POINT{165, 38}, POINT{120, 140}})
      EXPECT_FALSE(isInside(outside.x, outside.y)) << outside.x << ", " << outside.y;
  }
}

TEST_F(EllipseMask, RimsAreAsSoftAsTheyAreToBe) {
  const MaskEllipse circle = {.axis = {150, 180}, .center = {150, 100}, .width = 80};
  auto countGreys = [&](int feather) {
    CDIBHandle mask = CreateEllipseMaskDIB({300, 200}, circle, false, feather);
    const Grey8* row = PixelRow<Grey8>(*mask, 100);
    return std::count_if(row, row + 300, [](Grey8 p) { return p.grey > 20 && p.grey < 235; });
  };
  EXPECT_EQ(countGreys(0), countGreys(1));
  EXPECT_LT(countGreys(1), 5);
  EXPECT_GT(countGreys(60), 20);
}

TEST_F(EllipseMask, FailsWithoutPixelsAndWhenStopped) {
  const MaskEllipse circle = {.axis = {150, 180}, .center = {150, 100}, .width = 80};
  EXPECT_FALSE(CreateEllipseMaskDIB({0, 200}, circle, false, 5));
  auto stop = [](void*, int32_t, int32_t) { return 0; };
  EXPECT_FALSE(CreateEllipseMaskDIB({300, 200}, circle, false, 5, {.callback = stop}));
}

}  // namespace
