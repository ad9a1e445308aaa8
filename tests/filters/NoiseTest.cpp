#include <cmath>
#include <limits>
#include <thread>

#include "filters/artistic/AddNoise.h"
#include "filters/artistic/Clouds.h"
#include "filters/artistic/Old.h"
#include "filters/artistic/PerlinNoise.h"
#include "imaging/compositing/BlendModes.h"
#include "imaging/core/Pixels.h"
#include "tests/filters/FilterTest.h"

namespace {

class NoiseTest : public ImagingTest {};

CDIBHandle MakeFlat(SIZE size, Bgr24 color) {
  CDIBHandle flat = NewDIB({.width = size.cx, .height = size.cy});
  for (int y = 0; y < size.cy; ++y) std::fill_n(PixelRow<Bgr24>(*flat, y), size.cx, color);
  return flat;
}

// ---- noise ----

TEST_F(NoiseTest, SoManyPixelsGetSoMuch) {
  constexpr Bgr24 kPixel = {100, 110, 120};
  constexpr COLORREF kKey = RGB(120, 110, 100);
  struct {
    const char* name;
    AddNoiseFields fields;
    double share;  // of the pixels, which change
    int lowest, highest;
    bool isGrey = false;
  } rows[] = {
      {"by default", {}, 0.098, 0, 255, true},
      {"few levels", {.m_nDensity = 1000, .m_nAmplitude = 10}, 0.97, 110, 130, true},
      {"most of all", {.m_nDensity = 5000, .m_nAmplitude = 1, .m_bMonochrome = false}, 0.855, 99, 121},
      {"tinted",
       {.m_nDensity = 1000, .m_nAmplitude = 0, .m_bTint = true, .m_bMonochrome = false, .m_clrTint = 0x30},
       0.97,
       99,
       168},
      {"at the key", {.m_bUseKeyColor = true, .m_clrKey = kKey}, 0.098, 0, 255, true},
      {"beside the key", {.m_bUseKeyColor = true, .m_clrKey = kKey + 16}, 0.052, 0, 255, true},
      {"far from the key", {.m_bUseKeyColor = true, .m_clrKey = kKey + 40}, 0, 0, 255},
  };
  CDIBHandle source = MakeFlat({300, 200}, kPixel);
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    CAddNoiseParams params(row.fields);
    params.m_bAllowThreads = false;  // the noise begins anew in each strip
    CDIBHandle result = CAddNoise().Run(source, &params);
    int changed = 0, lowest = 255, highest = 0;
    for (int y = 0; y < 200; ++y) {
      for (int x = 0; x < 300; ++x) {
        Bgr24 pixel = PixelRow<Bgr24>(*result, y)[x];
        if (pixel == kPixel) continue;
        ++changed;
        lowest = std::min<int>({lowest, pixel.blue, pixel.green, pixel.red});
        highest = std::max<int>({highest, pixel.blue, pixel.green, pixel.red});
        EXPECT_TRUE(!row.isGrey || (pixel.blue == pixel.green && pixel.green == pixel.red));
      }
    }
    EXPECT_NEAR(changed / 60000.0, row.share, 0.01);
    if (changed == 0) continue;
    EXPECT_EQ(lowest, row.lowest);
    EXPECT_EQ(highest, row.highest);
  }
}

TEST_F(NoiseTest, OneSeedGivesOnePictureWhateverElseRuns) {
  CDIBHandle source = MakePattern({.width = 90, .height = 70});
  auto make = [&](int seed) { return Make<CAddNoise>(source, {.m_nSeed = seed}); };
  CDIBHandle first = make(1), last = make(999);
  EXPECT_FALSE(SamePixels(first, last));
  EXPECT_TRUE(SamePixels(first, make(0)));
  EXPECT_TRUE(SamePixels(last, make(5000)));
  std::thread other([&] {
    for (int i = 0; i < 20; ++i) EXPECT_TRUE(SamePixels(last, make(999)));
  });
  for (int i = 0; i < 20; ++i) EXPECT_TRUE(SamePixels(first, make(1)));
  other.join();
}

// ---- clouds ----

// Point by point, with a border that the table would have.
struct PlainNoise {
  PerlinSettings settings;
  int border = 2 - static_cast<int>(-1.0 / settings.frequency);

  float Smooth(int x, int y) const {
    auto at = [&](int dx, int dy) {
      return CPerlinNoise2D::LatticeNoise(static_cast<uint32_t>(x + dx), static_cast<uint32_t>(y + dy));
    };
    return at(0, 0) * 0.25F + (at(-1, 0) + at(1, 0) + at(0, -1) + at(0, 1)) * 0.125F +
           (at(-1, -1) + at(1, -1) + at(-1, 1) + at(1, 1)) * 0.0625F;
  }
  float Interpolate(float x, float y) const {
    int left = static_cast<int>(x), low = static_cast<int>(y);
    auto weigh = [](float part) { return (1 - std::cos(part * double{3.1415927F})) * 0.5; };
    double across = weigh(x - static_cast<float>(left)), up = weigh(y - static_cast<float>(low));
    left += border, low += border;
    return static_cast<float>((Smooth(left, low) * (1 - across) + Smooth(left + 1, low) * across) * (1 - up) +
                              (Smooth(left, low + 1) * (1 - across) + Smooth(left + 1, low + 1) * across) *
                                  up);
  }
  float Get(int column, int row) const {
    float sum = 0, amplitude = 1;
    for (int i = 0; i < settings.octaves; ++i) {
      float frequency = static_cast<float>(std::pow(i + 1, 2)) * settings.frequency;
      if (frequency > 15) break;
      amplitude *= settings.persistence;
      float x = frequency * static_cast<float>(column), y = frequency * static_cast<float>(row);
      if (x > 0 && x < static_cast<float>(settings.width) && y > 0 && y < static_cast<float>(settings.height))
        sum += amplitude * Interpolate(x, y);
    }
    return sum;
  }
};

TEST_F(NoiseTest, AllOctavesShareOneLattice) {
  EXPECT_NEAR(CPerlinNoise2D::LatticeNoise(0, 0), -0.2818, 0.0001);
  const PerlinSettings rows[] = {{61, 47, 10, 0.014F, 0.54F}, {47, 61, 4, 0.3F, 80}, {30, 20, 3, 5, 0.5F},
                                 {40, 30, 6, 1, 0.5F},        {1, 1, 4, 0.1F, 1},    {30, 20, 9, 33, 0.5F}};
  for (const PerlinSettings& settings : rows) {
    CPerlinNoise2D noise;
    ASSERT_TRUE(noise.Init(settings));
    std::vector<float> row(settings.width);
    for (int y = 0; y < settings.height; ++y) {
      noise.GetNoiseRow(y, row.data());
      for (int x = 0; x < settings.width; ++x)
        ASSERT_EQ(row[x], PlainNoise{settings}.Get(x, y)) << settings.frequency << " at " << x << ", " << y;
    }
  }
}

TEST_F(NoiseTest, CloudsTakeAnyFrequencyAboveNothing) {
  CDIBHandle source = MakePattern({.width = 20, .height = 10});
  for (double frequency : {0.0, -1.0, std::nan("")})
    EXPECT_FALSE(Make<CClouds>(source, {.m_dFrequency = frequency})) << frequency;
  for (double frequency : {1e-30, 1e-9, 1e9, std::numeric_limits<double>::infinity()})
    EXPECT_TRUE(Make<CClouds>(source, {.m_nOctaves = INT_MAX, .m_dFrequency = frequency})) << frequency;
}

TEST_F(NoiseTest, CloudsCoverTheSkyAboveTheirLevel) {
  // Without an octave all of it is at level 127.
  struct {
    int cover;
    double sharpness;
    int grey;
  } rows[] = {{27, 0.99, 161}, {126, 0.5, 127},     {127, 0.5, 0},       {20, 99, 0},
              {126, -1, 255},  {-1000, 0.999, 172}, {INT_MIN, 0.5, 255}, {INT_MAX, 0.5, 0}};
  CDIBHandle source = MakePattern({.width = 5, .height = 4});
  for (auto& row : rows) {
    CDIBHandle clouds = Make<CClouds>(source, {.m_nCover = row.cover, .m_dSharpness = row.sharpness});
    auto grey = static_cast<BYTE>(row.grey);
    EXPECT_TRUE(SamePixels(clouds, MakeFlat({5, 4}, {grey, grey, grey})))
        << row.cover << ", " << row.sharpness;
  }
}

// ---- old photos ----

TEST_F(NoiseTest, OldPhotosLieOnTheirPaper) {
  SIZE size = {50, 40};
  CDIBHandle source = MakePattern({.width = size.cx, .height = size.cy});
  CDIBHandle paper = Make<COld>(source, {.m_nAmount = 255});
  EXPECT_TRUE(SamePixels(paper, Make<COld>(MakeFlat(size, {1, 2, 3}), {.m_nAmount = 1000})))
      << "the paper alone";
  struct {
    int amount, opacity;
  } rows[] = {{180, 75}, {0, 255}, {-50, 255}};
  for (auto& row : rows) {
    CDIBHandle old = Make<COld>(source, {.m_nAmount = row.amount}), expected = factory->CopyDIB(paper);
    for (int y = 0; y < size.cy; ++y) {
      for (int x = 0; x < size.cx; ++x)
        BlendPixelRGB8(expected->GetRow(y) + 3 * x, source->GetRow(y) + 3 * x, row.opacity,
                       BlendMode::Luminosity);
    }
    EXPECT_TRUE(SamePixels(old, expected)) << row.amount;
  }
}

}  // namespace
