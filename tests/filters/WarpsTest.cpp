/*
 * Runs the picture warps on made-up pictures and compares single pixels with the source pixels
 * they should come from. Patterned sources show where a pixel was fetched, while flat ones make
 * shading and edge blends readable as plain numbers. Fields not named in the braces keep their
 * defaults, and several expected numbers hang on those.
 */
#include "filters/geometry/Warps.h"

#include <climits>

#include "filters/artistic/AntialiasAroundCircle.h"
#include "imaging/core/Pixels.h"
#include "tests/filters/FilterTest.h"

namespace {

class WarpsTest : public ImagingTest {};

Bgr24 At(const CDIBHandle& picture, int x, int y) { return PixelRow<Bgr24>(*picture, y)[x]; }

CDIBHandle MakeFlat(SIZE size, Bgr24 color) {
  CDIBHandle picture = NewDIB({.width = size.cx, .height = size.cy});
  for (int y = 0; y < size.cy; ++y) std::fill_n(PixelRow<Bgr24>(*picture, y), size.cx, color);
  return picture;
}

TEST_F(WarpsTest, WithoutStrengthTheyAreCopies) {
  CDIBHandle source = MakePattern({.width = 61, .height = 40});
  EXPECT_TRUE(SamePixels(source, Make<CSwirl>(source, {.m_nTwist = 0})));
  EXPECT_TRUE(SamePixels(source, Make<CSwirl>(source, {.m_nRadius = 0})));
  for (int interpolation : {0, 1, 2}) {
    EXPECT_TRUE(
        SamePixels(source, Make<CBulge>(source, {.m_nStrength = 0, .m_nInterpolation = interpolation})));
    EXPECT_TRUE(
        SamePixels(source, Make<CShear>(source, {.m_nAmount = 0, .m_nInterpolation = interpolation})));
  }
  EXPECT_TRUE(SamePixels(source, Make<CRadialWaves>(source, {.m_nAmplitude = 0, .m_nShading = 0})));
  EXPECT_TRUE(SamePixels(source, Make<CRadialWaves>(source, {.m_nWaveCount = 500})));
}

TEST_F(WarpsTest, SwirlsTurnTheirCentreByTheTwist) {
  CDIBHandle source = MakePattern({.width = 400, .height = 400});
  CDIBHandle result = Make<CSwirl>(source, {});
  // The centre is (200, 200). The offset (4, 0) fetches from (0, 4) and (0, 4) from (-4, 0), a
  // quarter turn; a negative twist fetches from (0, -4) instead.
  EXPECT_EQ(At(result, 204, 200), At(source, 200, 204));
  EXPECT_EQ(At(result, 200, 204), At(source, 196, 200));
  result = Make<CSwirl>(source, {.m_nTwist = -100});
  EXPECT_EQ(At(result, 204, 200), At(source, 200, 196));
}

TEST_F(WarpsTest, BulgesMagnifyTheirCentreAndJoinTheRest) {
  CDIBHandle source = MakeFlat({400, 400}, {});
  // Red holds half the column, so it tells where a pixel came from; 399 / 2 = 199 still fits a
  // byte.
  for (int y = 0; y < 400; ++y)
    for (int x = 0; x < 400; ++x) PixelRow<Bgr24>(*source, y)[x].red = static_cast<BYTE>(x / 2);
  // The diagonal is about 565.7, so the rim is 169 and column 368 is compared, just inside it,
  // where the bulge must have faded out.
  const int rim = static_cast<int>(source->GetDiagonal() * 0.3);
  for (int strength : {100, -100}) {
    CDIBHandle result = Make<CBulge>(source, {.m_nStrength = strength});
    int moved = At(result, 240, 200).red - 100;  // 20 without a bulge
    EXPECT_TRUE(strength > 0 ? moved > 0 && moved < 12 : moved > 28) << moved;
    EXPECT_NEAR(At(result, 200 + rim - 1, 200).red, At(source, 200 + rim - 1, 200).red, 1) << strength;
  }
}

TEST_F(WarpsTest, RipplesDarkenTheirCrests) {
  // On a flat picture the displacement can't be seen, so the 30 steps up and down come from the
  // shading alone.
  CDIBHandle result = Make<CRipple>(MakeFlat({300, 200}, {100, 100, 100}), {});
  int low = 255, high = 0;
  for (int x = 0; x < 300; ++x)
    low = std::min<int>(low, At(result, x, 100).green), high = std::max<int>(high, At(result, x, 100).green);
  EXPECT_NEAR(low, 70, 1);
  EXPECT_NEAR(high, 130, 1);
}

TEST_F(WarpsTest, ShearsSlantAboutTheirPivotAndFillAnyOutput) {
  CDIBHandle source = MakePattern({.width = 100, .height = 60});
  ShearFields fields = {.m_nInterpolation = 0, .m_clrBackground = 0x0000FF};
  CDIBHandle result = Make<CShear>(source, fields);
  EXPECT_EQ(At(result, 50, 30), At(source, 50, 30));
  // Ten rows below the pivot (50, 30) the fetch moves 6 columns. From column 99 that leads to 105,
  // past the width of 100, so the background shows.
  EXPECT_EQ(At(result, 50, 40), At(source, 56, 40));
  EXPECT_EQ(At(result, 99, 40), (Bgr24{0, 0, 255}));
  fields.m_bVertical = true;
  EXPECT_EQ(At(Make<CShear>(source, fields), 60, 30), At(source, 60, 36));

  CShearParams params(fields);
  params.m_dibOutput = MakePattern({.width = 70, .height = 90});
  ASSERT_EQ(CShear().Run(source, &params), params.m_dibOutput);
  // The pivot stays although the output has another size. Column 10 lies 40 before it, so row 88
  // fetches from 88 - 24 = 64, below the 60 source rows.
  EXPECT_EQ(At(params.m_dibOutput, 60, 30), At(source, 60, 36));
  EXPECT_EQ(At(params.m_dibOutput, 10, 88), (Bgr24{0, 0, 255}));
}

// Documents hold any number.
TEST_F(WarpsTest, WildParametersDoNoHarm) {
  CDIBHandle source = MakePattern({.width = 23, .height = 17});
  // INT_MIN has no positive counterpart, so a plain negation would overflow. Only the return of a
  // picture is checked, not its pixels.
  for (int n : {INT_MIN, -1, 1, INT_MAX}) {
    for (int m : {INT_MIN, 0, INT_MAX}) {
      EXPECT_TRUE(Make<CSwirl>(source, {n, m, n, m, n}));
      EXPECT_TRUE(Make<CBulge>(source, {n, m, m, n, true, true, n > 0, 0, n}));
      EXPECT_TRUE(Make<CRipple>(source, {n, m, n, m, n}));
      EXPECT_TRUE(Make<CRadialWaves>(source, {n, m, n, m, n, true, true, n > 0}));
      EXPECT_TRUE(Make<CShear>(source, {n, m, n > 0, n}));
    }
  }
}

TEST_F(WarpsTest, AroundTheCircleThereIsOneColour) {
  CDIBHandle source = MakeFlat({210, 100}, {100, 100, 100});
  CDIBHandle result = Make<CAntialiasAroundCircle>(source, {.m_clrOutside = 0xFF0000});
  EXPECT_EQ(At(result, 105, 50), (Bgr24{100, 100, 100}));
  EXPECT_EQ(At(result, 0, 0), (Bgr24{255, 0, 0}));
  EXPECT_EQ(At(result, 105 + 48, 50), (Bgr24{159, 61, 61}));  // 0.38 of a pixel beyond
}

}  // namespace
