/*
 * Draws lines into a dark 9 x 9 image and reads single pixels back. A plain line is brightest
 * halfway and leaves its far end undrawn, and a slanting one shares its light between two
 * neighbouring pixels at a step. Lines may begin and end far outside the image, up to the limits
 * of int.
 */
#include "imaging/processing/LineDrawing.h"

#include "ImagingTest.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

namespace {

struct LineDrawing : ImagingTest {
  // The ground is 1, not 0, so that the dark side of a relief can be told from pixels left alone.
  CDIBHandle image = NewDIB({.width = 9, .height = 9});
  LineDrawing() { FillDIB(image, 0x010101, 0); }
  int At(int x, int y) const { return PixelRow<Bgr24>(*image, y)[x].green; }
};

TEST_F(LineDrawing, PlainLinesAreBrightestInTheirMiddle) {
  LineSegment across = {0, 0, 4, 0};
  DrawAntialiasedLine24(across, image, false, false);
  const int greys[] = {127, 191, 255, 191, 1};
  for (int i = 0; i < 5; ++i) EXPECT_EQ(At(i, 0), greys[i]) << i;
  // Given from 7 to 3, yet the pattern again begins at the smaller coordinate: row 3 gets 127, and
  // row 7 keeps its 1.
  DrawAxisAlignedLine24({8, 7, 8, 3}, image, false);
  for (int i = 0; i < 5; ++i) EXPECT_EQ(At(8, 3 + i), greys[i]) << i;
}

// Half a pixel up with each step to the right, and the same lines turned about the diagonal.
TEST_F(LineDrawing, EveryStyleHasItsPixels) {
  struct {
    const char* name;
    bool isRelief, blend;
    // At its second step the line lies at 2.5, between two pixels, and a plain one halves its 191
    // into 95 and 95. In relief the dark pixel comes before the light pair of a flat line and
    // behind that of a steep one.
    std::vector<int> flat, steep;  // across the line at its second step, from where it begins
  } rows[] = {{"plain", false, false, {95, 95, 1}, {95, 95, 1}},
              {"blended", false, true, {76, 75, 1}, {95, 95, 1}},
              {"relief", true, false, {0, 127, 128, 1}, {127, 128, 0, 1}},
              {"blended relief", true, true, {1, 100, 100, 1}, {100, 100, 1, 1}}};
  for (auto& r : rows) {
    for (bool isSteep : {false, true}) {
      FillDIB(image, 0x010101, 0);
      // Backwards, so that the ends change places.
      LineSegment segment = isSteep ? LineSegment{4, 4, 2, 0} : LineSegment{4, 4, 0, 2};
      DrawAntialiasedLine24(segment, image, r.isRelief, r.blend);
      // Whatever the drawing does with the order of the ends, the caller's segment has to keep
      // them.
      EXPECT_EQ(segment.x1, 4) << r.name;
      EXPECT_EQ(segment.y1, 4) << r.name;
      const auto& expected = isSteep ? r.steep : r.flat;
      for (size_t i = 0; i < expected.size(); ++i) {
        int at = 2 + static_cast<int>(i);
        EXPECT_NEAR(isSteep ? At(at, 1) : At(1, at), expected[i], 1)
            << r.name << (isSteep ? ", steep " : " ") << i;
      }
    }
  }
}

TEST_F(LineDrawing, CoverageKeepsThePixel) {
  // The third argument is what stays of the pixel: 255 leaves it alone, 0 replaces it, here by
  // 200.
  BlendPixelTowardGrey24(1, 1, 255, image, 1);
  EXPECT_EQ(At(1, 1), 1);
  BlendPixelTowardGrey24(1, 1, 0, image, 1);
  EXPECT_EQ(At(1, 1), 200);
  BlendPixelTowardGrey24(9, 1, 0, image, 1);
}

// A line through the whole number range takes no longer than the picture is wide, and goes through its
// middle.
TEST_F(LineDrawing, LinesMayLeaveTheImage) {
  LineSegment segment = {-2000000000, -1000000000, 2000000000, 1000000000};
  DrawAntialiasedLine24(segment, image, true, true);
  // The line passes column i at height i / 2, and relief puts the light one row further, as in the
  // table above.
  for (int i = 0; i < 9; ++i) EXPECT_GT(At(i, i / 2 + 1), 99) << i;
  // Nothing is compared here. The calls have to come to an end for differences that don't fit into
  // 32 bits, for no length at all and for a line along the last row.
  for (bool isRelief : {false, true}) {
    for (bool blend : {false, true})
      for (LineSegment outside : {LineSegment{INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX},
                                  {-5, 12, 12, -5},
                                  {3, INT32_MAX, 3, INT32_MIN},
                                  {8, 8, 8, 8},
                                  {-9, 8, 20, 8}})
        DrawAntialiasedLine24(outside, image, isRelief, blend);
  }
  CDIBHandle other = MakePattern({.width = 9, .height = 9, .bits = 32}), before = factory->CopyDIB(other);
  DrawAxisAlignedLine24({0, 0, 9, 0}, other, false);
  EXPECT_TRUE(SamePixels(other, before));
}

}  // namespace
