// Red eyes from the click to the dark pupil.
#include <cmath>

#include "filters/redeye/RedEyeCorrection.h"
#include "filters/redeye/RedEyeSearch.h"
#include "filters/redeye/RedEyeTests.h"
#include "imaging/analysis/ConnectedComponents.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

constexpr int kPupilRadius = 7;
constexpr SIZE kSize = {240, 180};
// Places count from the top. The last one is cut by the picture's edge.
constexpr POINT kEyes[] = {{80, 70}, {160, 72}, {3, 120}, {236, 176}};

// Centres count rows from the top while PixelRow counts from the bottom, hence the turned index.
// Parts of a disc off the picture are skipped.
void DrawDisc(const CDIB& image, POINT center, int radius, Bgr24 color) {
  for (int y = 0; y < image.GetHeight(); ++y) {
    for (int x = 0; x < image.GetWidth(); ++x)
      if (std::hypot(x - center.x, y - center.y) <= radius)
        PixelRow<Bgr24>(image, image.GetHeight() - 1 - y)[x] = color;
  }
}

// Discs are painted from large to small, each over the last: skin, white, iris, red pupil and a
// small highlight left of and above the centre. Colours are in the order blue, green, red.
CDIBHandle MakePortrait(int format) {
  CDIBHandle image = NewDIB(MakeShape(kFormat24, kSize));
  DrawDisc(*image, {0, 0}, 1000, {120, 150, 190});
  for (POINT eye : kEyes) {
    DrawDisc(*image, eye, 15, {215, 220, 225});
    DrawDisc(*image, eye, 10, {120, 90, 60});
    DrawDisc(*image, eye, kPupilRadius, {45, 40, 205});
    DrawDisc(*image, {eye.x - 1, eye.y - 2}, 1, {250, 250, 250});
  }
  image = ConvertDIBToFormat(image, format);
  // Alpha is set after the conversion and differs between neighbours, so a lost or shifted value
  // shows. The largest, 60000 + 239 + 179, still fits into 16 bits.
  if (format == kFormat64) {
    for (int y = 0; y < kSize.cy; ++y)
      for (int x = 0; x < kSize.cx; ++x)
        PixelRow<Rgba64>(*image, y)[x].alpha = static_cast<uint16_t>(60000 + x + y);
  }
  return image;
}

// The search counts rows from the top, the correction from the bottom.
RECT TurnRows(const RECT& rect, int height) {
  // Top and bottom change places so that the end stays exclusive: rows 50 to 90 of 180 become 90
  // to 130.
  return {rect.left, height - rect.bottom, rect.right, height - rect.top};
}

struct RedEye : ImagingTest {};

TEST_F(RedEye, AClickBesideAPupilDarkensItAndNothingElse) {
  for (int format : {kFormat24, kFormat64}) {
    CDIBHandle portrait = MakePortrait(format), before = factory->CopyDIB(portrait);
    for (POINT eye : kEyes) {
      SCOPED_TRACE(std::to_string(format) + ", eye at " + std::to_string(eye.x));
      // The click is nearly 10 pixels from the centre, outside the pupil of 7. For the last eye it
      // falls on (245, 180), beyond the picture, and must still find it.
      auto found = IP_RedeyeRectFromPoint(portrait, {eye.x + 9, eye.y + 4});
      ASSERT_TRUE(found);
      for (int side : {-1, 1}) {
        // Near an edge the rectangle has to hold the whole pupil, even the part that is cut off:
        // for the eye at x = 3 it starts at -4 or less.
        POINT rim = {eye.x + side * kPupilRadius, eye.y + side * kPupilRadius};
        EXPECT_TRUE(found->left <= rim.x && rim.x < found->right);
        EXPECT_TRUE(found->top <= rim.y && rim.y < found->bottom);
      }
      CDIBHandle result = CorrectRedeyeDIB(portrait, 100, TurnRows(*found, kSize.cy), 0, 0);
      ASSERT_TRUE(result);
      EXPECT_TRUE(SamePixels(portrait, before));
      for (int y = 0; y < kSize.cy; ++y) {
        for (int x = 0; x < kSize.cx; ++x) {
          BYTE was[3], is[3];
          uint64_t wasRaw = 0, isRaw = 0;
          portrait->GetPixelColor(was, x, y, &wasRaw);
          result->GetPixelColor(is, x, y, &isRaw);
          const bool isInside = x >= found->left && x < found->right && y >= found->top && y < found->bottom;
          const double distance = std::hypot(x - eye.x, y - eye.y);
          // A green of 250 occurs only in the highlight, which must survive like everything
          // outside the rectangle. Pixels inside it but beyond the pupil may change, so only their
          // alpha is checked.
          const bool stays = !isInside || was[1] == 250, darkens = !stays && distance <= kPupilRadius;
          ASSERT_TRUE(!stays || (std::equal(was, was + 3, is) && wasRaw == isRaw)) << x << ", " << y;
          // Red was 205. Near the centre it must fall below 60, towards the rim only below 150,
          // which leaves room for a soft edge.
          ASSERT_TRUE(!darkens || is[2] < (distance < 4 ? 60 : 150)) << x << ", " << y << ": " << +is[2];
          // In the 64-bit format the top 16 bits of the raw value are the alpha.
          ASSERT_EQ(wasRaw >> 48, isRaw >> 48) << "alpha at " << x << ", " << y;
        }
      }
    }
  }
}

TEST_F(RedEye, SkinAndSmallPicturesHaveNone) {
  CDIBHandle portrait = MakePortrait(kFormat24);
  EXPECT_FALSE(IP_RedeyeRectFromPoint(portrait, {120, 20}));
  // These rows count from the bottom and are 10 to 40 from the top, where there is only skin.
  // Nothing to correct means no result, not a plain copy.
  EXPECT_FALSE(CorrectRedeyeDIB(portrait, 100, {100, 140, 140, 170}, 0, 0));
  // The search needs a picture at least 45 pixels wide; the same red disc is not found at 44.
  for (int side : {44, 45}) {
    CDIBHandle small = NewDIB({.width = side, .height = 60});
    DrawDisc(*small, {0, 0}, 100, {120, 150, 190});
    DrawDisc(*small, {20, 20}, 3, {45, 40, 205});
    EXPECT_EQ(IP_RedeyeRectFromPoint(small, {20, 20}).has_value(), side == 45);
  }
}

TEST_F(RedEye, StrengthAndPupilFollowTheirNumbers) {
  CDIBHandle portrait = MakePortrait(kFormat24);
  // The eye at (80, 70) with rows 50 to 90 from the top, already turned for the correction.
  const RECT rect = {60, kSize.cy - 90, 100, kSize.cy - 50};
  auto correct = [&](int strength, int preset) {
    return CorrectRedeyeDIB(portrait, strength, rect, preset, 0x123456);
  };
  EXPECT_TRUE(SamePixels(correct(0, 0), portrait));
  // Strengths below 0 or above 100 are not clamped to the nearest end but count as 50.
  EXPECT_TRUE(SamePixels(correct(-5, 0), correct(50, 0)));
  EXPECT_TRUE(SamePixels(correct(250, 0), correct(50, 0)));
  EXPECT_FALSE(SamePixels(correct(100, 0), correct(50, 0)));
  // Only preset 7 takes the caller's colour, whose lowest byte is red: 0x123456 is blue 0x12,
  // green 0x34, red 0x56. The sample lies four rows below the centre, inside the pupil and clear
  // of the highlight.
  const struct {
    int preset;
    Bgr24 color;
  } rows[] = {
      {0, {0x10, 0x10, 0x10}}, {2, {0, 0x20, 0x20}}, {4, {0x20, 0x20, 0x20}}, {7, {0x12, 0x34, 0x56}}};
  for (auto& [preset, color] : rows)
    EXPECT_EQ(PixelRow<Bgr24>(*correct(100, preset), kSize.cy - 1 - 74)[80], color) << preset;
}

TEST_F(RedEye, RednessIsMeasuredInAnyUnit) {
  const struct {
    int red, green, blue;
    double redness;
  } rows[] = {
      {255, 0, 0, 1}, {200, 40, 40, 2 / 7.0}, {230, 20, 20, 0.5122}, {61, 60, 60, 0.0017}, {0, 0, 0, 0}};
  // Scaling all three by 257 turns 8-bit values into 16-bit ones and must not change the measure.
  // Black gives 0 despite having no sum to divide by.
  for (auto& r : rows) {
    EXPECT_NEAR(GetRednessMetric(r.red, r.green, r.blue), r.redness, 1e-4) << r.red;
    EXPECT_NEAR(GetRednessMetric(r.red * 257, r.green * 257, r.blue * 257), r.redness, 1e-4) << r.red;
  }
}

// A round region wins over a long one of the same colour, and few pixels are no eye.
TEST_F(RedEye, TheRoundestRegionIsTheEye) {
  CDIBHandle area = NewDIB({.width = 80, .height = 60});
  DrawDisc(*area, {0, 0}, 100, {250, 250, 250});
  DrawDisc(*area, {20, 30}, 6, {40, 40, 200});
  DrawDisc(*area, {70, 50}, 1, {0, 0, 255});
  // A bar of 35 x 2 pixels in the disc's colour, so only its shape can make it lose.
  for (int x = 40; x < 75; ++x) PixelRow<Bgr24>(*area, 40)[x] = PixelRow<Bgr24>(*area, 41)[x] = {40, 40, 200};
  CConnectedComponents components;
  ASSERT_TRUE(components.SetMask(BuildRedEyeMask(*area, 0.1).data(), 80, 60));
  ASSERT_TRUE(components.Label(true));
  std::vector<double> scores;
  // Components are numbered from the bottom row up: the five-pixel dot, the disc, the bar. The dot
  // is the purest red and still scores 0 for its size.
  EXPECT_EQ(GetComponentFlags(*area, components, &scores), (std::vector<int>{0, 1, 0}));
  EXPECT_EQ(scores[0], 0);
  // A disc has nearly 2; the white beside it counts as its highlight.
  EXPECT_NEAR(scores[1], 2 / 7.0 * 1.7 * 250 / 255, 0.01);
}

TEST_F(RedEye, BadArgumentsAreRefusedOrCutDown) {
  constexpr int kMin = INT32_MIN, kMax = INT32_MAX;
  CDIBHandle portrait = MakePortrait(kFormat24), other = NewDIB({.width = 240, .height = 179});
  CDIBHandle grey = MakePattern({.width = 60, .height = 60, .bits = 8});
  EXPECT_FALSE(IP_RedeyeRectFromPoint({}, {}));
  EXPECT_FALSE(IP_RedeyeRectFromPoint(grey, {30, 30}));
  EXPECT_FALSE(CorrectRedeyeDIB({}, 50, {0, 0, 9, 9}, 0, 0));
  EXPECT_FALSE(CorrectRedeyeDIB(grey, 50, {0, 0, 60, 60}, 0, 0));
  // Writing into a given result requires the source's size and, in the next call, its format too.
  EXPECT_FALSE(IP_RedeyeCorrectRect(portrait, other, {60, 90, 100, 130}, 50, 0, 0));
  EXPECT_FALSE(IP_RedeyeCorrectRect(portrait, MakePortrait(kFormat64), {60, 90, 100, 130}, 50, 0, 0));
  for (POINT point : {POINT{kMin, kMin}, {kMax, kMax}, {-20, 5}})
    EXPECT_FALSE(IP_RedeyeRectFromPoint(portrait, point));
  // No outcome is demanded here; the search only has to cope with windows that are mostly off the
  // picture.
  for (POINT corner : {POINT{0, 0}, {239, 0}, {0, 179}, {239, 179}}) IP_RedeyeRectFromPoint(portrait, corner);
  for (RECT rect : {RECT{100, 90, 60, 130}, {60, 130, 100, 90}, {60, 90, 60, 130}, {300, 0, 400, 90}})
    EXPECT_FALSE(CorrectRedeyeDIB(portrait, 50, rect, 0, 0));
  // A rectangle with extreme sides is cut to the picture, and taking its width or height before
  // that would overflow.
  EXPECT_TRUE(SamePixels(CorrectRedeyeDIB(portrait, 50, {kMin, kMin, kMax, kMax}, 0, 0),
                         CorrectRedeyeDIB(portrait, 50, portrait->GetRect(), 0, 0)));
}

TEST_F(RedEye, AStopLeavesTheRowsBeforeIt) {
  CDIBHandle portrait = MakePortrait(kFormat24), result = factory->CopyDIB(portrait);
  const RECT rect = {60, kSize.cy - 90, 100, kSize.cy - 50};
  CDIBHandle whole = CorrectRedeyeDIB(portrait, 100, rect, 0, 0);
  // Goes on while fewer than 20 rows are reported and stops at the report of 20.
  Progress untilRow20 = {.callback = [](void*, int32_t done, int32_t) -> int32_t { return done < 20; }};
  EXPECT_FALSE(CorrectRedeyeDIB(portrait, 100, rect, 0, 0, untilRow20));
  EXPECT_FALSE(IP_RedeyeCorrectRect(portrait, result, rect, 100, 0, 0, untilRow20));
  for (int y = 0; y < kSize.cy; ++y) {
    // Rows count from the bottom and start at rect.top = 90. The row that reported 20 is already
    // written, so 110 is corrected and 111 is as before. CorrectRedeyeDIB instead drops its
    // unfinished picture.
    const CDIBHandle& expected = y <= rect.top + 20 ? whole : portrait;
    EXPECT_EQ(std::memcmp(result->GetRow(y), expected->GetRow(y), size_t{3} * kSize.cx), 0) << y;
  }
}

}  // namespace
