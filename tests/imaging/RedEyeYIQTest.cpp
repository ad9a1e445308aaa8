/*
 * Checks red-eye correction on a small grey picture into which each test paints red areas.
 * CorrectRedeyeDIBYIQ returns a new image, and IP_RedeyeCorrectRectYIQ fills one that the caller
 * supplies. Rectangles passed to the correction count rows from the top, whereas painting and
 * reading use memory rows from the bottom, so a test has to convert between the two.
 */
#include "imaging/processing/RedEyeYIQ.h"

#include "ImagingTest.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"

namespace {

// Blue, green, red: kRed has 200 in its red channel.
constexpr Bgr24 kSkin = {150, 150, 150}, kRed = {50, 50, 200};

struct RedEyeYIQ : ImagingTest {
  CDIBHandle image = NewDIB({.width = 40, .height = 30});

  RedEyeYIQ() {
    for (int y = 0; y < 30; ++y) std::fill_n(PixelRow<Bgr24>(*image, y), 40, kSkin);
  }
  // Right and bottom are exclusive.
  void Paint(const RECT& rect, Bgr24 color = kRed) const {  // memory rows
    for (int y = rect.top; y < rect.bottom; ++y)
      for (int x = rect.left; x < rect.right; ++x) PixelRow<Bgr24>(*image, y)[x] = color;
  }
};

TEST_F(RedEyeYIQ, EachModeHasItsColours) {
  // Memory rows 5 to 11. The rectangle {0, 12, 30, 30} used below covers rows 12 to 29 from the
  // top, which are memory rows 17 down to 0, so the eye lies inside.
  Paint({10, 5, 20, 12});
  Paint({10, 10, 20, 12}, {250, 70, 255});  // what it gains doesn't run over
  // Expected colours of the plain red part and of the bright part. In mode 0 blue rises from 50 to
  // 60, but from 250 only to 255.
  const struct {
    int mode;
    Bgr24 red, bright;
  } rows[] = {{0, {60, 50, 80}, {255, 70, 179}},
              {1, {50, 50, 80}, {70, 70, 179}},
              {2, {50, 60, 50}, {250, 80, 250}},
              {3, {100, 100, 100}, {130, 130, 130}},
              {4, {63, 63, 63}, {82, 82, 82}}};
  for (auto& r : rows) {
    // The eye lies in the picture's lower half: rows of the rectangle count from the top.
    CDIBHandle result = CorrectRedeyeDIBYIQ(image, 128, {0, 12, 30, 30}, r.mode, 0x808080);
    ASSERT_TRUE(result);
    EXPECT_EQ(PixelRow<Bgr24>(*result, 7)[15], r.red) << r.mode;
    EXPECT_EQ(PixelRow<Bgr24>(*result, 11)[15], r.bright) << r.mode;
    EXPECT_EQ(PixelRow<Bgr24>(*result, 3)[15], kSkin) << r.mode;
    CDIBHandle wide =
        CorrectRedeyeDIBYIQ(ConvertDIBToFormat(image, kFormat64), 128, {0, 12, 30, 30}, r.mode, 0x808080);
    const Rgba64 pixel = PixelRow<Rgba64>(*wide, 7)[15];
    // 65535 / 255 is 257, which brings wide channels back to the 8-bit scale.
    EXPECT_NEAR(pixel.red / 257.0, r.red.red, 1) << r.mode;
    // The wider tolerance here and for blue in mode 0 belongs to the channel that gains 10 in 8
    // bits. It accepts 50 as well as 60.
    EXPECT_NEAR(pixel.green / 257.0, r.red.green, r.mode == 2 ? 11 : 1) << r.mode;
    EXPECT_NEAR(pixel.blue / 257.0, r.red.blue, r.mode == 0 ? 11 : 1) << r.mode;
    EXPECT_EQ(pixel.alpha, 65535);
  }
}

TEST_F(RedEyeYIQ, SinglePixelsStayAndHolesAreFilled) {
  // One red pixel on its own is not taken for an eye and keeps its colour, while the block of 5 by
  // 5 below is corrected.
  Paint({8, 15, 9, 16});
  Paint({14, 12, 19, 17});
  Paint({16, 14, 17, 15}, kSkin);
  CDIBHandle result = CorrectRedeyeDIBYIQ(image, 128, image->GetRect(), 1, 0);
  EXPECT_EQ(PixelRow<Bgr24>(*result, 15)[8], kRed);
  EXPECT_EQ(PixelRow<Bgr24>(*result, 13)[15], (Bgr24{50, 50, 80}));
  EXPECT_EQ(PixelRow<Bgr24>(*result, 14)[16], (Bgr24{150, 150, 150}));
}

TEST_F(RedEyeYIQ, RectanglesMayLeaveTheImage) {
  constexpr int kMin = INT32_MIN, kMax = INT32_MAX;
  Paint({0, 0, 6, 6});
  // Only columns 0 to 9 and memory rows 0 to 9 of this rectangle exist, and the red corner lies
  // within them.
  CDIBHandle result = CorrectRedeyeDIBYIQ(image, 128, {-10, 20, 10, 40}, 1, 0);
  EXPECT_EQ(PixelRow<Bgr24>(*result, 0)[0], (Bgr24{50, 50, 80}));
  EXPECT_EQ(PixelRow<Bgr24>(*result, 4)[4], (Bgr24{50, 50, 80}));
  // Reversed, one row high, wholly outside, and reversed at the extremes of int: each yields an
  // unchanged copy, not a failure.
  for (RECT rect : {RECT{9, 9, 3, 3}, {0, 5, 40, 6}, {50, 50, 90, 90}, {kMax, kMax, kMin, kMin}})
    EXPECT_TRUE(SamePixels(CorrectRedeyeDIBYIQ(image, 128, rect, 1, 0), image)) << rect.left;
  // Here right minus left is 2^32 - 1, which doesn't fit an int.
  EXPECT_TRUE(CorrectRedeyeDIBYIQ(image, kMin, {kMin, kMin, kMax, kMax}, 1, 0));
  EXPECT_FALSE(CorrectRedeyeDIBYIQ({}, 128, {0, 0, 9, 9}, 1, 0));
  EXPECT_FALSE(
      CorrectRedeyeDIBYIQ(MakePattern({.width = 9, .height = 9, .bits = 32}), 128, {0, 0, 9, 9}, 1, 0));
  EXPECT_FALSE(IP_RedeyeCorrectRectYIQ(image, NewDIB({.width = 39, .height = 30}), 128, {0, 0, 9, 9}, 1, 0));
}

// 1 - 9 / 25 is a square: 4/5 of 10 columns, not a hair less.
TEST_F(RedEyeYIQ, EllipsesAreAsWideAsTheirFormulaSays) {
  Paint({0, 0, 40, 30});
  Paint({0, 0, 3, 3}, kSkin);
  CDIBHandle result = CorrectRedeyeDIBYIQ(image, 255, {10, 10, 30, 20}, 1, 0);
  // Memory row 18 is 3 rows from the middle at 15, and half the height is 5, hence the 9 / 25. The
  // half-width is then 8, which fits 15 changed pixels: a middle one and 7 on either side.
  const Bgr24* row = PixelRow<Bgr24>(*result, 18);
  EXPECT_EQ(std::count_if(row, row + 40, [](const Bgr24& pixel) { return pixel != kRed; }), 15);
}

// Four times over the rows; the result is only touched in the last pass.
TEST_F(RedEyeYIQ, ReportsEveryPassAndStops) {
  Paint({10, 10, 20, 20});
  struct Calls {
    int count = 0, last = 0;
  };
  auto listen = [](void* context, int32_t, int32_t) -> int32_t {
    auto& calls = *static_cast<Calls*>(context);
    // The count is at least 1 here, so a last of 0 never stops the work.
    return ++calls.count != calls.last;
  };
  // The rectangle has 20 rows, which makes 80 calls in four passes. Stopping at call 60, the end
  // of the third pass, must leave the result as it was.
  Calls all, three = {.last = 60};
  EXPECT_TRUE(CorrectRedeyeDIBYIQ(image, 128, {0, 5, 30, 25}, 1, 0, {.callback = listen, .context = &all}));
  EXPECT_EQ(all.count, 80);
  CDIBHandle result = MakePattern(image->GetShape()), before = factory->CopyDIB(result);
  EXPECT_FALSE(IP_RedeyeCorrectRectYIQ(image, result, 128, {0, 5, 30, 25}, 1, 0,
                                       {.callback = listen, .context = &three}));
  EXPECT_TRUE(SamePixels(result, before));
}

}  // namespace
