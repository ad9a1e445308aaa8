// Filters that make drawings of a picture's edges.
#include <cmath>

#include "filters/edges/CrayonDrawing.h"
#include "filters/edges/Crosshatch.h"
#include "filters/edges/Emboss.h"
#include "filters/edges/GlowingEdges.h"
#include "filters/edges/Sobel.h"
#include "imaging/compositing/BlendModes.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class EdgeDrawings : public ImagingTest {
 protected:
  // Three different channels, so that a filter that mixes them up or turns them grey is noticed.
  static CDIBHandle MakeFlat(SIZE size) {
    CDIBHandle flat = NewDIB(MakeShape(kFormat24, size));
    for (int y = 0; y < size.cy; ++y) std::fill_n(PixelRow<Bgr24>(*flat, y), size.cx, Bgr24{30, 100, 200});
    return flat;
  }
};

TEST_F(EdgeDrawings, WhatIsFlatHasNoEdges) {
  auto count = [](const CDIBHandle& image, Bgr24 color) {
    int equal = 0;
    for (int y = 0; y < image->GetHeight(); ++y)
      equal += std::count(PixelRow<Bgr24>(*image, y), PixelRow<Bgr24>(*image, y) + image->GetWidth(), color);
    return equal;
  };
  // 9 x 5 tries the same on a picture of very few rows.
  for (SIZE size : {SIZE{20, 30}, SIZE{9, 5}}) {
    CDIBHandle flat = MakeFlat(size);
    int all = size.cx * size.cy;
    EXPECT_TRUE(SamePixels(CCrosshatch().Run(flat), flat));
    EXPECT_TRUE(SamePixels(CGlowingEdges().Run(flat), flat));
    EXPECT_EQ(count(CCrayonDrawing().Run(flat), {255, 255, 255}), all);
    // Level ground gets only the upright part of the light. 66 is what an elevation of 15 degrees
    // gives: 255.9 * sin(15) = 66.2, cut down.
    EXPECT_EQ(count(CEmboss().Run(flat), {66, 66, 66}), all);
  }
}

TEST_F(EdgeDrawings, LowPicturesAreHatchedWholeOnManyProcessors) {
  // Claims 16 threads whatever the machine has. At 20 rows that leaves hardly more than one for
  // each, and 31 and 32 lie on either side of two rows each. The hatching must not show where the
  // strips meet.
  struct Many : CCrosshatch {
    int GetThreadCount() const override { return 16; }
  };
  for (int height : {20, 31, 32, 50}) {
    CDIBHandle source = MakePattern({.width = 30, .height = height});
    CDIBHandle result = Many().Run(source);
    ASSERT_TRUE(result) << height;
    EXPECT_TRUE(SamePixels(result, CCrosshatch().Run(source))) << height;
  }
}

TEST_F(EdgeDrawings, AReliefIsLitFromOneSide) {
  CDIBHandle source = MakePattern({.width = 40, .height = 23, .bits = 8});
  for (EmbossFields fields :
       {EmbossFields{}, EmbossFields{.m_nAzimuth = 130, .m_nElevation = 60, .m_nDepth = 1},
        EmbossFields{.m_nAzimuth = -40, .m_nElevation = -15, .m_nDepth = INT32_MAX}}) {
    double elevation = fields.m_nElevation * M_PI / 180, azimuth = fields.m_nAzimuth * M_PI / 180;
    // The light as a vector 255.9 long, so that the shade of a slope stays below 256 and fits a
    // byte. Depth divides the height: 1 gives 1530, and INT32_MAX gives 0, a relief of slopes
    // alone.
    int lightX = static_cast<int>(std::cos(azimuth) * std::cos(elevation) * 255.9),
        lightY = static_cast<int>(std::sin(azimuth) * std::cos(elevation) * 255.9),
        lightZ = static_cast<int>(std::sin(elevation) * 255.9), z = 1530 / fields.m_nDepth;
    CDIBHandle expected = NewDIB(source->GetShape());
    for (int y = 0; y < 23; ++y) {
      for (int x = 0; x < 40; ++x) {
        // The outermost pixels and the level ones keep this value. An elevation of -15 gives -66,
        // which wraps to 190 in a byte.
        expected->GetRow(y)[x] = static_cast<BYTE>(lightZ);
        if (x == 0 || y == 0 || x == 39 || y == 22) continue;
        auto at = [&](int dx, int dy) { return source->GetRow(y + dy)[x + dx]; };
        int dx = 0, dy = 0;
        // Left column minus right, and the row above minus the row below, over three neighbours
        // each.
        for (int i = -1; i <= 1; ++i) dx += at(-1, i) - at(1, i), dy += at(i, 1) - at(i, -1);
        // Also keeps the root below from being zero when z is 0.
        if (dx == 0 && dy == 0) continue;
        // Slopes turned away from the light are black, not negative.
        int shade = std::max(dx * lightX + dy * lightY + z * lightZ, 0);
        expected->GetRow(y)[x] = static_cast<BYTE>(shade / std::sqrt(dx * dx + dy * dy + z * z));
      }
    }
    CEmbossParams params(fields);
    // Without this the grey picture could be converted first, and the model reads its bytes as
    // they are.
    params.m_bConvertFormat = false;
    EXPECT_TRUE(SamePixels(CEmboss().Run(source, &params), expected)) << fields.m_nAzimuth;
  }
  CEmbossParams greyResult({.m_bConvertToSourceFormat = false});
  CDIBHandle color = MakePattern({.width = 40, .height = 23});
  EXPECT_EQ(CEmboss().Run(color, &greyResult)->GetPixelFormat(), kFormatGrey8);
}

TEST_F(EdgeDrawings, EdgesGlowByTheirSteepness) {
  // Steep and faint ones, of more than one block.
  CDIBHandle source = MakePattern({.width = 1100, .height = 9});
  // Blue and green are made even on the left, so only red has slopes there and the mean of an edge
  // stays at 85 or less.
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 500; ++x)
      PixelRow<Bgr24>(*source, y)[x].blue = PixelRow<Bgr24>(*source, y)[x].green = 90;
  CDIBHandle slopes = CSobel().Run(source);
  for (int intensity : {1, 500, 1000, 5000}) {
    CGlowingEdgesParams params({.m_nIntensity = intensity, .m_clrColor = 0x20C0F0});
    CDIBHandle expected = factory->CopyDIB(source);
    // Intensities above 1000 count as 1000, so the last two rounds expect the same picture.
    double shift = std::min(intensity, 1000) * 0.001 * 0.44999999999999996 - 0.7;
    for (int y = 0; y < 9; ++y) {
      for (int x = 0; x < 1100; ++x) {
        Bgr24 edge = PixelRow<Bgr24>(*slopes, y)[x], glow = {0x20, 0xC0, 0xF0};
        int mean = (edge.blue + edge.green + edge.red) / 3;
        // The cut to a whole number makes a threshold: from 1 on, 900 covers the pixel fully, and
        // below it only the mean counts. At intensity 1000 that happens from a mean of 16, at
        // intensity 1 from 130.
        int opacity = mean + 900 * static_cast<int>(2.4 * std::pow(100, mean / 255.0 + shift));
        BlendPixelRGB8(&PixelRow<Bgr24>(*expected, y)[x].blue, &glow.blue, std::min(opacity, 255),
                       BlendMode::Normal);
      }
    }
    EXPECT_TRUE(SamePixels(CGlowingEdges().Run(source, &params), expected)) << intensity;
  }
}

}  // namespace
