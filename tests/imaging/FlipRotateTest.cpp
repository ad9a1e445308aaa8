/*
 * Checks the turning and mirroring of bitmaps against a slow reference that works pixel by pixel.
 * A pattern is built, the function under test makes a result from it, and CountWrong reads both
 * through PixelAt while a lambda tells where each result pixel must have come from. Turning bare
 * bits is compared with turning a handle, so that test leans on the first ones. The others cover
 * palettes and grey formats, refused input, and progress calls that can stop the work.
 */
#include "imaging/processing/FlipRotate.h"

#include <numeric>
#include <vector>

#include "tests/imaging/ImagingTest.h"

namespace {

constexpr int kDepths[] = {1, 4, 8, 16, 24, 32, 64};

class FlipRotate : public ImagingTest {
 protected:
  // A whole pixel, rows counted in memory.
  static uint64_t PixelAt(const CDIBHandle& dib, int x, int row) {
    // Zeroed first, since below 64 bits fewer than eight bytes are copied in and the rest still
    // take part in the comparison.
    uint64_t pixel = 0;
    int bits = dib->GetBitCount();
    // Narrow pixels are packed with the leftmost in the highest bits. At 1 bit, x = 10 lies in
    // byte 1 and is shifted down by 8 - 1 - 2 = 5; at 4 bits, x = 1 is the low half of byte 0 with
    // a shift of 0.
    if (bits >= 8)
      std::memcpy(&pixel, dib->GetRow(row) + x * bits / 8, bits / 8);
    else
      pixel = dib->GetRow(row)[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
    return pixel;
  }

  // How many pixels of the result are not the source's at `from`(x, row).
  static int CountWrong(const CDIBHandle& source, const CDIBHandle& result,
                        const std::function<POINT(int x, int row)>& from) {
    // `from` leads from the result back to the source, so each pixel of the result is checked,
    // also one that no source pixel was moved to.
    int wrong = 0;
    for (int row = 0; row < result->GetHeight(); ++row) {
      for (int x = 0; x < result->GetWidth(); ++x) {
        POINT place = from(x, row);
        wrong += PixelAt(result, x, row) != PixelAt(source, place.x, place.y);
      }
    }
    return wrong;
  }
};

TEST_F(FlipRotate, MovesEveryPixelToItsPlace) {
  // None of the widths is a multiple of 8, so at 1 bit the rows end inside a byte and mirroring
  // can't just reverse whole bytes.
  const SIZE sizes[] = {{1, 1}, {10, 3}, {5, 17}, {38, 131}, {517, 400}};
  for (int bits : kDepths) {
    for (auto [w, h] : sizes) {
      SCOPED_TRACE(testing::Message() << bits << " bits, " << w << " x " << h);
      CDIBHandle source = MakePattern({.width = w, .height = h, .bits = bits});
      struct {
        const char* name;
        CDIBHandle result;
        std::function<POINT(int x, int row)> from;
      } rows[] = {
          {"copy", FlipMirrorDIB(source, false, false),
           [&](int x, int y) {
             return POINT{x, y};
           }},
          {"mirror", FlipMirrorDIB(source, true, false),
           [&](int x, int y) {
             return POINT{w - 1 - x, y};
           }},
          {"flip", FlipMirrorDIB(source, false, true),
           [&](int x, int y) {
             return POINT{x, h - 1 - y};
           }},
          {"0", RotateDIBRightAngle(source, 360),
           [&](int x, int y) {
             // 360 degrees must act as no turn, just as -90 below must act as 270.
             return POINT{x, y};
           }},
          {"90", RotateDIBRightAngle(source, 90),
           [&](int x, int y) {
             // With w = 10 and h = 3 the result is 3 wide and 10 high: (0, 0) comes from (9, 0),
             // and (2, 9) from (0, 2). Row 0 in memory is the bottom one, so the lower right
             // corner goes to the lower left, which is clockwise.
             return POINT{w - 1 - y, x};
           }},
          {"180", RotateDIBRightAngle(source, 180),
           [&](int x, int y) {
             return POINT{w - 1 - x, h - 1 - y};
           }},
          {"270", RotateDIBRightAngle(source, -90),
           [&](int x, int y) {
             return POINT{y, h - 1 - x};
           }},
      };
      for (auto& row : rows) {
        ASSERT_TRUE(row.result) << row.name;
        // Entries 4 and 6 are the quarter turns, whose sides are exchanged. They are picked by
        // index, so a new entry belongs behind them.
        bool quarter = row.result == rows[4].result || row.result == rows[6].result;
        EXPECT_EQ(row.result->GetWidth(), quarter ? h : w) << row.name;
        EXPECT_EQ(row.result->GetHeight(), quarter ? w : h) << row.name;
        EXPECT_EQ(CountWrong(source, row.result, row.from), 0) << row.name;
      }
    }
  }
}

TEST_F(FlipRotate, TurnsClockwiseAndTakesPointsAlong) {
  CDIBHandle source = MakePattern({.width = 4, .height = 3});
  for (int angle : {0, 90, 180, 270}) {
    CDIBHandle turned = RotateDIBRightAngle(source, angle);
    for (int i = 0; i < 12; ++i) {
      POINT point{i % 4, i / 4};
      BYTE before[3], after[3];
      source->GetPixelColor(before, point.x, point.y);
      // The point is moved in place, so `before` has to be read ahead of this call and `after`
      // behind it.
      RotatePOINTsByRightAngle({4, 3}, angle, {&point, 1});
      turned->GetPixelColor(after, point.x, point.y);
      EXPECT_EQ(std::memcmp(before, after, 3), 0) << angle << " degrees, pixel " << i;
    }
  }
  POINT corners[] = {{0, 0}, {3, 2}};
  // A clockwise quarter turn takes (x, y) to (height - 1 - y, x): (3, 2) becomes (3 - 1 - 2, 3) =
  // (0, 3).
  RotatePOINTsByRightAngle({4, 3}, 90, corners);
  EXPECT_EQ(corners[0].x, 2) << "the top left corner goes to the right";
  EXPECT_EQ(corners[0].y, 0);
  EXPECT_EQ(corners[1].x, 0);
  EXPECT_EQ(corners[1].y, 3);
  // A half turn gives x = 4 - 1 - INT32_MIN, which doesn't fit 32 bits and must saturate. For y it
  // is 3 - 1 - 5 = -3: points outside the picture are turned too.
  POINT far = {INT32_MIN, 5};
  RotatePOINTsByRightAngle({4, 3}, 180, {&far, 1});
  EXPECT_EQ(far, (POINT{INT32_MAX, -3}));
}

TEST_F(FlipRotate, TurnsBareBitmapsAlike) {
  for (int bits : kDepths) {
    // Sides of whole 16 bytes, so that rows of 32 bits are as long in both.
    CDIBHandle source = MakePattern({.width = 32, .height = 140, .bits = bits});
    for (int angle : {0, 90, 180, 270}) {
      CDIBHandle expected = RotateDIBRightAngle(source, angle);
      std::vector<BYTE> from(source->GetPackedImageSize()), to(expected->GetPackedImageSize());
      source->CopyBitsTo(from.data());
      EXPECT_TRUE(IP_RotateRightAngleBits(source->GetInfoHeader(), from.data(), expected->GetInfoHeader(),
                                          to.data(), angle));
      // The handle is laid over the memory of `to`, which is declared before it and so outlives
      // it.
      CDIBHandle result = factory->GetDIBUnowned(expected->GetShape(), to.data());
      ASSERT_TRUE(result);
      EXPECT_TRUE(SamePixels(result, expected)) << bits << " bits, " << angle;
    }
  }
}

TEST_F(FlipRotate, KeepsColoursAndGreys) {
  RGBQUAD palette[] = {{1, 2, 3, 0}, {4, 5, 6, 0}};
  CDIBHandle indexed = MakePattern({.width = 9, .height = 2, .bits = 1, .colors = 2, .palette = palette});
  CDIBHandle grey = MakePattern({.width = 9, .height = 2, .bits = 16, .grey16 = true});
  for (int angle : {0, 90}) {
    CDIBHandle turned = RotateDIBRightAngle(indexed, angle);
    ASSERT_TRUE(turned);
    EXPECT_EQ(std::memcmp(turned->GetPalette(), palette, sizeof(palette)), 0);
    // 16 bits can hold colours as well as greys, so comparing depths would not show that the
    // format was kept.
    EXPECT_EQ(RotateDIBRightAngle(grey, angle)->GetPixelFormat(), kFormatGrey16);
  }
  EXPECT_EQ(FlipMirrorDIB(grey, true, false)->GetPixelFormat(), kFormatGrey16);
}

TEST_F(FlipRotate, RefusesWhatDoesNotSuit) {
  CDIBHandle image = MakePattern({.width = 9, .height = 4}), empty;
  CDIBHandle wide = MakePattern({.width = 9, .height = 4, .bits = 48});
  // 45 and INT32_MAX are no multiples of 90. -450 is one, but goes beyond a full turn and is
  // refused as well.
  for (int angle : {45, -450, INT32_MAX}) EXPECT_FALSE(RotateDIBRightAngle(image, angle)) << angle;
  EXPECT_FALSE(RotateDIBRightAngle(wide, 90));
  EXPECT_FALSE(RotateDIBRightAngle(empty, 90));
  EXPECT_FALSE(FlipMirrorDIB(wide, true, true));
  EXPECT_FALSE(FlipMirrorDIB(empty, true, true));
  // A target has to exist and match the source in size and depth; each of these three breaks one
  // of the conditions.
  EXPECT_FALSE(IP_FlipMirror(image, empty, true, true));
  EXPECT_FALSE(IP_FlipMirror(image, NewDIB({.width = 8, .height = 4}), true, true));
  EXPECT_FALSE(IP_FlipMirror(image, NewDIB({.width = 9, .height = 4, .bits = 32}), true, true));
  EXPECT_FALSE(IP_RotateRightAngle(image, NewDIB({.width = 9, .height = 4}), 90))
      << "its sides aren't exchanged";
}

TEST_F(FlipRotate, ReportsEachPerCentOnce) {
  struct Listener {
    std::vector<int> heard;
    size_t patience;
    // Answers 0, which stops the work, once `patience` reports have come in. A total other than
    // 100 is stored as -1 and so spoils the comparison with the expected list.
    static int32_t Hear(void* context, int32_t done, int32_t total) {
      auto* self = static_cast<Listener*>(context);
      self->heard.push_back(total == 100 ? done : -1);
      return self->heard.size() < self->patience;
    }
  };
  // 300 rows make three to a per cent, so a report for each row would show up as repeats.
  CDIBHandle image = MakePattern({.width = 5, .height = 300});
  auto run = [&](int angle, double start, double end, size_t patience, bool finishes) {
    Listener listener{{}, patience};
    CDIBHandle result = RotateDIBRightAngle(image, angle, {Listener::Hear, &listener, start, end});
    EXPECT_EQ(!result.IsNull(), finishes) << angle;
    return listener.heard;
  };
  std::vector<int> all(100), part(10);
  std::iota(all.begin(), all.end(), 1);
  std::iota(part.begin(), part.end(), 51);
  for (int angle : {90, 180, 270}) {
    EXPECT_EQ(run(angle, 0, 1, 1000, true), all) << angle;
    // The range maps the work onto a part of the whole: 0.5 to 0.6 gives the ten reports 51 to 60,
    // without the 50 it starts from.
    EXPECT_EQ(run(angle, 0.5, 0.6, 1000, true), part) << angle;
    // The first report is already answered with 0, so one value is heard and no picture comes
    // back.
    EXPECT_EQ(run(angle, 0, 1, 1, false), std::vector{1}) << angle;
  }
}

}  // namespace
