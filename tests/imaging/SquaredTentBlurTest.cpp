#include "imaging/processing/SquaredTentBlur.h"

#include "ImagingTest.h"
#include "imaging/core/Pixels.h"

namespace {

struct SquaredTentBlur : ImagingTest {};

TEST_F(SquaredTentBlur, OnlyPixelsInsideCount) {
  CDIBHandle image = NewDIB({.width = 4, .height = 2, .bits = 8}), result = NewDIB(image->GetShape());
  for (int y = 0; y < 2; ++y) std::copy_n(std::array<BYTE, 4>{100, 0, 0, 200}.begin(), 4, image->GetRow(y));
  ASSERT_TRUE(IP_SquaredTentBlur8(image, result, 1));
  const int expected[] = {80, 16, 33, 160};  // weights 1 4 1 of 6, and 4 1 of 5 at the ends
  for (int x = 0; x < 4; ++x) EXPECT_EQ(result->GetRow(1)[x], expected[x]) << x;
}

// The largest sums there are; the result is the source.
TEST_F(SquaredTentBlur, WhiteStaysWhiteAndAlphaStays) {
  for (int bits : {8, 16, 24, 64}) {
    auto blur = bits == 16 || bits == 64 ? IP_SquaredTentBlur16 : IP_SquaredTentBlur8;
    CDIBHandle image = NewDIB({.width = 600, .height = 510, .bits = bits, .grey16 = bits == 16});
    for (int y = 0; y < 510; ++y) std::memset(image->GetRow(y), 255, image->GetStride());
    if (bits == 64) PixelRow<Rgba64>(*image, 7)[9].alpha = 1234;
    CDIBHandle before = factory->CopyDIB(image);
    ASSERT_TRUE(blur(image, image, 248, {}));
    EXPECT_TRUE(SamePixels(image, before)) << bits;
  }
}

TEST_F(SquaredTentBlur, TellsItsShareAndRefusesWhatItCannotRead) {
  CDIBHandle image = MakePattern({.width = 10, .height = 4}), result = NewDIB(image->GetShape());
  for (int radius : {0, 249, -1}) EXPECT_FALSE(IP_SquaredTentBlur8(image, result, radius)) << radius;
  EXPECT_FALSE(IP_SquaredTentBlur16(image, result, 1));
  std::vector<int> heard;
  auto listen = [](void* context, int32_t done, int32_t) -> int32_t {
    static_cast<std::vector<int>*>(context)->push_back(done);
    return done < 60;
  };
  EXPECT_FALSE(IP_SquaredTentBlur8(image, result, 1, {listen, &heard, 0, 1}));
  EXPECT_EQ(heard, (std::vector<int>{0, 12, 25, 37, 50, 62}));
}

}  // namespace
