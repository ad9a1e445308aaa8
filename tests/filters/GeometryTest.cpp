// Filters that take their pixels from elsewhere in the picture, and the points that move along with them.
#include <climits>
#include <limits>
#include <numbers>

#include "filters/geometry/BicubicRun.h"
#include "filters/geometry/DistortionCorrection.h"
#include "filters/geometry/DistortionModel.h"
#include "filters/geometry/FreeAngleRotate.h"
#include "filters/geometry/GeometrySampler.h"
#include "filters/geometry/PerspectiveCorrection.h"
#include "tests/filters/FilterTest.h"

namespace {

class GeometryTest : public ImagingTest {};

constexpr double kNoNumber = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinite = std::numeric_limits<double>::infinity();

// Cuts a part out of a picture whose rows are stored from the bottom up, while the part counts
// from the top. The pixels must fill whole bytes.
CDIBHandle CutOut(const CDIBHandle& picture, RECT part) {
  DIBShape shape = picture->GetShape();
  shape.width = part.right - part.left, shape.height = part.bottom - part.top;
  CDIBHandle cut = NewDIB(shape);
  for (int y = 0; y < shape.height; ++y) {
    // In a picture 64 rows high, a part that ends at 43 begins with stored row 64 - 43 = 21, which
    // is the part's lowest row.
    const BYTE* from = picture->GetRow(picture->GetHeight() - part.bottom + y);
    std::memcpy(cut->GetRow(y), from + part.left * shape.bits / 8, size_t{1} * shape.width * shape.bits / 8);
  }
  return cut;
}

// Gives corners clockwise from the upper left, with y running down. For 120 x 80 they are (10, 4),
// (107, 0), (120, 80) and (0, 75), so the upper side is the shorter one. The reference equals the
// size, which keeps the corners in the picture's own coordinates.
PerspectiveCorrectionFields Narrower(SIZE size) {
  return {.m_vecCorners = {{size.cx / 12, size.cy / 20},
                           {size.cx - size.cx / 9, 0},
                           {size.cx, size.cy},
                           {0, size.cy - size.cy / 15}},
          .m_rcReference = {0, 0, size.cx, size.cy}};
}

// ---- pixels and points ----

struct Warp {
  // Pairs a filter with the function that moves points in the same way. Both must be given the
  // same settings, or spots and points drift apart.
  std::string name;
  std::function<CDIBHandle(const CDIBHandle& source)> run;
  std::function<void(SIZE size, POINT* point)> move;
};

std::vector<Warp> MakeWarps() {
  std::vector<Warp> warps;
  for (double angle : {-45.0, -3.0, 0.5, 20.0, 45.0}) {
    // The lambdas capture by value because they are called after the loop's variables are gone.
    warps.push_back({"turn by " + std::to_string(angle),
                     [=](auto& source) { return Make<CFreeAngleRotate>(source, {.m_dAngle = angle}); },
                     [=](SIZE size, POINT* point) { RotatePoints(size, angle, point, 1); }});
  }
  warps.push_back(
      {"perspective",
       [](auto& source) { return Make<CPerspectiveCorrection>(source, Narrower(source->GetSize())); },
       [](SIZE size, POINT* point) {
         // Calls Narrower again for the same size, so the points use the very corners that the
         // filter got.
         PerspectiveMapPointsForward(size, Narrower(size).m_vecCorners, point, 1);
       }});
  for (int mode : {kDistortionBarrel, kDistortionPincushion, kDistortionFisheye}) {
    for (int amount : {-50, 8, 50}) {
      warps.push_back({"lens " + std::to_string(mode) + " by " + std::to_string(amount),
                       [=](auto& source) {
                         return Make<CDistortionCorrection>(source, {.m_nAmount = amount, .m_nMode = mode});
                       },
                       [=](SIZE size, POINT* point) {
                         DistortionCorrectionMapPoints(size, amount, mode, 100, point, 1);
                       }});
    }
  }
  return warps;
}

// The middle of what is bright.
DoublePoint FindSpot(const CDIBHandle& picture) {
  // Averages the positions, weighted by brightness, for pictures with one byte per pixel. A black
  // picture gives 0 / 0, which is no number and fails the comparison that follows.
  double x = 0, y = 0, sum = 0;
  for (int row = 0; row < picture->GetHeight(); ++row) {
    for (int column = 0; column < picture->GetWidth(); ++column) {
      double light = picture->GetRow(row)[column];
      // Turns stored rows into y from the top: row 0 of a picture 160 high is y 159.
      x += light * column, y += light * (picture->GetHeight() - 1 - row), sum += light;
    }
  }
  return {x / sum, y / sum};
}

TEST_F(GeometryTest, SpotsLandWhereTheirPointsDo) {
  for (const Warp& warp : MakeWarps()) {
    // An odd or even length moves the middle by half a pixel, and the last size stands upright, so
    // mixing up width and height shows.
    for (SIZE size : {SIZE{240, 160}, SIZE{241, 161}, SIZE{160, 241}}) {
      for (POINT point : {POINT{size.cx / 2, size.cy / 2},
                          {size.cx / 4, size.cy / 4},
                          {size.cx * 3 / 4, size.cy / 3},
                          {size.cx / 3, size.cy * 3 / 4}}) {
        SCOPED_TRACE(warp.name + ", " + std::to_string(size.cx) + " wide, " + std::to_string(point.x) + ", " +
                     std::to_string(point.y));
        CDIBHandle source = factory->GetGreyDIB(size.cx, size.cy);
        // Black everywhere else, so that nothing but the spot counts in FindSpot.
        for (int y = 0; y < size.cy; ++y) std::memset(source->GetRow(y), 0, size.cx);
        // Draws 5 x 5 white pixels around the point. The row is mirrored because y counts from the
        // top and storage from the bottom.
        for (int y = -2; y <= 2; ++y)
          std::memset(source->GetRow(size.cy - 1 - point.y + y) + point.x - 2, 255, 5);
        CDIBHandle result = warp.run(source);
        ASSERT_TRUE(result);
        // Overwrites the point in place, so the spot has to be drawn before this.
        warp.move(size, &point);
        auto [x, y] = FindSpot(result);
        EXPECT_NEAR(x, point.x, 3);
        EXPECT_NEAR(y, point.y, 3);
      }
    }
  }
}

TEST_F(GeometryTest, PartsEqualThatPartOfTheWhole) {
  for (int bits : {8, 24, 32, 64}) {
    CDIBHandle source = MakePattern({.width = 97, .height = 64, .bits = bits});
    for (int interpolation : {0, 1, 2}) {
      SCOPED_TRACE(std::to_string(bits) + " bits, " + std::to_string(interpolation));
      // The part is 49 x 36 pixels and begins off the corner, so a mix-up of its left and top, or
      // of its size and its far corner, would show.
      const RECT part = {11, 7, 60, 43};
      FreeAngleRotateFields turn = {
          .m_dAngle = 17, .m_nInterpolation = interpolation, .m_bSmoothEdges = true};
      CDIBHandle whole = Make<CFreeAngleRotate>(source, turn);
      // The same settings again, now for the part alone. The pixels must match exactly, so that
      // parts rendered one by one fit together without seams.
      turn.m_bUseOutputRect = true, turn.m_rcOutput = part;
      EXPECT_TRUE(SamePixels(Make<CFreeAngleRotate>(source, turn), CutOut(whole, part)));

      PerspectiveCorrectionFields upright = Narrower(source->GetSize());
      upright.m_nInterpolation = interpolation;
      whole = Make<CPerspectiveCorrection>(source, upright);
      upright.m_bUseOutputRect = true, upright.m_rcOutput = part, upright.m_rcSource = source->GetRect();
      EXPECT_TRUE(SamePixels(Make<CPerspectiveCorrection>(source, upright), CutOut(whole, part)));
    }
  }
}

// ---- the sampler ----

template <class Pixel>
void ExpectSameAsOneByOne(Rounding rounding) {
  // The depth follows from the pixel type: an Rgba64 of 8 bytes asks for 64 bits.
  CDIBHandle picture = MakePattern({.width = 61, .height = 47, .bits = sizeof(Pixel) * 8});
  SampleSource<Pixel> source(*picture);
  double x[33], y[33];
  // The zeros matter: they show below whether the run wrote past the count it returned. There is
  // room for one pixel more than the 33 asked for.
  Pixel out[34] = {}, one = {};
  // x runs from 1 to about 55.4 and y from 41.9 down to about 2.4. The 4 x 4 neighbours of a
  // bicubic sample thus lie inside the 61 x 47 picture, and no edge handling comes into play.
  for (int i = 0; i < 33; ++i) x[i] = 1 + i * 1.7001, y[i] = 41.9 - i * 1.2345;
  int count = SampleBicubicRun(source, x, y, 33, rounding, out);
  // A run may take fewer points than it was given and returns how many it took: 32 of these 33, or
  // 0, after which the loop below has nothing to compare.
  EXPECT_TRUE(count == 32 || count == 0);
  EXPECT_EQ(out[count], Pixel{}) << "a pixel too many";
  for (int i = 0; i < count; ++i) {
    // Rounding is a template argument of the single sampler, so the value known at run time has to
    // choose between two calls.
    if (rounding == Rounding::Down)
      sampling::Bicubic<Rounding::Down>(source, &one, {x[i], y[i]}, static_cast<Pixel*>(nullptr), false);
    else
      sampling::Bicubic<Rounding::Nearest>(source, &one, {x[i], y[i]}, static_cast<Pixel*>(nullptr), false);
    EXPECT_EQ(out[i], one) << sizeof(Pixel) << " bytes, " << i;
  }
}

TEST_F(GeometryTest, RunsOfSamplesEqualSingleOnes) {
  for (Rounding rounding : {Rounding::Nearest, Rounding::Down}) {
    ExpectSameAsOneByOne<Bgr24>(rounding);
    ExpectSameAsOneByOne<Bgra32>(rounding);
    ExpectSameAsOneByOne<Rgba64>(rounding);
  }
}

// ---- turns ----

TEST_F(GeometryTest, AnglesGiveTheirFrame) {
  // Sizes are cut off, not rounded: at 30 degrees the height is 1000 * 0.5 + 600 * 0.866 = 1019.6
  // and becomes 1019. Whole turns drop out, so 390 equals 30, and -750 equals -30, whose frame is
  // the same. Half a turn comes out one pixel smaller each way, and an angle that is no finite
  // number gives an empty frame.
  struct {
    double angle;
    SIZE frame;
  } rows[] = {{0, {1000, 600}},    {90, {600, 1000}},  {-90, {600, 1000}},  {270, {600, 1000}},
              {180, {999, 599}},   {-180, {999, 599}}, {45, {1131, 1131}},  {30, {1166, 1019}},
              {300, {1019, 1166}}, {360, {1000, 600}}, {390, {1166, 1019}}, {-750, {1166, 1019}},
              {kInfinite, {0, 0}}, {kNoNumber, {0, 0}}};
  for (auto& row : rows) EXPECT_EQ(GetRotatedSize({1000, 600}, row.angle), row.frame) << row.angle;

  // A quarter turn takes the upper left corner to the upper right of a frame 600 wide, which shows
  // that positive angles turn clockwise.
  POINT corner = {0, 0}, stays = {3, 4};
  RotatePoints({1000, 600}, 90, &corner, 1);
  EXPECT_EQ(corner, (POINT{600, 0}));
  // Without a usable angle the points must stay as they are.
  RotatePoints({1000, 600}, kNoNumber, &stays, 1);
  EXPECT_EQ(stays, (POINT{3, 4}));
}

TEST_F(GeometryTest, NoTurnIsACopy) {
  for (int bits : {8, 24, 32, 64}) {
    CDIBHandle source = MakePattern({.width = 37, .height = 22, .bits = bits});
    // The angle is left at its default here. Even -1, which is none of the interpolations used
    // elsewhere in these tests, must not change a pixel.
    for (int interpolation : {0, 1, 2, -1}) {
      EXPECT_TRUE(SamePixels(Make<CFreeAngleRotate>(source, {.m_nInterpolation = interpolation}), source))
          << bits << ", " << interpolation;
    }
  }
  // Pictures differ from points here: for an infinite angle no picture comes back, not an
  // unchanged one.
  EXPECT_FALSE(Make<CFreeAngleRotate>(MakePattern({.width = 9, .height = 9}), {.m_dAngle = kInfinite}));
}

TEST_F(GeometryTest, CornersOutsideTakeTheFill) {
  CDIBHandle source = MakePattern({.width = 60, .height = 40, .bits = 64});
  for (bool transparent : {false, true}) {
    // A COLORREF holds red in its lowest byte, so 0x0102FF is red 0xFF, green 0x02 and blue 0x01.
    FreeAngleRotateFields turn = {
        .m_dAngle = 30, .m_clrBackground = 0x0102FF, .m_bTransparentBackground = transparent};
    for (bool smooth : {false, true}) {
      turn.m_bSmoothEdges = smooth;
      CDIBHandle result = Make<CFreeAngleRotate>(source, turn);
      // The first stored pixel is the lower left corner, which a turn by 30 degrees leaves
      // uncovered. The bytes of the colour move up by eight bits, 0xFF to 0xFF00, and transparency
      // changes alpha but not the colour.
      EXPECT_EQ(*PixelRow<Rgba64>(*result, 0),
                (Rgba64{0xFF00, 0x0200, 0x0100, static_cast<WORD>(transparent ? 0 : 65535)}));
    }
  }
}

TEST_F(GeometryTest, TransparentPixelsSpoilNoneOfTheirNeighbours) {
  // The hole is invisible but has a strong colour, so blending it into its neighbours leaves
  // visible traces.
  const Bgra32 solid = {100, 100, 100, 255}, hole = {255, 0, 255, 0};
  CDIBHandle source = NewDIB({.width = 40, .height = 40, .bits = 32});
  for (int y = 0; y < 40; ++y) std::fill_n(PixelRow<Bgra32>(*source, y), 40, solid);
  PixelRow<Bgra32>(*source, 20)[20] = hole;
  // With 1 no blended pixel may appear. With 0 there must be some, which proves that the setting
  // makes the difference.
  for (int protects : {0, 1}) {
    CDIBHandle result = Make<CFreeAngleRotate>(source, {.m_dAngle = 10, .m_nParam11 = protects});
    int mixed = 0;
    // The frame is 46 pixels wide, so this window surrounds its middle, where the hole lands. It
    // stays clear of the borders, where blending with the background would count as well.
    for (int y = 15; y < 32; ++y) {
      for (int x = 15; x < 32; ++x) {
        Bgra32 pixel = PixelRow<Bgra32>(*result, y)[x];
        mixed += pixel != solid && pixel != hole;
      }
    }
    EXPECT_EQ(mixed == 0, protects == 1) << mixed;
  }
}

// A place half a pixel before the first one still counts as that one.
TEST_F(GeometryTest, BilinearTurnsLeaveNoHolesAtTheEdge) {
  // One even grey of 200 on a fill of 0: a value in between could only come from blending the two
  // at the edge.
  CDIBHandle source = factory->GetGreyDIB(50, 50);
  for (int y = 0; y < 50; ++y) std::memset(source->GetRow(y), 200, 50);
  for (double angle : {1.0, 44.0, 181.0, 271.0}) {
    CDIBHandle result = Make<CFreeAngleRotate>(source, {.m_dAngle = angle, .m_nInterpolation = 1});
    for (int y = 0; y < result->GetHeight(); ++y) {
      for (int x = 0; x < result->GetWidth(); ++x) {
        BYTE grey = result->GetRow(y)[x];
        ASSERT_TRUE(grey == 0 || grey == 200) << int{grey} << " at " << x << ", " << y;
      }
    }
  }
}

// ---- perspectives ----

TEST_F(GeometryTest, PerspectivesSendTheFrameToItsCornersAndBack) {
  // Corners go clockwise from the upper left, matching the order of frame, so the two lists can be
  // compared entry by entry.
  const std::vector<POINT> corners = {{90, 10}, {880, 20}, {1020, 610}, {15, 570}};
  std::vector<POINT> frame = {{0, 0}, {1000, 0}, {1000, 600}, {0, 600}}, moved = frame;
  // Works in place, so the inverse below starts from the moved points and must return to the exact
  // whole numbers.
  PerspectiveMapPointsForward({1000, 600}, corners, moved.data(), 4);
  EXPECT_EQ(moved, corners);
  PerspectiveMapPointsInverse({1000, 600}, corners, moved.data(), 4);
  EXPECT_EQ(moved, frame);

  double x[] = {0, 1000, 1000, 0, 500}, y[] = {0, 0, 600, 600, 300};
  // Fractions and negative places must survive here, where the version for whole points could not
  // hold them.
  const double cornersX[] = {90.5, 880, 1020, -15.5}, cornersY[] = {10, -20.25, 610, 570};
  PerspectiveMapCoordsForward({1000, 600}, cornersX, cornersY, x, y, 5);
  for (int i = 0; i < 4; ++i) {
    EXPECT_NEAR(x[i], cornersX[i], 1e-9);
    EXPECT_NEAR(y[i], cornersY[i], 1e-9);
  }

  POINT stays = {3, 4};
  // Three corners are too few, and a width of 0 leaves nothing to map from. Both calls must leave
  // the point alone.
  PerspectiveMapPointsForward({1000, 600}, {corners.data(), 3}, &stays, 1);
  PerspectiveMapPointsInverse({0, 600}, corners, &stays, 1);
  EXPECT_EQ(stays, (POINT{3, 4}));
}

TEST_F(GeometryTest, PicturesStayWhereCornersGiveNone) {
  CDIBHandle source = MakePattern({.width = 60, .height = 40});
  const POINT a = {0, 0}, b = {60, 0}, c = {60, 40}, d = {0, 40};
  // Without four corners the picture is copied, check or no check. Corners begun at the upper
  // right are copied as well unless the check is skipped, and then they do change the picture.
  struct {
    const char* name;
    std::vector<POINT> corners;
    bool skipsCheck, isCopy;
  } rows[] = {{"none", {}, false, true},
              {"three", {a, b, c}, true, true},
              {"begun at the upper right", {b, c, d, a}, false, true},
              {"the same without a check", {b, c, d, a}, true, false},
              {"crossed", {a, b, d, c}, false, false}};
  for (auto& row : rows) {
    PerspectiveCorrectionFields fields = {
        .m_vecCorners = row.corners, .m_rcReference = source->GetRect(), .m_bSkipQuadCheck = row.skipsCheck};
    CDIBHandle result = Make<CPerspectiveCorrection>(source, fields);
    EXPECT_EQ(SamePixels(result, source), row.isCopy) << row.name;
    // Even a copy must be a picture of its own, so that changing the result leaves the source
    // alone.
    EXPECT_NE(result, source) << row.name;
  }
  // All in one point: nothing of the picture can be seen, whatever the edges are to be.
  for (bool smooth : {false, true}) {
    CDIBHandle result = Make<CPerspectiveCorrection>(source, {.m_vecCorners = {c, c, c, c},
                                                              .m_bSmoothEdges = smooth,
                                                              .m_clrBackground = 0x0000FF,
                                                              .m_rcReference = source->GetRect(),
                                                              .m_bSkipQuadCheck = true});
    ASSERT_TRUE(result);
    // The fill 0x0000FF is red, which a Bgr24 holds in its last byte. The pixel lies in the middle
    // of the picture.
    EXPECT_EQ(PixelRow<Bgr24>(*result, 20)[30], (Bgr24{0, 0, 255}));
  }
}

// ---- documents hold any number ----

TEST_F(GeometryTest, WildParametersDoNoHarm) {
  CDIBHandle source = MakePattern({.width = 23, .height = 17, .bits = 32});
  const std::vector<POINT> points = {{INT_MIN, INT_MAX}, {INT_MAX, 0}, {-5, INT_MIN}, {INT_MAX, INT_MAX}};
  // The negative and positive extremes come with -1 and 1, as a sum, difference or negation of the
  // extremes easily overflows.
  for (int n : {INT_MIN, -1, 1, INT_MAX}) {
    // From INT_MIN to INT_MAX the width is 4294967295, too much for an int. The divisors are -2
    // and -3 because INT_MIN / -1 would itself overflow.
    const RECT rects[] = {{n, n, INT_MAX, INT_MAX}, {n / -2, 0, n, 5}, {0, n / -3, 9, n}};
    for (const RECT& rect : rects) {
      // The sum is made in double, so adding INT_MAX doesn't overflow. These calls ask for nothing
      // but a picture, whatever it shows.
      FreeAngleRotateFields turn = {.m_dAngle = 1e6 + n,
                                    .m_bSmoothEdges = true,
                                    .m_bUseSourceGeometry = true,
                                    .m_rcSource = rect,
                                    .m_sizeSource = {n, INT_MAX},
                                    .m_bUseOutputRect = true,
                                    .m_rcOutput = {5, 5, 9, 9}};
      EXPECT_TRUE(Make<CFreeAngleRotate>(source, turn));
      PerspectiveCorrectionFields upright = {.m_vecCorners = points,
                                             .m_bSmoothEdges = true,
                                             .m_rcReference = rect,
                                             .m_bUseOutputRect = true,
                                             .m_rcSource = {n, n, 5, 5},
                                             .m_rcOutput = {5, 5, 9, 9},
                                             .m_bSkipQuadCheck = true};
      EXPECT_TRUE(Make<CPerspectiveCorrection>(source, upright));
      for (int mode : {kDistortionBarrel, kDistortionFisheye}) {
        DistortionCorrectionFields lens = {.m_nCenterX = n,
                                           .m_nCenterY = -1 - n,
                                           .m_nAmount = n,
                                           .m_nMode = mode,
                                           .m_bSmoothEdges = true,
                                           .m_nScale = n,
                                           .m_bUseSourceGeometry = true,
                                           .m_sizeFull = {n, 40},
                                           .m_rcSource = rect,
                                           .m_nRedCyan = n,
                                           .m_nBlueYellow = -1 - n};
        EXPECT_TRUE(Make<CDistortionCorrection>(source, lens));
      }
    }
    // Results aren't compared, as the calls just have to return. They work in place, so later ones
    // also start from whatever the earlier ones left.
    POINT all[] = {{n, n}, {0, INT_MAX}};
    RotatePoints({n, INT_MAX}, 33, all, 2);
    PerspectiveMapPointsForward({INT_MAX, 9}, points, all, 2);
    PerspectiveMapPointsInverse({INT_MAX, 9}, points, all, 2);
    for (int mode : {0, 1, 2}) {
      DistortionCorrectionMapPoints({n, INT_MAX}, n, mode, n, all, 2);
      DistortionCorrectionUnmapPoints({n, INT_MAX}, n, mode, n, all, 2);
    }
  }
}

TEST_F(GeometryTest, EdgesGoOnBesideWhatIsSquaredUp) {
  const CDIBHandle source = NewDIB({.width = 120, .height = 80});
  // Three columns of red on the left, three of blue on the right and green between them, so a
  // pixel's colour tells which edge it came from.
  for (int y = 0; y < 80; ++y)
    for (int x = 0; x < 120; ++x)
      PixelRow<Bgr24>(*source, y)[x] = x < 3     ? Bgr24{0, 0, 255}
                                       : x < 117 ? Bgr24{0, 255, 0}
                                                 : Bgr24{255, 0, 0};
  PerspectiveCorrectionFields fields = Narrower({120, 80});
  fields.m_bKeepEdges = true;
  const CDIBHandle result = Make<CPerspectiveCorrection>(source, fields);
  // Stored row 74 is y 5 from the top. There the picture reaches from about x 10 to 108, so the
  // columns checked below lie beside it and must go on with the colour of the nearer edge instead
  // of the fill.
  const Bgr24* top = PixelRow<Bgr24>(*result, 74);
  for (int x = 0; x < 5; ++x) EXPECT_EQ(top[x], (Bgr24{0, 0, 255})) << x;
  for (int x = 115; x < 120; ++x) EXPECT_EQ(top[x], (Bgr24{255, 0, 0})) << x;
}

}  // namespace
