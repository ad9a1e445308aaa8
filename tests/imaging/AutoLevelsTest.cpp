#include "imaging/processing/AutoLevels.h"

#include "ImagingTest.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/AutoExposure.h"
#include "imaging/processing/FillCopy.h"

namespace {

struct AutoLevels : ImagingTest {
  // Every tone from 10 to 200 once, in the format.
  CDIBHandle MakeDull(int format) {
    CDIBHandle image = NewDIB({.width = 191, .height = 1});
    for (int x = 0; x < 191; ++x) {
      auto tone = static_cast<BYTE>(x + 10);
      PixelRow<Bgr24>(*image, 0)[x] = {tone, tone, tone};
    }
    return ConvertDIBToFormat(image, format);
  }
  BYTE GetTone(const CDIBHandle& image, int x) {
    return PixelRow<Bgr24>(*ConvertDIBToFormat(image, kFormat24), 0)[x].green;
  }
};

TEST_F(AutoLevels, DullPicturesGetTheirFullRange) {
  for (int format : {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64}) {
    SCOPED_TRACE(format);
    CDIBHandle image = MakeDull(format);
    CHistogramCache histogram;
    ASSERT_TRUE(histogram.Compute(image));
    bool isCounted = format != kFormat32 && format != kFormat64;
    struct {
      CDIBHandle result;
      bool expected;
    } rows[] = {{AutoLevelsDIB(image, {}), isCounted},
                {AutoToneDIB(image, {}), isCounted},
                {AutoLevelsDIBFromHistogram(image, {}, histogram), format != kFormatGrey16},
                {AutoToneDIBFromHistogram(image, {}, histogram), format != kFormatGrey16}};
    for (auto& r : rows) {
      ASSERT_EQ(!r.result.IsNull(), r.expected) << &r - rows;
      if (!r.expected) continue;
      EXPECT_EQ(r.result->GetPixelFormat(), format);
      EXPECT_EQ(GetTone(r.result, 0), 0);
      EXPECT_EQ(GetTone(r.result, 190), 255);
      EXPECT_NEAR(GetTone(r.result, 95), 128, 1);
    }
  }
}

// An even area has no range to spread.
TEST_F(AutoLevels, EvenPicturesStayAsTheyAre) {
  for (int format : {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64}) {
    SCOPED_TRACE(format);
    CDIBHandle image = NewDIB(MakeShape(format, {4, 4}));
    FillDIB(image, 0x646464, 65535);
    CHistogramCache histogram;
    ASSERT_TRUE(histogram.Compute(image));
    for (const CDIBHandle& result :
         {AutoLevelsDIB(image, {}), AutoToneDIB(image, {}), AutoLevelsDIBFromHistogram(image, {}, histogram),
          AutoToneDIBFromHistogram(image, {}, histogram)})
      EXPECT_TRUE(result.IsNull() || SamePixels(result, image));
  }
}

TEST_F(AutoLevels, LevelsLieInsideTheSharesGivenUp) {
  CDIBHandle image = MakeDull(kFormat24);
  struct {
    ClipShares shares;
    int low, high;
  } rows[] = {{{0, 0}, 11, 199},
              {{10, 0}, 30, 199},
              {{0, 10}, 11, 180},
              {{100, 100}, 256, -1},
              {{1e300, -5}, 256, 199}};
  for (auto& r : rows) {
    auto levels = IP_GetClipLevels(image, r.shares);
    ASSERT_TRUE(levels);
    EXPECT_EQ(levels->low, r.low) << r.shares.low;
    EXPECT_EQ(levels->high, r.high) << r.shares.high;
    auto colors = IP_GetClipLevelsRGB(image, r.shares);
    EXPECT_EQ(colors->blue.low, r.low);
    EXPECT_EQ(colors->red.high, r.high);
  }
  auto deep = IP_GetClipLevels(MakeDull(kFormatGrey16), {});
  EXPECT_EQ(deep->low, 11 * 256);
  EXPECT_EQ(deep->high, 199 * 256);

  CHistogramSet set;
  EXPECT_TRUE(set.Compute(image));
  EXPECT_EQ(IP_GetClipLevelsFromHistogramSet(set, {})->green.low, 11);
  set.SetValid(0, 0);
  EXPECT_FALSE(IP_GetClipLevelsFromHistogramSet(set, {}));
}

TEST_F(AutoLevels, AnotherPicturesHistogramIsRefused) {
  CDIBHandle image = MakeDull(kFormat24), deep = MakeDull(kFormat64);
  CHistogramCache none, histogram;
  ASSERT_TRUE(histogram.Compute(image));
  for (const CHistogramCache* cache : {&none, &histogram}) {
    EXPECT_FALSE(IP_GetClipLevelsFromHistogram(deep, *cache, {}));
    EXPECT_FALSE(IP_GetClipLevelsFromHistogramRGB(deep, *cache, {}));
    EXPECT_FALSE(IP_GetAutoExposure(deep, cache, 0));
  }
  EXPECT_FALSE(IP_GetClipLevelsFromHistogram({}, histogram, {}));
  EXPECT_TRUE(AutoLevelsDIB({}, {}).IsNull());
}

TEST_F(AutoLevels, ExposureBringsTheBrightestToWhite) {
  struct {
    int tone;
    double exposure;
  } rows[] = {{128, 2.25}, {255, 0.026}, {10, 8.44}};
  for (auto& r : rows) {
    for (int format : {kFormat24, kFormatGrey8, kFormat64, kFormatGrey16}) {
      CDIBHandle image = NewDIB({.width = 9, .height = 9});
      FillDIB(image, 0, 0);
      PixelRow<Bgr24>(*image, 5)[5] =
          Bgr24{static_cast<BYTE>(r.tone), static_cast<BYTE>(r.tone), static_cast<BYTE>(r.tone)};
      auto exposure = IP_GetAutoExposure(ConvertDIBToFormat(image, format), nullptr, 0);
      ASSERT_TRUE(exposure);
      EXPECT_NEAR(*exposure, r.exposure, 0.2) << r.tone << " in format " << format;
    }
  }
  EXPECT_FALSE(IP_GetAutoExposure({}, nullptr, 0));
}

TEST_F(AutoLevels, ClipColoursAreThoseOfTheEnds) {
  const Bgr24 pixels[] = {{200, 250, 240}, {1, 2, 3}, {3, 2, 1}, {100, 100, 100}};
  CDIBHandle image = NewDIB({.width = 4, .height = 1});
  std::ranges::copy(pixels, PixelRow<Bgr24>(*image, 0));
  // A palette that names the brightest colour first.
  RGBQUAD table[4];
  for (int i = 0; i < 4; ++i) table[i] = {pixels[i].blue, pixels[i].green, pixels[i].red, 0};
  CDIBHandle palette = NewDIB({.width = 4, .height = 1, .bits = 8, .colors = 4, .palette = table});
  for (int i = 0; i < 4; ++i) palette->GetRow(0)[i] = static_cast<BYTE>(i);
  for (const CDIBHandle& source : {image, ConvertDIBToFormat(image, kFormat32), palette}) {
    auto ends = IP_GetClipColors(source, {});
    ASSERT_TRUE(ends);
    EXPECT_EQ(ends->dark.red, 2);
    EXPECT_EQ(ends->dark.blue, 2);
    EXPECT_EQ(ends->bright.red, 240);
    EXPECT_EQ(ends->bright.blue, 200);
    auto inner = IP_GetClipColors(source, {50, 25});
    EXPECT_EQ(inner->dark.green, 100);
    EXPECT_EQ(inner->bright.green, 100);
    EXPECT_FALSE(IP_GetClipColors(source, {100, 0}));
  }
  EXPECT_FALSE(IP_GetClipColors(NewDIB({.width = 0, .height = 0}), {}));
  EXPECT_FALSE(IP_GetClipColors(MakePattern({.width = 9, .height = 9, .bits = 1}), {}));
}

}  // namespace
