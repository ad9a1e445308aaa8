/*
 * Checks a curve drawn through points, the tables built from it, two free interpolation functions
 * and the handles that mark a curve's points. MakeCurve gives a curve its points and mode and then
 * computes the coefficients, before the tests evaluate it or build a table. The handles stay
 * sorted by x and can supply the points of a curve.
 */
#include "foundation/drawing/SplineCurve.h"

#include <gtest/gtest.h>

#include "foundation/drawing/CurveHandles.h"
#include "tests/Canvas.h"

namespace {

// Mode 0 is linear, 1 cosine and 2 the spline, as the rows further down name them.
CSplineCurve MakeCurve(std::vector<POINT> points, int mode = 2) {
  CSplineCurve curve;
  curve.SetPoints(points.data(), static_cast<int>(points.size()));
  curve.SetMode(mode);
  curve.ComputeCoefficients();
  return curve;
}

TEST(SplineCurve, EvaluatesInEveryMode) {
  std::vector<POINT> line{{0, 0}, {10, 10}}, peak{{0, 0}, {5, 10}, {10, 0}};
  // The spline of the peak is x (3 - x² / 25) up to its top; three uneven points tell mixed-up widths.
  std::vector<POINT> uneven{{0, 0}, {1, 1}, {4, 0}};
  // Widths 1 and 3 give the middle point of the uneven curve a second derivative of -1, with 0 at
  // both ends. At 0.5 that makes 7/6 * 0.5 - 0.125 / 6 = 0.5625, and at 2.5 it makes 0.5 + 9 / 16
  // = 1.0625.
  struct {
    const char* name;
    const std::vector<POINT>& points;
    int mode;
    double x, y;
  } rows[] = {
      {"line, linear", line, 0, 2.5, 2.5},
      {"line, cosine", line, 1, 5, 5.00000021855694},
      {"line, cosine, quarter", line, 1, 2.5, 1.46446617},
      {"line, spline", line, 2, 2.5, 2.5},
      {"below", line, 0, -0.1, 0},
      {"above", line, 0, 11, 0},
      {"peak, linear", peak, 0, 7.5, 5},
      {"peak, cosine", peak, 1, 2.5, 5.0000002},
      {"peak, spline, rising", peak, 2, 2, 5.68},
      {"peak, spline, top", peak, 2, 5, 10},
      {"peak, spline, falling", peak, 2, 8, 5.68},
      {"peak, spline, end", peak, 2, 10, 0},
      {"uneven, spline, first segment", uneven, 2, 0.5, 0.5625},
      {"uneven, spline, last segment", uneven, 2, 2.5, 1.0625},
      {"one point", {{3, 7}}, 2, 3, 0},
  };
  // Outside its points a curve is 0, and so is a curve of one point even at that point. The
  // tolerance is finer than the 2.2e-7 by which the cosine row misses 5, so a more exact cosine
  // would fail here.
  for (auto& r : rows) EXPECT_NEAR(MakeCurve(r.points, r.mode).Evaluate(r.x), r.y, 2e-8) << r.name;
}

TEST(SplineCurve, BuildsTablesThatGrowDownwards) {
  int table[256];
  // An entry is the last argument minus the curve's value: 256 - i here, and in the next table 8 -
  // 2 = 6 up to x 4, 8 - 3 = 5 at 5 and 8 - 4 = 4 from 6 on.
  MakeCurve({{0, 0}, {255, 255}}).BuildTable(table, 255, 0, 255, 0, 256);
  for (int i = 0; i < 256; ++i) ASSERT_EQ(table[i], 256 - i) << i;

  // Places outside the points take the value of the nearest one.
  MakeCurve({{4, 2}, {6, 4}}).BuildTable(table, 8, 0, 8, 0, 8);
  EXPECT_EQ(std::vector(table, table + 8), (std::vector{6, 6, 6, 6, 6, 5, 4, 4}));
}

TEST(SplineCurve, BadPointsAndRangesGiveNumbers) {
  int table[4];
  std::vector<POINT> repeated{{0, 0}, {5, 9}, {5, 5}, {10, 10}};
  CSplineCurve curve = MakeCurve(repeated);
  EXPECT_EQ(curve.GetPointCount(), 3);
  // Of two points at the same x the later one counts, so (5, 5) replaces (5, 9) and a straight
  // line remains.
  EXPECT_DOUBLE_EQ(curve.Evaluate(5), 5);
  EXPECT_DOUBLE_EQ(curve.Evaluate(7), 7);

  // With 0 as the second argument the entries become 0. A curve without points has the value 0, so
  // its entries below are 4 - 0.
  curve.BuildTable(table, 0, 0, 10, 0, 4);
  EXPECT_EQ(std::vector(table, table + 4), std::vector(4, 0));
  CSplineCurve().BuildTable(table, 10, 0, 10, 0, 4);
  EXPECT_EQ(std::vector(table, table + 4), std::vector(4, 4));

  std::vector<POINT> many;
  for (int i = 0; i < 300; ++i) many.push_back({i, i});
  curve = MakeCurve(many);
  // At most 256 points are kept, so the last x is 255 and 256 already lies outside.
  EXPECT_EQ(curve.GetPointCount(), 256);
  EXPECT_DOUBLE_EQ(curve.Evaluate(255), 255);
  EXPECT_EQ(curve.Evaluate(256), 0);
}

TEST(SplineCurve, InterpolatesBetweenTheMiddleValues) {
  for (double mu : {0.0, 1.0}) {
    EXPECT_DOUBLE_EQ(CubicInterpolate(7, 2, 5, 1, mu), mu ? 5 : 2);
    EXPECT_DOUBLE_EQ(HermiteInterpolate(7, 2, 5, 1, mu, 0, 0), mu ? 5 : 2);
  }
  EXPECT_DOUBLE_EQ(CubicInterpolate(0, 1, 4, 9, 0.5), 2.0);
  EXPECT_DOUBLE_EQ(HermiteInterpolate(0, 1, 4, 9, 0.5, 0, 0), 2.25);  // a parabola comes back
  // Tension 1 flattens both slopes, which leaves 2.5, the middle of 1 and 4. Bias -1 takes each
  // slope from the segment after the point, 3 and 0, and adds 3 / 8 to that middle.
  EXPECT_DOUBLE_EQ(HermiteInterpolate(0, 1, 4, 9, 0.5, 1, 0), 2.5);
  EXPECT_DOUBLE_EQ(HermiteInterpolate(0, 1, 4, 4, 0.5, 0, -1), 2.875);
}

TEST(CurveHandles, StayInOrderAndAreFoundNearby) {
  CurveHandleList handles;
  // A handle with an x that is already there goes behind the older one, so the y values 1 and 4
  // keep their order.
  for (POINT point : {POINT{50, 1}, {10, 2}, {90, 3}, {50, 4}}) EXPECT_EQ(handles.InsertSorted(point), 1);
  CSplineCurve curve;
  curve.SetPointsFromHandles(handles);
  EXPECT_EQ(curve.GetPointCount(), 3);  // the two at 50 are one
  POINT points[4] = {};
  curve.GetPoints(points, handles);
  EXPECT_EQ(points[1].y, 1);
  EXPECT_EQ(points[2].y, 4);
  EXPECT_EQ(points[3].x, 0);

  // HitTest reaches farther than the handle itself: 7 beside the one at 90 still counts and 9
  // doesn't, while Contains refuses 7.
  EXPECT_EQ(handles.HitTest({83, 3}), 3);
  EXPECT_EQ(handles.HitTest({81, 3}), -1);
  EXPECT_FALSE(handles.GetAt(3).Contains({83, 3}));
  EXPECT_EQ(handles.FindX(50), 1);
  EXPECT_EQ(handles.FindX(51), -1);

  EXPECT_EQ(handles.RemoveAt(4), 0);
  EXPECT_EQ(handles.RemoveAt(0), 1);
  EXPECT_EQ(handles.GetCount(), 3);
  EXPECT_EQ(handles.GetAt(0).x, 50);
}

TEST(CurveHandles, AreOutlinedInTheirColour) {
  CurveHandleList handles;
  handles.InsertSorted({2, 1});
  handles.InsertSorted({6, 1});
  // Half size 1 gives an outline of 3 by 3 around the point, open in the middle. The question
  // marks are the selected handle, whose blue is checked below.
  for (int i : {0, 1}) handles.GetAt(i).halfSize = 1;
  handles.GetAt(1).selected = TRUE;
  tests::Picture picture(9, 4);
  handles.Draw(picture);
  EXPECT_EQ(picture.Rows(), (tests::Rows{".ooo.???.", ".o.o.?.?.", ".ooo.???.", "........."}));
  EXPECT_EQ(GetPixel(picture, 5, 0), RGB(0, 0, 255));
}

}  // namespace
