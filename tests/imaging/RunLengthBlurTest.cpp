#include "imaging/processing/RunLengthBlur.h"

#include "ImagingTest.h"
#include "imaging/core/Pixels.h"

namespace {

struct RunLengthBlur : ImagingTest {};

bool Blur(const CDIBHandle& source, const CDIBHandle& result, int radius) {
  auto blur = source->GetBitCount() == 64 ? IP_GaussianBlur16 : IP_GaussianBlur8;
  return blur(source, result, radius, {});
}

// Runs are a shortcut: without them the sum is the same. Half of the picture has long ones, half has none.
TEST_F(RunLengthBlur, EqualsTheDirectSum) {
  for (int radius : {0, 1, 3, 40}) {
    CDIBHandle image = MakePattern({.width = 50, .height = 1, .bits = 8});
    std::memset(image->GetRow(0), 200, 22);
    CDIBHandle result = NewDIB(image->GetShape());
    ASSERT_TRUE(Blur(image, result, radius));
    const std::vector<int> kernel = BuildGaussianKernel255(radius / std::sqrt(2 * std::log(255)));
    const int reach = static_cast<int>(kernel.size()) / 2;
    for (int x = 0; x < 50; ++x) {
      int sum = 0, total = 0;
      for (int i = -reach; i <= reach; ++i) {
        sum += kernel[i + reach] * image->GetRow(0)[std::clamp(x + i, 0, 49)];
        total += kernel[i + reach];
      }
      ASSERT_EQ(result->GetRow(0)[x], sum / total) << radius << " at " << x;
    }
  }
}

TEST_F(RunLengthBlur, APointSpreadsAlikeInAllDirectionsAndChannels) {
  for (int bits : {8, 24, 32, 64}) {
    CDIBHandle image = NewDIB({.width = 9, .height = 11, .bits = bits});
    for (int y = 0; y < 11; ++y) std::memset(image->GetRow(y), 0, image->GetStride());
    const int bytes = bits / 8, width = bits == 64 ? 2 : 1;
    std::memset(image->GetRow(5) + 4 * bytes, 255, bytes);
    ASSERT_TRUE(Blur(image, image, 3));
    const int weights[] = {255, 137, 21, 1, 0};
    for (int i = 0; i < 5; ++i) {
      // Down the columns first, then along the rows.
      const int full = width == 2 ? 65535 : 255;
      const int down = full * weights[i] / 573 * 255 / 573, along = full * 255 / 573 * weights[i] / 573;
      for (int c = 0; c < bytes; c += width) {
        auto at = [&](int x, int y) {
          const BYTE* value = image->GetRow(y) + x * bytes + c;
          return width == 2 ? value[0] + 256 * value[1] : value[0];
        };
        EXPECT_TRUE(at(4, 5 + i) == down && at(4, 5 - i) == down) << bits << ' ' << i;
        EXPECT_TRUE(at(4 + i, 5) == along && at(4 - i, 5) == along) << bits << ' ' << i;
      }
    }
  }
}

TEST_F(RunLengthBlur, WhiteStaysWhiteAtEveryRadius) {
  for (int bits : {24, 64}) {
    CDIBHandle white = NewDIB({.width = 30, .height = 20, .bits = bits}), result = NewDIB(white->GetShape());
    for (int y = 0; y < 20; ++y) std::memset(white->GetRow(y), 255, white->GetStride());
    for (int radius : {1, 500, INT32_MAX}) {
      ASSERT_TRUE(Blur(white, result, radius));
      EXPECT_TRUE(SamePixels(result, white)) << bits << ' ' << radius;
    }
  }
  CDIBHandle image = MakePattern({.width = 30, .height = 20});
  EXPECT_FALSE(IP_GaussianBlur16(image, image, 3));
  EXPECT_FALSE(IP_GaussianBlur8(image, NewDIB({.width = 30, .height = 19}), 3));
}

}  // namespace
