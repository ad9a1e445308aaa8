/*
 * Runs the denoiser over synthetic pictures of two flat fields with grain and measures what is
 * left: the grain within a field, the step between the fields, alpha, and equality between one and
 * eight workers. Further tests ask for the detail view, for stopping at any progress call and for
 * senseless settings. The last test leaves the denoiser out and sends pixels through the split
 * into luma, cb and cr and back.
 */
#include "develop/detail/PyramidNLMDenoise.h"

#include <cmath>
#include <limits>

#include "develop/detail/CompandedYCbCr.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/RandomSequence.h"
#include "platform/threads/ThreadPool.h"
#include "tests/filters/StopAtAnyCall.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class PyramidNLMDenoise : public ImagingTest {
 protected:
  static CDIBHandle Denoise(const CDIBHandle& source, const PyramidNLMDenoiseFields& fields) {
    CPyramidNLMDenoiseParams params(fields);
    return CPyramidNLMDenoise().Run(source, &params);
  }

  // Fields of colour with grain of up to 12 levels.
  static CDIBHandle MakeGrainy(DIBPixelFormat format, int grain = 12) {
    CDIBHandle image = NewDIB(MakeShape(format, {90, 70}));
    const int channels = image->GetChannelCount();
    RandomSequence random(3);
    for (int y = 0; y < 70; ++y) {
      for (int i = 0; i < 90 * channels; ++i) {
        // The left field is at 60, the right one at 170, and each channel is 10 higher than the
        // one before. With grain 12 the values lie between 48 and 212, so nothing needs clamping;
        // grain 0 makes the remainder 0.
        int level =
            (i / channels < 45 ? 60 : 170) + 10 * (i % channels) + random.Next() % (2 * grain + 1) - grain;
        if (image->GetBitCount() / channels == 16)
          reinterpret_cast<WORD*>(image->GetRow(y))[i] = static_cast<WORD>(level * 257);
        else
          image->GetRow(y)[i] = static_cast<BYTE>(level);
      }
    }
    return image;
  }

  static int Green(const CDIBHandle& image, int x, int y) {
    return PixelRow<Bgr24>(*ConvertDIBToFormat(image, kFormat24), y)[x].green;
  }

  // The deviation within a field.
  static double Grain(const CDIBHandle& image) {
    CDIBHandle colors = ConvertDIBToFormat(image, kFormat24);
    double sum = 0, squares = 0;
    // 50 rows of 30 columns are the 1500 samples below; they keep clear of the borders and of the
    // edge at 45.
    for (int y = 10; y < 60; ++y) {
      for (int x = 5; x < 35; ++x) {
        int green = PixelRow<Bgr24>(*colors, y)[x].green;
        sum += green, squares += green * green;
      }
    }
    return std::sqrt(squares / 1500 - sum * sum / 1500 / 1500);
  }
};

TEST_F(PyramidNLMDenoise, GrainGoesAndEdgesStay) {
  for (DIBPixelFormat format : {kFormat24, kFormat64, kFormatGrey8, kFormatGrey16}) {
    CDIBHandle source = MakeGrainy(format);
    platform::SetMaxWorkers(1);
    CDIBHandle result = Denoise(source, {.m_fLuma = 0.7F, .m_fColor = 0.7F});
    platform::SetMaxWorkers(8);
    CDIBHandle again = Denoise(source, {.m_fLuma = 0.7F, .m_fColor = 0.7F});
    // Set before the first ASSERT, which on failure would leave the test with the limit of 8 still
    // in force.
    platform::SetMaxWorkers(0);
    ASSERT_TRUE(result);
    EXPECT_TRUE(SamePixels(result, again)) << "another picture with more threads";
    EXPECT_LT(Grain(result), Grain(source) / 4) << format;
    // Columns 43 and 46 stand on either side of the edge, where the source differs by 110 apart
    // from the grain.
    EXPECT_GT(Green(result, 46, 30) - Green(result, 43, 30), 95) << format;
    for (int x = 0; format == kFormat64 && x < 90; ++x)
      ASSERT_EQ(PixelRow<Rgba64>(*result, 7)[x].alpha, PixelRow<Rgba64>(*source, 7)[x].alpha);
  }
}

TEST_F(PyramidNLMDenoise, DetailIsShownAroundMidGrey) {
  CDIBHandle source = MakeGrainy(kFormatGrey8), before = factory->CopyDIB(source);
  // With nothing asked for, the source itself has to come back.
  EXPECT_EQ(Denoise(source, {}), source);
  CDIBHandle detail = Denoise(source, {.m_nShowLumaDetail = 1});
  ASSERT_TRUE(detail);
  EXPECT_TRUE(SamePixels(source, before)) << "the source was written into";
  EXPECT_GT(Grain(detail), 2 * Grain(source));

  // Without grain nothing is left but the edge.
  for (DIBPixelFormat format : {kFormat24, kFormatGrey16}) {
    detail = Denoise(MakeGrainy(format, 0), {.m_fLuma = 0.5F, .m_nShowLumaDetail = 1});
    EXPECT_NEAR(Green(detail, 10, 10), 127, 1) << format;
  }
  EXPECT_FALSE(Denoise(MakePattern({.width = 9, .height = 2}), {.m_nShowColorDetail = 1})) << "too low";
}

TEST_F(PyramidNLMDenoise, StopsAtAnyCall) {
  for (DIBPixelFormat format : {kFormat24, kFormatGrey8}) {
    CDIBHandle source = MakeGrainy(format);
    ExpectToStopAtAnyCall([&](const Progress& progress) {
      CPyramidNLMDenoiseParams params({.m_fLuma = 0.5F, .m_fColor = 0.5F, .m_nShowLumaDetail = 1});
      params.ReportTo(progress);
      return CPyramidNLMDenoise().Run(source, &params);
    });
  }
}

// Documents may hold anything.
TEST_F(PyramidNLMDenoise, WildSettingsMakeNoSpecks) {
  constexpr float kNone = std::numeric_limits<float>::quiet_NaN(), kHuge = 1e30F;
  const PyramidNLMDenoiseFields rows[] = {
      {.m_fLuma = kNone, .m_fColor = kNone},
      {.m_fLuma = kHuge, .m_fColor = kHuge},
      {.m_fLuma = 1, .m_fLumaStrength = -9, .m_fColor = 1, .m_fColorStrength = -9},
      {.m_fScale = kNone, .m_fLuma = 1, .m_fLumaStrength = kNone, .m_fColor = 1, .m_fColorStrength = kHuge},
      {.m_fScale = -1, .m_fLuma = -1, .m_fColor = -1},
  };
  for (DIBPixelFormat format : {kFormat24, kFormatGrey8}) {
    for (auto& fields : rows) {
      CDIBHandle result = Denoise(MakeGrainy(format), fields);
      ASSERT_TRUE(result);
      result = ConvertDIBToFormat(result, kFormat24);
      for (int y = 0; y < 70; ++y) {
        for (int x = 0; x < 90; ++x) {
          int green = PixelRow<Bgr24>(*result, y)[x].green;
          // Green in the source lies between 48 and 192, so a few levels of play are allowed,
          // while a black or white speck fails. The pointer difference is the index of the row.
          ASSERT_TRUE(green > 45 && green < 205) << &fields - rows << ": " << green;
        }
      }
    }
  }
}

TEST(CompandedYCbCr, PixelsComeBack) {
  const CCompandedYCbCr companded;
  constexpr int kCount = 5000;  // more than the dither has values
  std::vector<Bgr24> pixels(kCount), result(kCount);
  std::vector<Rgba64> wide(kCount), wideResult(kCount);
  RandomSequence random(7);
  auto byte = [&] { return static_cast<BYTE>(random.Next()); };
  // The shift leaves the lowest bit at 0; a second draw fills it.
  auto word = [&] { return static_cast<WORD>(random.Next() << 1 | (random.Next() & 1)); };
  for (Bgr24& pixel : pixels) pixel = {byte(), byte(), byte()};
  for (Rgba64& pixel : wide) pixel = {word(), word(), word(), word()};
  pixels[0] = {}, pixels[1] = {255, 255, 255}, wide[0] = {}, wide[1] = {65535, 65535, 65535, 5};

  std::vector<WORD> luma(kCount), cb(kCount), cr(kCount);
  companded.SplitRow(pixels.data(), luma.data(), cb.data(), cr.data(), kCount);
  // Black and white from 8 bits sit half a level, about 128, inside the ends of the range; without
  // colour cb and cr are at the middle, 32768.
  EXPECT_EQ(luma[0], 127);
  EXPECT_EQ(luma[1], 65407);
  EXPECT_EQ(cb[1], 32768);
  EXPECT_EQ(cr[0], 32768);
  companded.MergeRow(luma.data(), cb.data(), cr.data(), result.data(), kCount, 9);
  int raised = 0;
  for (int i = 0; i < kCount; ++i) {
    // Dither may raise a channel by one but must not lower it. A 255 has to stay, since one more
    // would wrap to 0.
    int more = result[i].green - pixels[i].green;
    ASSERT_TRUE(more == 0 || more == 1) << i;
    ASSERT_TRUE(result[i].red - pixels[i].red == 0 || result[i].red - pixels[i].red == 1) << i;
    ASSERT_TRUE(result[i].blue - pixels[i].blue == 0 || result[i].blue - pixels[i].blue == 1) << i;
    raised += more;
  }
  EXPECT_NEAR(raised, kCount / 2, kCount / 10);

  companded.SplitRow(wide.data(), luma.data(), cb.data(), cr.data(), kCount);
  // From 16 bits the whole range is used, without that half level.
  EXPECT_EQ(luma[0], 0);
  EXPECT_EQ(luma[1], 65535);
  // The planes hold no alpha, so the source row is passed along to supply it.
  companded.MergeRow(luma.data(), cb.data(), cr.data(), wide.data(), wideResult.data(), kCount);
  for (int i = 0; i < kCount; ++i) {
    // The planes are rounded to words, so 16 bit channels come back only roughly, here within 80
    // of 65535.
    ASSERT_NEAR(wideResult[i].red, wide[i].red, 80) << i;
    ASSERT_NEAR(wideResult[i].green, wide[i].green, 80) << i;
    ASSERT_NEAR(wideResult[i].blue, wide[i].blue, 80) << i;
    ASSERT_EQ(wideResult[i].alpha, wide[i].alpha) << i;
  }
}

}  // namespace
