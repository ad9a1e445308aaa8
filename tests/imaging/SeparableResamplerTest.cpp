#include "imaging/scaling/SeparableResampler.h"

#include <algorithm>
#include <cmath>

#include "ImagingTest.h"
#include "filters/geometry/Resample.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FlipRotate.h"
#include "imaging/scaling/SimdTables.h"

namespace {

struct SeparableResampler : ImagingTest {};

CDIBHandle Scale(const CDIBHandle& source, SIZE size, double sharpness = 1, bool hueAdaptive = false) {
  CDIBHandle output = NewDIB({.width = size.cx, .height = size.cy, .bits = source->GetBitCount()});
  return ResampleSeparableSIMD(*source, *output, sharpness, hueAdaptive) ? output : CDIBHandle();
}

// The largest difference between two images of a format, in levels of 8 bits.
int Difference(const CDIBHandle& a, const CDIBHandle& b) {
  int most = 0, bytes = a->Is16BitPerChannel() ? 2 : 1,
      values = a->GetWidth() * a->GetBytesPerPixel() / bytes;
  for (int y = 0; y < a->GetHeight(); ++y) {
    for (int i = 0; i < values; ++i) {
      auto level = [&](const CDIBHandle& image) { return image->GetRow(y)[i * bytes + bytes - 1]; };
      most = std::max(most, std::abs(level(a) - level(b)));
    }
  }
  return most;
}

// A disc and a frame, on a pixel grid of any fineness. Each pixel is the average of what lies in it.
CDIBHandle Draw(int size, int bits) {
  CDIBHandle image = NewDIB({.width = size, .height = size * 3 / 4, .bits = bits});
  for (int y = 0; y < image->GetHeight(); ++y) {
    for (int x = 0; x < size; ++x) {
      int hits = 0;
      for (int i = 0; i < 64; ++i) {
        double u = (x + (i % 8 + 0.5) / 8) / size, v = (y + (i / 8 + 0.5) / 8) / size;
        hits += std::hypot(u - 0.45, v - 0.4) < 0.25 || std::abs(u - 0.9) < 0.04;
      }
      WithPixels<Bgr24, Rgba64>(*image, [&]<class Pixel>() {
        const int unit = kFull<Pixel> / 255;
        Pixel& pixel = PixelRow<Pixel>(*image, y)[x];
        std::memset(&pixel, 255, sizeof(pixel));
        pixel.red = (40 + hits * 2) * unit, pixel.green = (200 - hits * 2) * unit, pixel.blue = 90 * unit;
        return true;
      });
    }
  }
  return image;
}

double AverageError(const CDIBHandle& image, const CDIBHandle& ideal) {
  double sum = 0;
  for (int y = 0; y < ideal->GetHeight(); ++y)
    for (int x = 0; x < ideal->GetWidth(); ++x)
      sum += std::abs(PixelRow<Bgr24>(*image, y)[x].red - PixelRow<Bgr24>(*ideal, y)[x].red);
  return sum / ideal->GetHeight() / ideal->GetWidth();
}

TEST_F(SeparableResampler, EnlargedEdgesComeCloserThanWithAKernel) {
  CDIBHandle source = Draw(60, 24), ideal = Draw(180, 24);
  CResampleParams params({.width = 180, .height = 135, .method = kResampleSeparable});
  CDIBHandle separable = CResample().Run(source, &params);
  params.method = kResampleLanczos3;
  EXPECT_LT(AverageError(separable, ideal), 0.8 * AverageError(CResample().Run(source, &params), ideal));
}

// Whatever is mixed up between columns and rows, or left and right, shows in a turned picture.
TEST_F(SeparableResampler, TurnedPicturesComeOutTurned) {
  for (int bits : {24, 64}) {
    CDIBHandle source = Draw(60, bits);
    for (SIZE size : {SIZE{180, 135}, SIZE{77, 51}, SIZE{50, 60}}) {
      CDIBHandle upright = Scale(source, size);
      for (int angle : {90, 180}) {
        SIZE turned = angle == 90 ? SIZE{size.cy, size.cx} : size;
        CDIBHandle result = Scale(RotateDIBRightAngle(source, angle), turned);
        EXPECT_LE(Difference(result, RotateDIBRightAngle(upright, angle)), 1)
            << bits << " bits, " << size.cx << " x " << size.cy << ", " << angle << " degrees";
      }
    }
  }
}

// Also where one side shrinks while the other grows. Opaque stays opaque.
TEST_F(SeparableResampler, EvenPicturesStayEven) {
  for (int bits : {24, 64}) {
    CDIBHandle white = NewDIB({.width = 100, .height = 90, .bits = bits});
    for (int y = 0; y < 90; ++y) std::memset(white->GetRow(y), 255, white->GetStride());
    for (SIZE size : {SIZE{300, 20}, {20, 300}, {300, 200}, {70, 70}, {50, 40}, {8, 8}, {100, 91}}) {
      for (double sharpness : {0.0, 1.0, 1.5}) {
        CDIBHandle result = Scale(white, size, sharpness);
        ASSERT_TRUE(result);
        CDIBHandle even = NewDIB({.width = size.cx, .height = size.cy, .bits = bits});
        for (int y = 0; y < size.cy; ++y) std::memset(even->GetRow(y), 255, even->GetStride());
        EXPECT_LE(Difference(result, even), 1)
            << bits << ": " << size.cx << " x " << size.cy << ", " << sharpness;
        if (bits == 24) continue;
        for (int y = 0; y < size.cy; ++y)
          for (int x = 0; x < size.cx; ++x) ASSERT_EQ(PixelRow<Rgba64>(*result, y)[x].alpha, 65535);
      }
    }
  }
}

// Strong reductions weigh a wide neighbourhood evenly: a slope stays one.
TEST_F(SeparableResampler, ReducedSlopesStay) {
  CDIBHandle source = NewDIB({.width = 120, .height = 120});
  for (int y = 0; y < 120; ++y)
    for (int x = 0; x < 120; ++x)
      PixelRow<Bgr24>(*source, y)[x] = {static_cast<BYTE>(2 * x), 0, static_cast<BYTE>(2 * y)};
  for (int size : {60, 40, 24}) {
    CDIBHandle result = Scale(source, {size, size});
    for (int i = 5; i < size - 5; ++i) {
      Bgr24 pixel = PixelRow<Bgr24>(*result, i)[size - 1 - i];
      EXPECT_NEAR(pixel.blue, 240 * (size - 1 - i) / size, 1) << size;
      EXPECT_NEAR(pixel.red, 240 * i / size, 1) << size;
    }
  }
}

// Small steps between two tones of skin are left as the first pass has them; between greens they are edges.
TEST_F(SeparableResampler, SkinStaysSofter) {
  struct {
    const char* name;
    Bgr24 tone;
    bool isSofter;
  } rows[] = {{"skin", {100, 140, 210}, true}, {"grass", {60, 160, 90}, false}};
  for (auto& r : rows) {
    CDIBHandle source = NewDIB({.width = 20, .height = 20});
    for (int y = 0; y < 20; ++y) {
      for (int x = 0; x < 20; ++x) {
        BYTE step = x / 3 % 2 * 14;
        PixelRow<Bgr24>(*source, y)[x] = {r.tone.blue, static_cast<BYTE>(r.tone.green + step), r.tone.red};
      }
    }
    bool differs = !SamePixels(Scale(source, {60, 60}, 1, false), Scale(source, {60, 60}, 1, true));
    EXPECT_EQ(differs, r.isSofter) << r.name;
  }
}

TEST_F(SeparableResampler, RefusesWhatItCannotFill) {
  CDIBHandle image = MakePattern({.width = 20, .height = 20});
  struct {
    const char* name;
    CDIBHandle source;
    SIZE size;
    double sharpness;
  } rows[] = {{"the same size", image, {20, 20}, 1},
              {"a small result", image, {7, 100}, 1},
              {"a small source", MakePattern({.width = 7, .height = 100}), {20, 20}, 1},
              {"too sharp", image, {30, 30}, 1.6},
              {"too soft", image, {30, 30}, -0.1},
              {"no number", image, {30, 30}, std::nan("")},
              {"32 bits", MakePattern({.width = 20, .height = 20, .bits = 32}), {30, 30}, 1}};
  for (auto& r : rows) EXPECT_FALSE(Scale(r.source, r.size, r.sharpness)) << r.name;
  EXPECT_FALSE(ResampleSeparableSIMD(*image, *NewDIB({.width = 30, .height = 30, .bits = 64}), 1, false));

  // The filter has another way for small ones.
  CResampleParams params({.width = 20, .height = 20, .method = kResampleSeparable});
  EXPECT_TRUE(CResample().Run(rows[2].source, &params));
}

TEST_F(SeparableResampler, TellsOfEachRowAndStopsWhenAsked) {
  struct Ear {
    std::vector<int> heard;
    int total = 0;
    size_t patience = 1000;
  };
  auto listen = [](void* context, int32_t done, int32_t total) -> int32_t {
    Ear& ear = *static_cast<Ear*>(context);
    ear.heard.push_back(done), ear.total = total;
    return ear.heard.size() < ear.patience;
  };
  CDIBHandle image = MakePattern({.width = 40, .height = 40}), result;
  Ear ear;
  EXPECT_EQ(ResampleDIBSIMD(&result, image, {50, 50}, 1, false, {listen, &ear}), kResampleSIMDDone);
  ASSERT_EQ(ear.heard.size(), 100u);
  EXPECT_TRUE(std::ranges::is_sorted(ear.heard));
  EXPECT_EQ(ear.heard[49], 49);
  EXPECT_EQ(ear.heard[50], 54);
  EXPECT_EQ(ear.heard[99], ear.total);
  EXPECT_TRUE(SamePixels(result, Scale(image, {50, 50})));
  for (size_t patience : {10, 60}) {
    ear = {.patience = patience};
    EXPECT_EQ(ResampleDIBSIMD(&result, image, {50, 50}, 1, false, {listen, &ear}), kResampleSIMDRefused);
    EXPECT_EQ(ear.heard.size(), patience);
    EXPECT_FALSE(result);
  }
  EXPECT_EQ(ResampleDIBSIMD(&result, image, {30000, 30000}, 1, false), kResampleSIMDNoMemory);
}

TEST_F(SeparableResampler, SumsNeedNoRoot) {
  for (float a : {0.0f, 0.3f, -3.0f, 700.0f})
    for (float b : {0.0f, 4.0f, -0.5f, 65535.0f})
      EXPECT_NEAR(PythagoreanSum(a, b), std::hypot(a, b), std::hypot(a, b) * 0.006);
}

}  // namespace
