/*
 * Compares the mean brightness and the average colour of computed images with values that can be
 * worked out by hand. The half-white images are measured under masks of several depths and sizes,
 * and -1 stands for a combination that is refused.
 */
#include "imaging/processing/ImageStatistics.h"

#include "ImagingTest.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

namespace {

struct ImageStatistics : ImagingTest {
  // Half a row is width * bits / 16 bytes: for 300 pixels that is 150 bytes at 8 bits and 300 at
  // 16. These get `left`, the rest of the row stays 0.
  CDIBHandle MakeMask(SIZE size, int bits, BYTE left) {
    CDIBHandle mask = NewDIB({.width = size.cx, .height = size.cy, .bits = bits, .grey16 = bits == 16});
    for (int y = 0; y < size.cy; ++y) {
      std::memset(mask->GetRow(y), 0, mask->GetStride());
      std::memset(mask->GetRow(y), left, static_cast<size_t>(size.cx) * bits / 16);
    }
    return mask;
  }
};

// The left half is white, the right one black.
TEST_F(ImageStatistics, MeansFollowTheMask) {
  constexpr int kWidth = 300, kHeight = 400;
  struct {
    const char* name;
    int bits;  // of the image
    CDIBHandle mask;
    // 43690 is two thirds of 65535: the 200 rows with a mask count 150 white pixels each, the 200
    // beyond it 150 white and 150 black ones, so 60000 of 90000 are white. A mask of 24 bits gives
    // the same mean as none.
    int mean;
  } rows[] = {{"no mask", 24, {}, 127},
              {"left half", 24, MakeMask({kWidth, kHeight}, 8, 1), 255},
              {"nothing", 24, MakeMask({kWidth, kHeight}, 8, 0), 0},
              {"16 bits", 24, MakeMask({kWidth, kHeight}, 16, 1), -1},
              {"narrower", 24, MakeMask({kWidth - 1, kHeight}, 8, 1), -1},
              {"lower", 24, MakeMask({kWidth, kHeight - 1}, 8, 1), -1},
              {"no mask", 64, {}, 32767},
              {"left half", 64, MakeMask({kWidth, kHeight}, 8, 1), 65535},
              {"left half, 16 bits", 64, MakeMask({kWidth, kHeight}, 16, 1), 65535},
              {"narrower", 64, MakeMask({kWidth - 1, kHeight}, 16, 1), -1},
              {"half as high", 64, MakeMask({kWidth, kHeight / 2}, 8, 1), 43690},
              {"colours", 64, MakeMask({10, 10}, 24, 1), 32767},
              {"32 bits", 32, {}, -1}};
  for (auto& r : rows) {
    CDIBHandle image = NewDIB({.width = kWidth, .height = kHeight, .bits = r.bits});
    for (int y = 0; y < kHeight; ++y) {
      std::memset(image->GetRow(y), 0, image->GetStride());
      std::memset(image->GetRow(y), 255, kWidth / 2 * r.bits / 8);
    }
    int mean = r.bits == 64 ? GetMeanBrightness64(image, r.mask) : GetMeanBrightness24(image, r.mask);
    EXPECT_EQ(mean, r.mean) << r.bits << " bits, " << r.name;
  }
}

TEST_F(ImageStatistics, TheAverageColourIsThatOfTheRows) {
  CDIBHandle image = NewDIB({.width = 2, .height = 2});
  FillDIB(image, 0, 0);
  // The row means are 100 and 0 for red, 0 and 127 for green, which makes 50 (0x32) and 63 (0x3F).
  // Blue has the highest byte of the result.
  PixelRow<Bgr24>(*image, 0)[0] = {.blue = 7, .green = 0, .red = 200};
  PixelRow<Bgr24>(*image, 1)[1] = {.blue = 7, .green = 255, .red = 0};
  // The blue of each row is 3.5, cut off to 3.
  EXPECT_EQ(GetAverageColor24(image), 0x033F32u);
  EXPECT_EQ(GetAverageColor24(MakePattern({.width = 2, .height = 2, .bits = 32})), 0u);
}

}  // namespace
