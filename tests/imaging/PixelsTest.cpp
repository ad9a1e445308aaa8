#include "imaging/core/Pixels.h"

#include "ImagingTest.h"

namespace {

struct Pixels : ImagingTest {};

// Writes each channel by its name; the image must then show that very colour.
TEST_F(Pixels, HaveTheNamesOfTheirChannels) {
  for (int bits : {1, 8, 16, 24, 32, 64}) {
    SCOPED_TRACE(bits);
    CDIBHandle image = NewDIB({.width = 3, .height = 2, .bits = bits});
    bool isNamed = WithPixels<Bgr24, Bgra32, Rgba64>(*image, [&]<class Pixel>() {
      Pixel& pixel = PixelRow<Pixel>(*image, 1)[2];
      pixel.red = kFull<Pixel>, pixel.green = kFull<Pixel> / 2, pixel.blue = 0;
      BYTE bgr[3];
      image->GetPixelColor(bgr, 2, 0);
      EXPECT_EQ(bgr[0], 0);
      EXPECT_EQ(bgr[1], 127);
      EXPECT_EQ(bgr[2], 255);
      return true;
    });
    EXPECT_EQ(isNamed, bits >= 24);
  }
}

}  // namespace
