#include "develop/corrections/VignetteCorrection.h"

#include <cmath>

#include "filters/geometry/Crop.h"
#include "imaging/core/Pixels.h"
#include "tests/filters/FilterTest.h"

namespace {

using VignetteCorrection = ImagingTest;

CDIBHandle MakeGrey(SIZE size, int bits, int light) {
  CDIBHandle picture = NewDIB({.width = size.cx, .height = size.cy, .bits = bits});
  WithPixels<Bgr24, Rgba64>(*picture, [&]<class Pixel>() {
    const auto level = static_cast<typename Pixel::Channel>(light * (sizeof(Pixel) == 8 ? 256 : 1));
    Pixel grey = {level, level, level};
    if constexpr (sizeof(Pixel) == 8) grey.alpha = 65535;
    for (int y = 0; y < size.cy; ++y) std::fill_n(PixelRow<Pixel>(*picture, y), size.cx, grey);
    return true;
  });
  return picture;
}

// The mean light at that share of the way from the middle to the corners, at 8 bits.
double GetLight(const CDIBHandle& picture, double way) {
  const int width = picture->GetWidth(), height = picture->GetHeight();
  double sum = 0;
  int count = 0;
  WithPixels<Bgr24, Rgba64>(*picture, [&]<class Pixel>() {
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const double place =
            std::hypot(x + 0.5 - width / 2.0, y + 0.5 - height / 2.0) / std::hypot(width / 2.0, height / 2.0);
        if (std::abs(place - way) > 0.005) continue;
        sum += PixelRow<Pixel>(*picture, y)[x].green / (sizeof(Pixel) == 8 ? 256.0 : 1.0);
        ++count;
      }
    }
    return true;
  });
  return sum / count;
}

TEST_F(VignetteCorrection, CornersChangeAlikeAtEveryDepthAndTheMiddleStays) {
  for (int strength : {100, 40, -40, -100, 100'000}) {
    CDIBHandle results[2];
    for (int i : {0, 1}) {
      results[i] = Make<CVignetteCorrection>(MakeGrey({301, 200}, i ? 64 : 24, 60),
                                             {.m_nRadius = 80, .m_nStrength = strength});
      ASSERT_TRUE(results[i]);
      EXPECT_NEAR(GetLight(results[i], 0.05), 60, 0.01) << strength;
    }
    double before = 60;
    for (double way = 0.1; way < 1; way += 0.02) {
      const double light = GetLight(results[0], way);
      EXPECT_NEAR(light, GetLight(results[1], way), 0.6) << strength << ", " << way;
      // Steadily, or rings would be seen.
      EXPECT_GT((light - before) * (strength > 0 ? 1 : -1), -0.7) << strength << ", " << way;
      before = light;
    }
    EXPECT_GT(std::abs(before - 60), std::abs(strength) == 40 ? 15 : 45) << strength;
  }
}

TEST_F(VignetteCorrection, SensorLevelsAreMultiplied) {
  CDIBHandle source = MakeGrey({301, 200}, 64, 10);
  VignetteCorrectionFields fields = {.m_nStrength = 100, .m_nWhiteLevel = 6000, .m_bUseWhiteLevel = true};
  const Rgba64 corner = *PixelRow<Rgba64>(*Make<CVignetteCorrection>(source, fields), 0);
  EXPECT_NEAR(corner.red, 2560 * 3.3, 2560 * 0.05 + 2448) << "limited to the white level";
  EXPECT_EQ(corner.red, 6000);
  fields.m_nWhiteLevel = 65535;
  EXPECT_NEAR(PixelRow<Rgba64>(*Make<CVignetteCorrection>(source, fields), 0)->red, 2560 * 3.3, 100);
  fields.m_nStrength = -50;
  EXPECT_NEAR(PixelRow<Rgba64>(*Make<CVignetteCorrection>(source, fields), 0)->red, 2560 * 0.5, 30);
}

TEST_F(VignetteCorrection, PartsEqualTheWhole) {
  for (SIZE size : {SIZE{301, 200}, SIZE{90, 151}}) {
    for (int bits : {24, 64}) {
      CDIBHandle picture = MakePattern({.width = size.cx, .height = size.cy, .bits = bits});
      for (RECT part : {RECT{0, 0, 40, 30}, RECT{50, 100, 90, 151}, RECT{13, 7, 14, 8}}) {
        VignetteCorrectionFields fields = {.m_nStrength = 70, .m_bUseWhiteLevel = part.left == 0};
        CDIBHandle whole = Make<CVignetteCorrection>(picture, fields);
        fields.m_rcRect = part, fields.m_sizeFull = size;
        CDIBHandle cut = Make<CCrop>(picture, {.m_rcCrop = part});
        EXPECT_TRUE(
            SamePixels(Make<CVignetteCorrection>(cut, fields), Make<CCrop>(whole, {.m_rcCrop = part})))
            << bits << " bits, from " << part.left;
        fields.m_rcRect.left += 1;
        EXPECT_FALSE(Make<CVignetteCorrection>(cut, fields)) << "a part of another size";
      }
    }
  }
}

TEST_F(VignetteCorrection, WithoutStrengthNothingChanges) {
  for (int bits : {24, 64}) {
    CDIBHandle source = MakePattern({.width = 31, .height = 20, .bits = bits});
    CVignetteCorrectionParams params;
    CDIBHandle copy = CVignetteCorrection().Run(source, &params);
    EXPECT_TRUE(SamePixels(copy, source));
    EXPECT_NE(copy, source);
    params.m_bInPlace = true;
    EXPECT_EQ(CVignetteCorrection().Run(source, &params), source);
  }
}

TEST_F(VignetteCorrection, OneFilterServesPicturesAndSettingsInTurn) {
  CVignetteCorrection filter;
  for (int i = 0; i < 24; ++i) {
    CDIBHandle source = MakePattern({.width = i % 2 ? 31 : 45, .height = 20, .bits = i % 3 ? 24 : 64});
    CVignetteCorrectionParams params(
        {.m_nRadius = i % 4 ? 50 : 90, .m_nStrength = i % 5 ? 60 : -60, .m_bUseWhiteLevel = i % 6 == 0});
    EXPECT_TRUE(SamePixels(filter.Run(source, &params), CVignetteCorrection().Run(source, &params))) << i;
  }
}

}  // namespace
