/*
 * Checks plane geometry on integer and floating points: distances, turns, crossings, rectangles,
 * polylines and the placing of a filter region. Each test feeds small cases worked out by hand,
 * then values whose squares or results leave 32 bits. Many expectations settle how a tie or an
 * edge is decided, so changing a rounding or a comparison in the code under test shows up here.
 */
#include "imaging/processing/Geometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "imaging/core/SaturateToInt.h"

namespace {

constexpr int kLowest = std::numeric_limits<int>::min(), kHighest = std::numeric_limits<int>::max();
const double kPi = std::acos(-1);

TEST(Geometry, ValuesBeyondIntegersSaturate) {
  // Fractions are cut towards zero, values out of range stop at the nearest limit, and NAN gives
  // the lowest integer.
  struct {
    double value;
    int result;
  } rows[] = {
      {2.9, 2},       {-2.9, -2},          {3e9, kHighest}, {-3e9, kLowest}, {2147483646.5, 2147483646},
      {NAN, kLowest}, {INFINITY, kHighest}};
  for (auto& r : rows) EXPECT_EQ(SaturateToInt(r.value), r.result) << r.value;
  // The result is never below 1 here, even for an empty size; 30 by 40 at 0.11 gives 5.5, cut to
  // 5.
  EXPECT_EQ(GetScaledDiagonal(0, 0, 1), 1);
  EXPECT_EQ(GetScaledDiagonal(30, 40, 0.11), 5);
  EXPECT_EQ(GetScaledDiagonal(kHighest, kHighest, 2), kHighest);
}

TEST(Geometry, MiddlesAndTurns) {
  // Half the difference is cut towards zero and added to the first point: 0 + -3 / 2 = -1. The
  // next line tells this from halving the sum: -2^31 + (2^32 - 1) / 2 = -1, whereas -1 / 2 would
  // be 0.
  EXPECT_EQ(GetMidPOINT({0, 0}, {-3, -3}), (POINT{-1, -1}));
  EXPECT_EQ(GetMidPOINT({kLowest, 0}, {kHighest, 0}).x, -1);
  EXPECT_EQ(RotatePOINTAroundCenter({100010, 0}, 10, 0, kPi / 2), (POINT{10, 100000}))
      << "squares of 33 bits";
  // The segment is (3, 4) and 5 long, so 5 more adds the same step again: (4, 5) becomes (7, 9).
  DoublePoint further = ExtendSegment({1, 1}, {4, 5}, 5);
  EXPECT_NEAR(further.x, 7, 1e-12);
  EXPECT_NEAR(further.y, 9, 1e-12);
  // Elevation ignores whether the second point lies left or right, so it is 45 degrees where the
  // full angle is 135.
  EXPECT_FLOAT_EQ(GetElevationAngleBetweenFloatPoints({0, 0}, {-1, 1}), static_cast<float>(kPi / 4));
  EXPECT_FLOAT_EQ(GetAngleBetweenFloatPoints({0, 0}, {-1, 1}), static_cast<float>(kPi * 3 / 4));
}

TEST(Geometry, LinesCrossOutsideTheirPointsToo) {
  // A crossing exactly in the first point of the first line doesn't count, though one beyond
  // either end does. In the last row the lines meet at x = 50000 * 100000, which no POINT can
  // hold.
  struct {
    const char* name;
    POINT a0, a1, b0, b1;
    bool crosses;
    POINT at;
  } rows[] = {{"outside", {0, 0}, {1, 0}, {3, -1}, {3, 1}, true, {3, 0}},
              {"between", {0, 0}, {2, 0}, {1, -1}, {1, 1}, true, {1, 0}},
              {"in the first point", {0, 0}, {2, 0}, {0, -1}, {0, 1}, false, {}},
              {"parallel", {0, 0}, {2, 0}, {0, 1}, {5, 1}, false, {}},
              {"beyond 32 bits", {0, 0}, {100000, 1}, {0, 50000}, {100000, 50000}, false, {}}};
  for (auto& r : rows) {
    POINT at = {};
    EXPECT_EQ(GetLinesIntersectionPOINT(r.a0, r.a1, r.b0, r.b1, &at), r.crosses) << r.name;
    EXPECT_EQ(at, r.at) << r.name;
  }
  EXPECT_DOUBLE_EQ(GetSignedDistanceToLine({0, 0}, {100000, 0}, {7, 90000}), 90000);
  EXPECT_DOUBLE_EQ(GetSignedDistanceToFloatLine({0, 0}, {0, 4}, {3, 1}), -3);
}

TEST(Geometry, NearnessLeavesOutItsEdge) {
  const RECT rect = {0, 0, 10, 10};
  // The gaps are 3 and 3, about 4.24 and below 5; for (13, 14) they are 3 and 4, exactly 5, which
  // is no longer near.
  EXPECT_TRUE(IsPOINTWithinDistanceOfRect({13, 13}, &rect, 5));
  EXPECT_FALSE(IsPOINTWithinDistanceOfRect({13, 14}, &rect, 5));
  // The gap is 65536, whose square 2^32 would wrap to 0 in 32 bits and pass as near.
  EXPECT_FALSE(IsPOINTWithinDistanceOfRect({65546, 10}, &rect, 5)) << "a square of 33 bits";
  EXPECT_FALSE(IsPOINTNearPOINT({0, 0}, {3, 4}, 5));
  EXPECT_TRUE(IsPOINTNearPOINT({0, 0}, {3, 4}, 6));
}

TEST(Geometry, ScalesRectanglesByAddingAHalf) {
  RECT rect = {-3, 0, 3, 1};
  ScaleRect(&rect, 0.5, 0.5);
  // -1.5 + 0.5 = -1, 1.5 + 0.5 = 2 and 0.5 + 0.5 = 1, so a half goes upwards on either side of
  // zero.
  EXPECT_EQ(rect, (RECT{-1, 0, 2, 1}));
  ScaleRect(nullptr, 1, 1);
  // The bounds come as left, right, top, bottom, not in the order of a RECT.
  ClipRectToBounds(&rect, 0, 9, -5, 0);
  EXPECT_EQ(rect, (RECT{0, 0, 2, 0}));
}

TEST(Geometry, PolylinesGetPointsInBetween) {
  std::vector<POINT> line = {{0, 0}, {0, 5}, {1, 6}};
  EXPECT_FALSE(IsRectilinearPolyline(line.data(), 3));
  EXPECT_TRUE(IsRectilinearPolyline(line.data(), 2));
  DensifyPolyline(line);
  // (0, 5) appears twice because each segment contributes both its ends.
  EXPECT_EQ(line, (std::vector<POINT>{{0, 0}, {0, 1}, {0, 2}, {0, 3}, {0, 4}, {0, 5}, {0, 5}, {1, 6}}));

  // The repeated last point makes a segment without length. Diagonal steps of about 1.42 are
  // allowed, hence the limit of 1.5.
  line = {{0, 0}, {-7, 3}, {20, 41}, {20, 41}};
  DensifyPolyline(line);
  for (size_t i = 1; i < line.size(); ++i)
    EXPECT_LT(GetDistanceBetweenPOINTs(line[i - 1], line[i]), 1.5) << i;
  EXPECT_EQ(line.back(), (POINT{20, 41}));
}

TEST(Geometry, DiagonalsBecomeEqual) {
  // The diagonals cross in (10, 10) with arms of 10, 10, 30 and 20; all are brought to the
  // shortest, give or take a pixel.
  POINT kite[4] = {{0, 10}, {10, 0}, {40, 10}, {10, 30}};
  EXPECT_TRUE(EqualizeQuadDiagonalsPOINT(kite));
  for (POINT corner : kite) EXPECT_NEAR(GetDistanceBetweenPOINTs(corner, {10, 10}), 10, 1);

  const DoublePoint flat[4] = {{0, 0}, {1, 0}, {2, 0}, {3, 0}};
  for (int scale : {1, 0, 3}) {
    DoublePoint corners[4];
    std::copy_n(flat, 4, corners);
    EqualizeQuadDiagonalsScaled(corners, scale, scale);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(corners[i].x, flat[i].x) << "diagonals that don't cross";
  }
}

TEST(Geometry, FindsTheEdgeThatAPointLeftBy) {
  // x is judged before y, so (-0.1, 5) left by the left edge although it is also too high. NAN
  // counts as left, and a point inside leaves both outputs at 7.
  struct {
    DoublePoint point, start, end;
  } rows[] = {{{-0.1, 5}, {0, 1}, {0, 0}},  {{NAN, 0.5}, {0, 1}, {0, 0}}, {{1.1, 5}, {1, 1}, {1, 0}},
              {{0.5, 1.1}, {0, 1}, {1, 1}}, {{0.5, -1}, {0, 0}, {1, 0}},  {{0.5, 0.5}, {7, 7}, {7, 7}}};
  for (auto& r : rows) {
    DoublePoint start = {7, 7}, end = {7, 7};
    GetUnitSquareExitEdge(&r.point, &start, &end);
    EXPECT_EQ(std::tie(start.x, start.y, end.x, end.y), std::tie(r.start.x, r.start.y, r.end.x, r.end.y));
  }
}

TEST(Geometry, RegionsFindTheirMask) {
  const RECT region = {30, 20, 50, 60}, reference = {10, 0, 100, 80}, none = {};
  RECT copy = {};
  int inX = 5, inY = 6, outX = -1, outY = -1, offsetX = -1, offsetY = -1, maskRow = -1, maskColumn = -1;
  double scale = 0;
  auto compute = [&](const RECT& area, SIZE other, BOOL clip) {
    // Within each pair the outputs go in with Y before X, and the row before the column. They are
    // shared by the calls, so what one call doesn't write still holds its former value.
    ComputeFilterRegionGeometry(&area, &region, &copy, &reference, {90, 80}, other, 200, {100, 50}, clip,
                                &inY, &outY, &inX, &outX, &offsetY, &offsetX, &maskRow, &maskColumn, &scale);
  };
  compute(none, {90, 80}, false);
  EXPECT_EQ(copy, region);
  EXPECT_EQ(scale, 0.5);
  EXPECT_EQ(std::tie(outX, outY, offsetX, offsetY), std::make_tuple(-1, -1, -1, -1)) << "sizes alike";
  EXPECT_EQ(maskColumn, 5);
  EXPECT_EQ(maskRow, 50 - 40 - 1);

  compute({-4, 10, 300, 30}, {90, 50}, true);
  // The offsets are the region's corner less the reference's: 30 - 10 and 20 - 0.
  EXPECT_EQ(offsetX, 20);
  EXPECT_EQ(offsetY, 20);
  EXPECT_EQ(outX, 5 + 20);
  EXPECT_EQ(outY, 6 + 30) << "no more rows than there are";
  EXPECT_EQ(maskColumn, 0);
  EXPECT_EQ(maskRow, 50 - 30 - 1);

  const RECT area = {0, 0, 9, 9};
  ComputeFilterRegionGeometry(&area, &region, &copy, &reference, {90, 80}, {90, 80}, 200, {INT_MIN, INT_MIN},
                              true, &inY, &outY, &inX, &outX, &offsetY, &offsetX, &maskRow, &maskColumn,
                              &scale);
  EXPECT_EQ(maskRow, 0) << "a mask that can't be";
}

}  // namespace
