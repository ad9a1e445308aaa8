#include "develop/corrections/DevelopRedEye.h"

#include <cmath>

#include "develop/corrections/DevelopGeometryMapper.h"
#include "develop/render/RAWImageInfo.h"
#include "filters/geometry/Crop.h"
#include "imaging/core/Pixels.h"
#include "tests/filters/FilterTest.h"

namespace {

using DevelopRedEye = ImagingTest;

// Where it is, how large and how dark, all in shares of the picture.
RedEyeFields OneEye(double x, double y, double size) {
  return {.m_vecEyePositions = {{{x, y}}}, .m_vecEyeSizes = {size}, .m_vecEyeDarkeningAmounts = {1}};
}

template <class Pixel>
Pixel& At(const CDIBHandle& picture, int x, int y) {
  return PixelRow<Pixel>(*picture, picture->GetHeight() - 1 - y)[x];
}

CDIBHandle MakeRed(SIZE size, int bits = 24) {
  CDIBHandle picture = NewDIB({.width = size.cx, .height = size.cy, .bits = bits});
  WithPixels<Bgr24, Rgba64>(*picture, [&]<class Pixel>() {
    Pixel red = {};
    red.red = kFull<Pixel>;
    for (int y = 0; y < size.cy; ++y) std::fill_n(PixelRow<Pixel>(*picture, y), size.cx, red);
    return true;
  });
  return picture;
}

TEST_F(DevelopRedEye, RedGoesAndHighlightsStay) {
  for (int bits : {24, 64}) {
    CDIBHandle eye = MakeRed({100, 100}, bits);
    WithPixels<Bgr24, Rgba64>(*eye, [&]<class Pixel>() {
      constexpr int kUnit = kFull<Pixel> / 255;
      auto level = [](int value) { return static_cast<typename Pixel::Channel>(value * kUnit); };
      auto grey = [&](int value) {
        Pixel pixel = {level(value), level(value), level(value)};
        return pixel;
      };
      At<Pixel>(eye, 52, 50) = grey(90);
      At<Pixel>(eye, 48, 50) = grey(255);
      At<Pixel>(eye, 50, 52) = grey(102);
      At<Pixel>(eye, 50, 52).red = level(153);
      const CDIBHandle mended = Make<CDevelopRedEye>(eye, OneEye(0.5, 0.5, 0.2));
      EXPECT_NEAR(At<Pixel>(mended, 50, 50).red, 32 * kUnit, kUnit);
      EXPECT_NEAR(At<Pixel>(mended, 50, 50).blue, 32 * kUnit, kUnit);
      EXPECT_EQ(At<Pixel>(mended, 52, 50), grey(90));
      EXPECT_EQ(At<Pixel>(mended, 48, 50), grey(255));
      // A fifth of full colour is red by 0.7.
      EXPECT_NEAR(At<Pixel>(mended, 50, 52).red, 64.2 * kUnit, 2 * kUnit);
      EXPECT_NEAR(At<Pixel>(mended, 50, 52).blue, 56.9 * kUnit, 2 * kUnit);
      EXPECT_EQ(At<Pixel>(mended, 50, 80), At<Pixel>(eye, 50, 80)) << "beside the eye";
      // At 0.8 of the radius it still has some of its colour, and all of its light.
      const Pixel rim = At<Pixel>(mended, 50 + 22, 50);
      EXPECT_NEAR((rim.red + rim.blue) / 2, kFull<Pixel> / 2, 2 * kUnit);
      EXPECT_NEAR(rim.red - rim.blue, 0.6 * kFull<Pixel>, 10 * kUnit);
      return true;
    });
  }
}

// In the smallest ones a row more or less is half of the eye.
TEST_F(DevelopRedEye, SmallPupilsGoWhole) {
  CDIBHandle eye = MakePattern({.width = 60, .height = 40});
  for (int y = 0; y < 40; ++y) std::memset(eye->GetRow(y), 100, eye->GetStride());
  auto forPupil = [&](auto use) {
    for (int y = -2; y <= 2; ++y)
      for (int x = -2; x <= 2; ++x)
        if (x * x + y * y <= 4) use(x, y);
  };
  forPupil([&](int x, int y) { At<Bgr24>(eye, 30 + x, 10 + y) = {20, 20, 200}; });
  // Marked a little larger than it is.
  const CDIBHandle mended = Make<CDevelopRedEye>(eye, OneEye(30 / 60., 10 / 40., 4.1 / std::hypot(60, 40)));
  forPupil([&](int x, int y) {
    const Bgr24 pixel = At<Bgr24>(mended, 30 + x, 10 + y);
    EXPECT_LE(pixel.red - pixel.blue, 5) << x << ", " << y;
  });
}

TEST_F(DevelopRedEye, ListsThatDontFitChangeNothing) {
  CDIBHandle source = MakeRed({30, 20});
  RedEyeFields eyes = OneEye(0.5, 0.5, 0.2);
  eyes.m_vecEyeSizes.push_back(0.1);
  EXPECT_FALSE(Make<CDevelopRedEye>(source, eyes)) << "a size without a position";
  eyes = OneEye(0.5, 0.5, 0.2);
  eyes.m_vecEyeDarkeningAmounts.clear();
  EXPECT_TRUE(SamePixels(Make<CDevelopRedEye>(source, eyes), source)) << "an eye without its amount";
  EXPECT_TRUE(SamePixels(CDevelopRedEye().Run(source), source)) << "no eyes";
}

TEST_F(DevelopRedEye, EyesAreFoundInWhatTheDevelopmentMadeOfThem) {
  const SIZE raw = {200, 150};
  CDevelopParams settings;
  settings.Rotation = {.Active = 1, .Rotate90 = 1};
  settings.Crop.Active = 1, settings.Crop.Left = 0.2, settings.Crop.Top = 0.1;
  CDIBHandle developed = MakeRed({120, 180});
  CRedEyeParams params(OneEye(0.7, 0.4, 0.1));
  CDevelopRedEye filter;
  filter.SetGeometryContext({.image = developed->GetRect(), .source = raw, .settings = &settings});
  CDIBHandle mended = filter.Run(developed, &params);
  ASSERT_TRUE(mended);
  CDevelopGeometryMapper mapper(&settings, raw);
  ASSERT_EQ(mapper.GetOutputSize(), developed->GetSize());
  const POINT eye = mapper.MapPointsToOutput({140, 60});
  EXPECT_LT(At<Bgr24>(mended, eye.x, eye.y).red, 40);
  EXPECT_EQ(At<Bgr24>(mended, eye.x + 27, eye.y).red, 255);

  // A part of it is mended like the whole.
  const RECT part = {eye.x - 10, eye.y - 30, eye.x + 15, eye.y + 5};
  filter.SetGeometryContext({.image = part, .source = raw, .settings = &settings});
  EXPECT_TRUE(SamePixels(filter.Run(Make<CCrop>(developed, {.m_rcCrop = part}), &params),
                         Make<CCrop>(mended, {.m_rcCrop = part})));

  // Where nothing is left of the picture, no eye can be placed.
  settings.Crop.Right = settings.Crop.Left;
  filter.SetGeometryContext({.image = developed->GetRect(), .source = raw, .settings = &settings});
  EXPECT_FALSE(filter.Run(developed, &params));
  CRedEyeParams none;
  EXPECT_TRUE(SamePixels(filter.Run(developed, &none), developed));
}

}  // namespace
