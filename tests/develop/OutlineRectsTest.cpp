/*
 * Tests how rectangles are placed inside closed outlines. Build turns an outline into extents,
 * with a first and a last column per row, and the functions that test, move, shrink or find
 * rectangles are checked partly with worked cases and partly by trying out the other candidates.
 * Right and bottom belong to a rectangle here, and coordinates at the ends of the int range have
 * to be survived.
 */
#include "develop/corrections/OutlineRects.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using Outline = std::vector<POINT>;

// The last point repeats the first to close the outline.
const Outline kFrame = {{10, 20}, {60, 20}, {60, 50}, {10, 50}, {10, 20}};
const Outline kDiamond = {{40, 0}, {80, 30}, {40, 60}, {0, 30}, {40, 0}};
const Outline kTriangle = {{5, 3}, {90, 40}, {20, 70}, {5, 3}};
const Outline kWaisted = {{0, 0}, {60, 0}, {40, 30}, {60, 60}, {0, 60}, {20, 30}, {0, 0}};  // bends inwards
const Outline* const kOutlines[] = {&kFrame, &kDiamond, &kTriangle, &kWaisted};

OutlineExtents Measure(const Outline& outline) {
  OutlineExtents extents;
  EXPECT_TRUE(extents.Build(outline));
  return extents;
}

TEST(OutlineRects, OutlinesTellWhatIsInside) {
  const OutlineExtents frame = Measure(kFrame);
  // Right and bottom count as covered: the frame's own box fits, one step further does not, and
  // neither does a rectangle whose right lies left of its left.
  EXPECT_TRUE(frame.ContainsRect({10, 20, 60, 50}));
  EXPECT_FALSE(frame.ContainsRect({9, 20, 60, 50}));
  EXPECT_FALSE(frame.ContainsRect({10, 20, 60, 51}));
  EXPECT_FALSE(frame.ContainsRect({30, 30, 29, 40}));
  EXPECT_TRUE(IsPointInsideOutline(kFrame, {60, 50}));
  EXPECT_FALSE(IsPointInsideOutline(kFrame, {60, 19}));
  // In row 5 the sides have come in by 5 * 20 / 30 = 3.3, so 5 to 55 fits there and in row 55; at
  // the waist only 20 to 40 is inside, which must not matter.
  EXPECT_TRUE(Measure(kWaisted).ContainsRect({5, 5, 55, 55})) << "only the edges count";
  // Within the bounding box, but in row 5 the diamond reaches only about 7 to either side of 40.
  EXPECT_FALSE(IsPointInsideOutline(kDiamond, {70, 5}));

  // No points, too few for an area, negative ones, and coordinates so large that a table of rows
  // or a difference of ints could not hold them; the functions called below have to refuse them.
  const Outline unsound[] = {{},
                             {{5, 5}},
                             {{5, 5}, {5, 50}},
                             {{-1, 5}, {50, 50}},
                             {{0, 0}, {2'000'000'000, 2'000'000'000}},
                             {{INT32_MIN, 0}, {INT32_MAX, 9}},
                             Outline(50, {1'999'999'999, 1'999'999'999})};
  for (const Outline& outline : unsound) {
    RECT rect = {1, 1, 2, 2};
    EXPECT_FALSE(OutlineExtents().Build(outline));
    EXPECT_FALSE(IsPointInsideOutline(outline, {5, 5}));
    EXPECT_FALSE(MoveRectInsideOutline(rect, outline));
    EXPECT_FALSE(FindLargestInscribedRect(outline, nullptr, {}));
    EXPECT_FALSE(FitRectInsideOutline(rect, outline, {}));
  }
  EXPECT_EQ(BoundingRectOfPoints({}), RECT{});
}

TEST(OutlineRects, PointsAlongALineAreNeighbours) {
  Outline line = {{3, 4}, {20, 9}, {20, 9}, {1, 40}, {1, 40}};
  ASSERT_TRUE(RasteriseOutline(line));
  // The longer side sets the steps: 17 from 3 to 20, 31 from 9 to 40, plus the starting point.
  // Repeated points add none, so 20, 9 comes at index 17.
  ASSERT_EQ(line.size(), 17U + 31 + 1);
  for (size_t i = 1; i < line.size(); ++i) {
    EXPECT_LE(std::abs(line[i].x - line[i - 1].x), 1);
    EXPECT_LE(std::abs(line[i].y - line[i - 1].y), 1);
    EXPECT_NE(line[i], line[i - 1]);
  }
  EXPECT_EQ(line[17], (POINT{20, 9}));
}

TEST(OutlineRects, RectanglesMoveToTheNearestPlace) {
  // The size is kept: 20 by 10 at the origin moves to 10, 20. A width of 51 or a height of 31
  // exceeds the frame's 50 by 30 and gives nothing, as does a right that lies left of the left.
  struct {
    const Outline& outline;
    RECT rect;
    std::optional<RECT> moved;
  } rows[] = {
      {kFrame, {20, 30, 40, 45}, RECT{20, 30, 40, 45}},
      {kFrame, {0, 0, 20, 10}, RECT{10, 20, 30, 30}},
      {kFrame, {55, 45, 75, 55}, RECT{40, 40, 60, 50}},
      {kFrame, {0, 0, 51, 10}, {}},
      {kFrame, {0, 0, 10, 31}, {}},
      {kFrame, {INT32_MAX - 5, INT32_MIN, INT32_MAX, INT32_MIN + 5}, RECT{55, 20, 60, 25}},
      {kFrame, {INT32_MAX, 0, INT32_MIN, 5}, {}},
  };
  for (auto& row : rows)
    EXPECT_EQ(MoveRectInsideOutline(row.rect, row.outline), row.moved)
        << row.rect.left << ", " << row.rect.top;
}

TEST(OutlineRects, TheLargestRectangleIsNearlyThat) {
  for (const Outline* outline : kOutlines) {
    const OutlineExtents extents = Measure(*outline);
    for (std::optional<double> ratio :
         {std::optional<double>(), std::optional(1.0), std::optional(2.5), std::optional(0.3)}) {
      const auto found = extents.LargestInscribedRect(nullptr, ratio);
      ASSERT_TRUE(found);
      EXPECT_TRUE(extents.ContainsRect(*found));
      const int width = found->right - found->left + 1, height = found->bottom - found->top + 1;
      EXPECT_NEAR(width, ratio ? height * *ratio : width, 1);
      // Another one may be a little larger, if it lies further from the centre.
      int64_t largest = 0;
      const RECT box = extents.GetBox();
      for (int top = box.top; top <= box.bottom; ++top) {
        int first = 0, last = box.right;
        for (int bottom = top; bottom <= box.bottom; ++bottom) {
          // The columns free in all rows from top to bottom; they can only shrink as bottom grows,
          // which spares a further loop.
          first = std::max(first, extents.GetRow(bottom).first);
          last = std::min(last, extents.GetRow(bottom).last);
          const int rows = bottom - top + 1, room = last - first + 1,
                    wanted = ratio ? static_cast<int>(rows * *ratio + 0.5) : room;
          if (wanted <= room) largest = std::max(largest, int64_t{rows} * wanted);
        }
      }
      EXPECT_GE(width * height, 0.8 * static_cast<double>(largest));
    }
    EXPECT_FALSE(extents.LargestInscribedRect(nullptr, 0.0));
    EXPECT_FALSE(extents.LargestInscribedRect(nullptr, NAN));
    EXPECT_FALSE(extents.LargestInscribedRect(nullptr, 1e300));
  }
}

// Against all corners there are.
TEST(OutlineRects, TheFreeCornerComesAsNearAsItCan) {
  const RECT wishes[] = {{15, 10, 95, 66}, {-20, -9, 30, 44}, {33, 25, 41, 90}, {5, 20, 75, 40}};
  for (const Outline* outline : kOutlines) {
    const OutlineExtents extents = Measure(*outline);
    for (const RECT& wanted : wishes) {
      for (FitAnchor anchor :
           {FitAnchor::kTopLeft, FitAnchor::kTopRight, FitAnchor::kBottomLeft, FitAnchor::kBottomRight}) {
        RECT fitted = wanted;
        // Where no rectangle is found with this corner held, there is nothing to compare.
        if (!FindLargestInnerRect(extents, fitted, {.anchor = anchor})) continue;
        const bool left = anchor == FitAnchor::kTopLeft || anchor == FitAnchor::kBottomLeft,
                   top = anchor == FitAnchor::kTopLeft || anchor == FitAnchor::kTopRight;
        auto distanceOf = [&](const RECT& rect) {
          return std::hypot(left ? rect.right - wanted.right : rect.left - wanted.left,
                            top ? rect.bottom - wanted.bottom : rect.top - wanted.top);
        };
        double nearest = distanceOf(fitted);
        for (int y = 0; y <= extents.GetBox().bottom; ++y) {
          for (int x = 0; x <= extents.GetBox().right; ++x) {
            // No further than it was wanted.
            if (left ? x > wanted.right : x < wanted.left) continue;
            if (top ? y > wanted.bottom : y < wanted.top) continue;
            // Starts from the result, so the anchored corner stays and only the free one is tried
            // elsewhere.
            RECT other = fitted;
            (left ? other.right : other.left) = x, (top ? other.bottom : other.top) = y;
            if (extents.ContainsRect(other)) nearest = std::min(nearest, distanceOf(other));
          }
        }
        // The search began with the result's own distance, so the two differ only if some corner
        // lay nearer.
        EXPECT_EQ(distanceOf(fitted), nearest) << static_cast<int>(anchor) << ", " << wanted.left;
      }
    }
  }
}

TEST(OutlineRects, RectanglesShrinkAsTheirAnchorSays) {
  // A rectangle that already fits passes even with an unknown anchor; a refused one stays as it
  // was. Held at the top edge, the diamond's lower side at x = 30 is 30 + 30 * 30 / 40 = 52.5,
  // hence 52. With ratio 2 the full 50 columns go with 25 rows, from 25 to 50.
  struct {
    const char* name;
    const Outline& outline;
    RECT rect;
    FitRules rules;
    bool fits;
    RECT fitted;
  } rows[] = {
      {"inside already",
       kFrame,
       {20, 30, 40, 45},
       {.anchor = static_cast<FitAnchor>(9)},
       true,
       {20, 30, 40, 45}},
      {"no such anchor",
       kFrame,
       {0, 0, 99, 99},
       {.anchor = static_cast<FitAnchor>(9)},
       false,
       {0, 0, 99, 99}},
      {"no such anchor",
       kFrame,
       {0, 0, 99, 99},
       {.anchor = static_cast<FitAnchor>(-1)},
       false,
       {0, 0, 99, 99}},
      {"no ratio", kFrame, {0, 0, 99, 99}, {.ratio = 0}, false, {0, 0, 99, 99}},
      {"centre", kFrame, {0, 20, 70, 50}, {}, true, {10, 20, 60, 50}},
      {"top edge", kDiamond, {30, 20, 50, 80}, {.anchor = FitAnchor::kTopEdge}, true, {30, 20, 50, 52}},
      {"bottom edge", kDiamond, {30, -20, 50, 40}, {.anchor = FitAnchor::kBottomEdge}, true, {30, 8, 50, 40}},
      {"left edge", kFrame, {20, 30, 90, 40}, {.anchor = FitAnchor::kLeftEdge}, true, {20, 30, 60, 40}},
      {"right edge", kFrame, {-20, 30, 50, 40}, {.anchor = FitAnchor::kRightEdge}, true, {10, 30, 50, 40}},
      {"twice as wide as high",
       kFrame,
       {25, 25, 45, 90},
       {.anchor = FitAnchor::kTopEdge, .ratio = 2},
       true,
       {10, 25, 60, 50}},
      {"twice as wide, from a corner",
       kFrame,
       {20, 30, 90, 90},
       {.anchor = FitAnchor::kTopLeft, .ratio = 2},
       true,
       {20, 30, 60, 50}},
  };
  for (auto& row : rows) {
    RECT rect = row.rect;
    EXPECT_EQ(FitRectInsideOutline(rect, row.outline, row.rules), row.fits) << row.name;
    EXPECT_EQ(rect, row.fitted) << row.name << ": " << rect.left << ", " << rect.top << ", " << rect.right
                                << ", " << rect.bottom;
  }
  // Whatever is asked for, it ends, and what is said to fit does.
  constexpr int kEnds[] = {INT32_MIN, -7, 0, 33, INT32_MAX};
  for (const Outline* outline : kOutlines) {
    const OutlineExtents extents = Measure(*outline);
    // All 625 choices of four ends for each of 9 anchors; i also switches size keeping and the
    // ratio, so these vary without loops of their own.
    for (int i = 0; i < 625 * 9; ++i) {
      RECT rect = {kEnds[i % 5], kEnds[i / 5 % 5], kEnds[i / 25 % 5], kEnds[i / 125 % 5]};
      FitRules rules = {.anchor = static_cast<FitAnchor>(i / 625), .keepsSize = i % 2 == 0};
      if (i % 3 != 0) rules.ratio = i % 3 == 1 ? 1.5 : 1e300;
      EXPECT_TRUE(!FindLargestInnerRect(extents, rect, rules) || extents.ContainsRect(rect));
    }
  }
}

TEST(OutlineRects, PointsOutsideAPictureMoveToItsBorder) {
  POINT points[] = {{5, 6}, {-3, 2}, {100, 80}, {INT32_MIN, INT32_MAX}};
  // A picture of 100 by 80 ends at 99, 79, so 100, 80 itself is already outside.
  ClampPointsToImage({100, 80}, points, 4);
  const POINT expected[] = {{5, 6}, {0, 2}, {99, 79}, {0, 79}};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(points[i], expected[i]);
}

}  // namespace
