#include "filters/blur/PyramidNoiseRemoval.h"

#include <cmath>

#include "filters/blur/HybridMedian.h"
#include "filters/blur/LaplacianPyramid.h"
#include "filters/blur/PyramidLevels.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

constexpr SIZE kSize = {70, 50};

class PyramidNoiseRemoval : public ImagingTest {
 protected:
  // As it is: a filter's own conversion would bring everything to 24 bits.
  static CDIBHandle Denoise(const CDIBHandle& source, const PyramidNoiseRemovalFields& fields,
                            bool inPlace = false) {
    CPyramidNoiseRemovalParams params(fields);
    params.m_bConvertFormat = false;
    params.m_bInPlace = inPlace;
    return CPyramidNoiseRemoval().Run(source, &params);
  }
  static CDIBHandle MakePicture(int format, SIZE size = kSize) {
    return MakePattern(MakeShape(format, size));
  }
};

TEST_F(PyramidNoiseRemoval, EndsWithAnyRadiusAndCount) {
  PyramidNoiseRemovalFields fields = {.m_dLumaScale = 1};
  fields.m_LumaLevels[3] = {.dBlend = 1, .dRangeWidth = 0.1, .nRadius = INT32_MAX, .nIterations = INT32_MAX};
  EXPECT_TRUE(Denoise(MakePicture(kFormatGrey8), fields));
}

TEST_F(PyramidNoiseRemoval, LevelsAreSmoothedFromCoarseToFine) {
  // What acts on the four levels: the factor of thresholds and widths, and which records take part.
  const struct {
    double strength, scale;
    int records[4];  // -1: none
  } rows[] = {{1, 1, {0, 1, 2, 3}}, {0.5, 2, {1, 2, 3, -1}}, {0.2, 1.6, {2, 3, -1, 3}}};
  for (int format : {kFormatGrey8, kFormatGrey16}) {
    for (auto& row : rows) {
      PyramidNoiseRemovalFields fields = {
          .m_dStrength = row.strength, .m_dLumaScale = 0.5, .m_dLumaBlend = 1};
      fields.m_LumaLevels = {{{0.8, 40, 0.5, 0, 0.1, 1, 2},
                              {0.7, 30, 0.25, 0, 0.2, 2, 1},
                              {0.6, 20, 0.3, 0, 0.3, 1, 3},
                              {0.5, 10, 0.2, 0, 0, 1, 1}}};
      CDIBHandle source = MakePicture(format), work = factory->CopyDIB(source),
                 other = NewDIB(source->GetShape());
      PyramidLevelSettings levels[4];
      for (int i = 0; i < 4; ++i) {
        if (row.records[i] >= 0) levels[i] = fields.m_LumaLevels[row.records[i]];
        levels[i].dThreshold = levels[i].dThreshold * 0.5 * row.scale;
        levels[i].dRangeWidth = levels[i].dRangeWidth * 0.5 * row.scale;
        levels[i].dMedianStrength = levels[i].dMedianStrength * row.scale;
      }
      HybridMedianBlend(*source, *work, levels[0].dMedianStrength);
      CLaplacianPyramid pyramid;
      ASSERT_TRUE(pyramid.Build(*work->GetInfoHeader(), work->GetBits(), 5));
      for (int i = 3; i >= 0; --i) {
        ShrinkBandPass(*pyramid.GetLevel(i), levels[i].dThreshold, levels[i].dBlend, Shrink::kBySquares);
        CDIBHandle level = pyramid.CollapseTopLevel();
        auto replace = [&](auto smooth) {
          CDIBHandle result = NewDIB(level->GetShape());
          smooth(*level, *result);
          level = result;
        };
        for (int k = 0; k < levels[i].nIterations; ++k) {
          if (k == 0 && i != 0)
            replace([&](auto& from, auto& to) { HybridMedianBlend(from, to, levels[i].dMedianStrength); });
          if (levels[i].dRangeWidth > 0) {
            replace([&](auto& from, auto& to) {
              RangeWeightedMean(from, to,
                                {.blend = levels[i].dBlend,
                                 .rangeWidth = levels[i].dRangeWidth,
                                 .radius = levels[i].nRadius});
            });
          }
        }
        pyramid.SetLevel(i, level);
      }
      CDIBHandle before = factory->CopyDIB(source), result = Denoise(source, fields);
      EXPECT_TRUE(SamePixels(result, pyramid.GetLevel(0))) << format << ", " << row.strength;
      EXPECT_TRUE(SamePixels(source, before)) << "the source has changed";
      EXPECT_TRUE(SamePixels(Denoise(source, fields, true), result)) << "in place";
    }
  }
}

TEST_F(PyramidNoiseRemoval, NoiseGoesAndThePictureStays) {
  for (int format : {kFormat24, kFormat64}) {
    // Two fields of colour with an edge, and grain of up to 20 levels.
    CDIBHandle source = NewDIB(MakeShape(format, kSize));
    bool isWide = format == kFormat64;
    unsigned random = 1;
    for (int y = 0; y < kSize.cy; ++y) {
      for (int x = 0; x < kSize.cx; ++x) {
        random = random * 1664525 + 1013904223;
        for (int i = 0; i < source->GetChannelCount(); ++i) {
          int level = (x < 35 ? 60 : 170) + 10 * i + static_cast<int>(random >> 16) % 41 - 20;
          if (isWide)
            reinterpret_cast<WORD*>(source->GetRow(y))[4 * x + i] = static_cast<WORD>(level * 257);
          else
            source->GetRow(y)[3 * x + i] = static_cast<BYTE>(level);
        }
      }
    }
    CDIBHandle result = Denoise(source, {.m_dLumaScale = 1, .m_dChromaScale = 1, .m_dLumaBlend = 1});
    ASSERT_TRUE(result);
    auto grain = [](const CDIBHandle& image, int channel, int left) {
      double sum = 0, squares = 0;
      for (int y = 5; y < 45; ++y) {
        for (int x = left; x < left + 20; ++x) {
          BYTE bgr[3];
          image->GetPixelColor(bgr, x, y);
          sum += bgr[channel], squares += bgr[channel] * bgr[channel];
        }
      }
      double mean = sum / 800;
      return std::pair(mean, std::sqrt(squares / 800 - mean * mean));
    };
    for (int channel = 0; channel < 3; ++channel) {
      for (int left : {5, 45}) {
        auto [oldMean, oldGrain] = grain(source, channel, left);
        auto [mean, newGrain] = grain(result, channel, left);
        EXPECT_NEAR(mean, oldMean, 2) << format;
        EXPECT_LT(newGrain, oldGrain / 2) << format;
      }
    }
    if (!isWide) continue;
    for (int x = 0; x < kSize.cx; ++x)
      ASSERT_EQ(PixelRow<Rgba64>(*result, 7)[x].alpha, PixelRow<Rgba64>(*source, 7)[x].alpha);
  }
}

TEST_F(PyramidNoiseRemoval, WithNothingToDoTheSourceComesBack) {
  CDIBHandle source = MakePicture(kFormat24);
  EXPECT_EQ(Denoise(source, {.m_dStrength = 0.12}), source);
  EXPECT_EQ(Denoise(source, {.m_dStrength = NAN}), source);
  EXPECT_EQ(Denoise(MakePicture(kFormatGrey8), {.m_dLumaBlend = 0})->GetBitCount(), 8);
  EXPECT_FALSE(Denoise(MakePicture(kFormat24, {40, 8}), {.m_dLumaScale = 1})) << "too low for the levels";
  // By default only the luma's medians act.
  CDIBHandle grey = MakePicture(kFormatGrey8), expected = NewDIB(grey->GetShape());
  HybridMedianBlend(*grey, *expected, 0.5);
  CDIBHandle result = Denoise(grey, {});
  for (int y = 0; y < kSize.cy; ++y) {
    for (int x = 0; x < kSize.cx; ++x) {
      // The pyramid cuts off its hardest edges.
      ASSERT_NEAR(result->GetRow(y)[x], expected->GetRow(y)[x], 90) << x << ", " << y;
    }
  }
}

}  // namespace
