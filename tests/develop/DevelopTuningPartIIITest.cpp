#include "develop/light/DevelopTuningPartIII.h"

#include <cmath>
#include <limits>

#include "develop/light/VignetteShape.h"
#include "develop/settings/DevelopParams.h"
#include "filters/edges/LocalSharpness.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"
#include "platform/threads/ThreadPool.h"
#include "tests/filters/StopAtAnyCall.h"
#include "tests/imaging/ImagingTest.h"

namespace {

constexpr SIZE kSize = {90, 70};
constexpr DIBPixelFormat kFormats[] = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat64};

// Mid greys, darker on the left half.
int GetStep(int x, int) { return x < kSize.cx / 2 ? 110 : 150; }

class DevelopTuningPartIII : public ImagingTest {
 protected:
  using Fields = DevelopTuningPartIIIFields;

  static CDIBHandle Tune(const CDIBHandle& source, const Fields& fields) {
    CDevelopTuningPartIIIParams params(fields);
    return CDevelopTuningPartIII().Run(source, &params);
  }

  // All channels alike; y counts from the top.
  static CDIBHandle MakeGrey(DIBPixelFormat format, int (*level)(int x, int y), SIZE size = kSize) {
    CDIBHandle image = NewDIB(MakeShape(format, size));
    const int channels = image->GetChannelCount(), bytes = image->GetBytesPerPixel() / channels;
    for (int y = 0; y < size.cy; ++y) {
      BYTE* row = image->GetRow(size.cy - 1 - y);
      for (int i = 0; i < size.cx * channels * bytes; ++i)
        row[i] = static_cast<BYTE>(level(i / channels / bytes, y));
    }
    return image;
  }

  // The green channel, or the grey, in 8 bits; y counts from the top.
  static int At(const CDIBHandle& image, int x, int y) {
    const int channels = image->GetChannelCount(), bytes = image->GetBytesPerPixel() / channels;
    return image->GetRow(image->GetHeight() - 1 - y)[(x * channels + (channels > 1)) * bytes + bytes - 1];
  }

  static CDIBHandle Crop(const CDIBHandle& image, const RECT& rect) {
    DIBShape shape = image->GetShape();
    shape.width = rect.right - rect.left, shape.height = rect.bottom - rect.top;
    CDIBHandle part = NewDIB(shape);
    const int bytes = image->GetBytesPerPixel();
    for (int y = 0; y < shape.height; ++y)
      std::memcpy(part->GetRow(y), image->GetRow(image->GetHeight() - rect.bottom + y) + rect.left * bytes,
                  static_cast<size_t>(shape.width) * bytes);
    return part;
  }

  // A brush whose mask, of another size than the picture, has a white field in its upper left.
  static void AddBrush(CDevelopParams& params, const LocalAdjustmentValues& values) {
    CDIBHandle mask = NewDIB({.width = 30, .height = 22, .bits = 8});
    for (int y = 0; y < 22; ++y)
      for (int x = 0; x < 30; ++x) mask->GetRow(21 - y)[x] = x >= 4 && x < 16 && y >= 3 && y < 9 ? 255 : 0;
    params.TuningBrushes.Active = 1;
    params.TuningBrushes.SetEntry(0, mask, values, 1, 1);
  }
};

TEST_F(DevelopTuningPartIII, ClarityWidensEdgesAndSoftensThemBelowZero) {
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source = MakeGrey(format, GetStep);
    EXPECT_TRUE(SamePixels(Tune(source, {}), source)) << "without any setting";
    const int left = kSize.cx / 2 - 1, right = left + 1;
    CDIBHandle clear = Tune(source, {.m_dClarityStrength = 0.8, .m_nClarityRadius = 8});
    EXPECT_LT(At(clear, left, 30), 105) << format;
    EXPECT_GT(At(clear, right, 30), 155) << format;
    EXPECT_EQ(At(clear, 3, 30), 110) << format << ": far from the edge";
    CDIBHandle soft = Tune(source, {.m_dClarityStrength = -0.8, .m_nClarityRadius = 8});
    EXPECT_GT(At(soft, left, 30), 115) << format;
    EXPECT_LT(At(soft, right, 30), 145) << format;
  }
}

// A filter that is used again must not take the last picture's blur.
TEST_F(DevelopTuningPartIII, EveryPictureGetsItsOwnClarityWithAnyNumberOfThreads) {
  CDevelopTuningPartIII filter;
  CDevelopTuningPartIIIParams params({.m_dClarityStrength = 1,
                                      .m_nClarityRadius = 5,
                                      .m_dSoftFocusStrength = 0.6,
                                      .m_dSoftFocusBrightness = 0.3,
                                      .m_dSoftFocusContrast = 0.3,
                                      .m_dVignetteStrength = -0.8});
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source =
        MakeGrey(format, [](int x, int y) { return (x * 37 + y * y * 11) % 256; }, {400, 300});
    filter.Run(MakeGrey(format, GetStep, {400, 300}), &params);
    platform::SetMaxWorkers(8);
    CDIBHandle result = filter.Run(source, &params);
    platform::SetMaxWorkers(1);
    EXPECT_TRUE(SamePixels(result, Tune(source, params))) << format;
    platform::SetMaxWorkers(0);
    if (format != kFormat64) continue;
    for (int x = 0; x < 400; ++x)
      ASSERT_EQ(PixelRow<Rgba64>(*result, 7)[x].alpha, PixelRow<Rgba64>(*source, 7)[x].alpha);
  }
}

TEST_F(DevelopTuningPartIII, SoftFocusMakesNoSpecks) {
  // White points on black, so strong that the way there passes the end of the range.
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source = MakeGrey(format, [](int x, int y) { return x % 9 == 4 && y % 9 == 4 ? 255 : 0; });
    for (double clarity : {0.0, 3.0}) {
      CDIBHandle result = Tune(source, {.m_dClarityStrength = clarity,
                                        .m_nClarityRadius = 2,
                                        .m_dSoftFocusStrength = 6,
                                        .m_dSoftFocusBrightness = 0.1,
                                        .m_dSoftFocusContrast = 0.2});
      for (int y = 0; y < 9; ++y)
        for (int x = 0; x < 9; ++x)
          ASSERT_TRUE(At(result, x, y) < 60 || (std::abs(x - 4) < 2 && std::abs(y - 4) < 2))
              << format << ", " << x << ", " << y;
    }
  }
}

TEST_F(DevelopTuningPartIII, VignettesDrawTheRimToBlackOrWhite) {
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source = MakeGrey(format, [](int, int) { return 100; });
    for (double roundness : {-1.0, -0.4, 0.0, 0.5, 1.0}) {
      SCOPED_TRACE(std::to_string(format) + ", " + std::to_string(roundness));
      CDIBHandle dark = Tune(source, {.m_dVignetteStrength = -1, .m_dVignetteRoundness = roundness});
      CDIBHandle light = Tune(source, {.m_dVignetteStrength = 1, .m_dVignetteRoundness = roundness});
      EXPECT_EQ(At(dark, 0, 0), 0);
      EXPECT_EQ(At(light, 89, 69), 255);
      EXPECT_NEAR(At(dark, 45, 35), 100, 1);
      EXPECT_NEAR(At(light, 45, 35), 100, 1);
      // Rows count from the lowest one, so the middle is column 45 and the 34th from the top.
      for (int i = 1; i < 34; ++i) {
        EXPECT_EQ(At(dark, 45 - i, 34 + i), At(dark, 45 + i, 34 - i)) << i;
        EXPECT_LE(At(dark, 45 - i, 34 - i), At(dark, 46 - i, 35 - i)) << i;
      }
    }
  }
}

TEST(VignetteShapeDistance, IsZeroOnTheEdgeOfEveryShape) {
  for (double roundness : {-1.0, -0.5, 0.0, 0.3, 1.0}) {
    const VignetteShape shape({.m_dVignetteRoundness = roundness}, 600, 400);
    EXPECT_NEAR(VignetteShapeDistance(shape, shape.halfWidth, 0), 0, 1e-9) << roundness;
    EXPECT_NEAR(VignetteShapeDistance(shape, 0, -shape.halfHeight), 0, 1e-9) << roundness;
    EXPECT_NEAR(VignetteShapeDistance(shape, 0, 0), -1, 1e-9) << roundness;
    const double cornerX = shape.innerWidth + shape.cornerWidth * 0.6,
                 cornerY = shape.innerHeight + shape.cornerHeight * 0.8;
    EXPECT_NEAR(VignetteShapeDistance(shape, -cornerX, cornerY), 0, 1e-9) << roundness;
    EXPECT_EQ(shape.halfWidth == shape.halfHeight, roundness == 1) << "a circle";
  }
}

TEST_F(DevelopTuningPartIII, OnlyTheWorkRectangleChangesAndHoldsTheVignette) {
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source = MakeGrey(format, [](int, int) { return 100; }, {100, 100});
    CDIBHandle result = Tune(source, {.m_dVignetteStrength = -1, .m_rcCrop = {10, 10, 50, 50}});
    for (int y = 0; y < 100; ++y)
      for (int x = 0; x < 100; ++x)
        ASSERT_TRUE(At(result, x, y) == 100 || (x >= 10 && x < 50 && y >= 10 && y < 50)) << x << ", " << y;
    EXPECT_EQ(At(result, 10, 10), 0);
    EXPECT_EQ(At(result, 49, 10), 0);
    EXPECT_NEAR(At(result, 30, 30), 100, 1);
    // Beyond the picture there is nothing to do.
    result = Tune(source, {.m_dVignetteStrength = -1, .m_rcCrop = {-50, 50, 2000000000, 2000000000}});
    EXPECT_EQ(At(result, 0, 49), 100);
    EXPECT_EQ(At(result, 0, 50), 0);
  }
}

TEST_F(DevelopTuningPartIII, LocalClarityActsUnderItsMaskAlone) {
  CDevelopParams params;
  AddBrush(params, {.Clarity = 100});
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source = MakeGrey(format, [](int x, int) { return x / 4 % 2 ? 110 : 150; });
    const Fields fields = {
        .m_nClarityRadius = 8, .m_nWidth = kSize.cx, .m_nHeight = kSize.cy, .m_pDevelopParams = &params};
    CDIBHandle result = Tune(source, fields);
    for (int y = 0; y < kSize.cy; ++y) {
      for (int x = 0; x < kSize.cx; ++x) {
        // The mask's pixels are three times as large, and 3.2 times as high.
        const int column = static_cast<int>(std::nearbyint(x / 3.0)), row = y * 22 / kSize.cy;
        const bool isUnder = column >= 4 && column < 16 && row >= 3 && row < 9;
        ASSERT_EQ(At(result, x, y) != At(source, x, y), isUnder) << format << ", " << x << ", " << y;
      }
    }
    Fields withoutFrame = fields;
    withoutFrame.m_nWidth = withoutFrame.m_nHeight = 0;
    EXPECT_TRUE(SamePixels(Tune(source, withoutFrame), source));
    // Light that is switched off takes the common clarity with it, not that of the brushes.
    Fields both = fields;
    both.m_dClarityStrength = 0.5;
    params.Exposure.Active = 1;
    EXPECT_FALSE(SamePixels(Tune(source, both), result));
    params.Exposure.Active = 0;
    EXPECT_TRUE(SamePixels(Tune(source, both), result));
  }
}

// One amount for all lets bytes look up their change; masks, even black ones, have it calculated.
TEST_F(DevelopTuningPartIII, ChangesThatAreLookedUpAreThoseOfTheArithmetic) {
  CDevelopParams params;
  AddBrush(params, {.Clarity = 100});
  FillDIB(params.TuningBrushes.Entries[0].Mask, 0, 0);
  params.Exposure.Active = 1;
  CDIBHandle source = MakePattern({.width = 1100, .height = 90});
  for (double strength : {0.37, 1.0, -0.8, 60.0}) {
    Fields fields = {.m_dClarityStrength = strength, .m_nClarityRadius = 4};
    CDIBHandle lookedUp = Tune(source, fields);
    fields.m_nWidth = 1100, fields.m_nHeight = 90, fields.m_pDevelopParams = &params;
    EXPECT_TRUE(SamePixels(lookedUp, Tune(source, fields))) << strength;
    EXPECT_FALSE(SamePixels(lookedUp, source)) << strength;
  }
}

TEST_F(DevelopTuningPartIII, PartsGetTheMasksAndTheVignetteOfTheWhole) {
  CDevelopParams params;
  AddBrush(params, {.Clarity = 1, .ShowMask = 1});
  for (DIBPixelFormat format : {kFormat24, kFormat64}) {
    CDIBHandle source = MakeGrey(format, [](int, int) { return 120; });
    Fields fields = {.m_bUseTuningMasks = true,
                     .m_dVignetteStrength = 0.7,
                     .m_dVignetteRoundness = -0.5,
                     .m_nWidth = kSize.cx,
                     .m_nHeight = kSize.cy,
                     .m_pDevelopParams = &params};
    CDIBHandle whole = Tune(source, fields);
    // A red mask at 150 of 255 leaves 105 of 255 of the green below it.
    EXPECT_NEAR(At(whole, 36, 14), At(Tune(source, {}), 36, 14) * 105 / 255, 12) << format;
    for (RECT part : {RECT{0, 0, 33, 25}, RECT{7, 11, 90, 39}, RECT{20, 40, 21, 70}}) {
      fields.m_rcImage = part;
      EXPECT_TRUE(SamePixels(Tune(Crop(source, part), fields), Crop(whole, part)))
          << format << ": " << part.left << ", " << part.top;
    }
  }
}

TEST_F(DevelopTuningPartIII, ClippedPixelsAreMarked) {
  CDIBHandle source = NewDIB({.width = 2, .height = 1});
  Bgr24* pixels = PixelRow<Bgr24>(*source, 0);
  pixels[0] = {10, 255, 255}, pixels[1] = {90, 0, 90};
  CDIBHandle result = Tune(source, {.m_nParam7 = 1});
  EXPECT_EQ(PixelRow<Bgr24>(*result, 0)[0], (Bgr24{3, 85, 255}));
  EXPECT_EQ(PixelRow<Bgr24>(*result, 0)[1], (Bgr24{60, 85, 60}));
}

TEST_F(DevelopTuningPartIII, AMatrixMixesLinearLight) {
  for (DIBPixelFormat format : {kFormat24, kFormat64}) {
    CDIBHandle source = MakePattern(MakeShape(format, kSize));
    dng_matrix swap = {.rows = 3, .columns = 3};  // red and blue
    swap.entries[0][2] = swap.entries[1][1] = swap.entries[2][0] = 1;
    CDIBHandle result = Tune(source, {.m_ColorMatrix = swap});
    WithPixels<Bgr24, Rgba64>(*source, [&]<class Pixel>() {
      for (int x = 0; x < kSize.cx; ++x) {
        const Pixel from = PixelRow<Pixel>(*source, 5)[x], to = PixelRow<Pixel>(*result, 5)[x];
        // Few dark levels are left of 256 once they are linear.
        const int close = format == kFormat24 ? 13 : 40;
        EXPECT_NEAR(to.red, from.blue, close);
        EXPECT_NEAR(to.green, from.green, close);
        EXPECT_NEAR(to.blue, from.red, close);
      }
      return true;
    });
    swap.entries[1][1] = std::numeric_limits<double>::quiet_NaN();
    result = Tune(source, {.m_nInputTransfer = 99, .m_nOutputTransfer = 99, .m_ColorMatrix = swap});
    EXPECT_EQ(At(result, 3, 3), 0);
  }
}

TEST_F(DevelopTuningPartIII, StopsAtAnyCall) {
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source = MakeGrey(format, GetStep);
    ExpectToStopAtAnyCall([&](const Progress& progress) {
      CDevelopTuningPartIIIParams params({.m_dClarityStrength = 0.5, .m_nClarityRadius = 5});
      params.ReportTo(progress);
      return CDevelopTuningPartIII().Run(source, &params);
    });
  }
}

// Neither their size nor their kind is sure.
TEST_F(DevelopTuningPartIII, MasksThatCannotBeReadArePassedOver) {
  CDIBHandle source = MakePattern({.width = 40, .height = 30});
  for (DIBShape shape : {DIBShape{.bits = 8},
                         {.width = 5, .bits = 8},
                         {.width = 9, .height = 2, .bits = 1},
                         {.width = 1, .height = 1, .bits = 24}}) {
    CDevelopParams params;
    params.TuningBrushes.Active = params.DetailBrushes.Active = 1;
    params.TuningBrushes.SetEntry(0, NewDIB(shape), {.Clarity = 100, .ShowMask = 1}, 1, 1);
    params.DetailBrushes.SetEntry(0, NewDIB(shape), {.Sharpness = 100, .ShowMask = 1}, 1, 1);
    EXPECT_TRUE(SamePixels(
        Tune(source,
             {.m_bUseTuningMasks = true, .m_nWidth = 40, .m_nHeight = 30, .m_pDevelopParams = &params}),
        source))
        << shape.width << " x " << shape.height;
    const LocalSharpness sharpness = GetLocalSharpness(params, true);
    EXPECT_TRUE(sharpness.adjustments.empty() && !sharpness.shownMask);
  }
}

// Documents may hold anything; what is no number changes nothing.
TEST_F(DevelopTuningPartIII, SettingsThatAreNoNumbersCountAsNone) {
  constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
  for (DIBPixelFormat format : kFormats) {
    CDIBHandle source = MakeGrey(format, GetStep);
    EXPECT_TRUE(SamePixels(
        Tune(source,
             {.m_dClarityStrength = kNone, .m_dSoftFocusStrength = kNone, .m_dVignetteStrength = kNone}),
        source));
  }
}

}  // namespace
