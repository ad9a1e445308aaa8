/*
 * Checks the correction of lens distortion against a second, plain form of the formula in the DNG
 * format. The first test lets brightness stand for a coordinate, so that each corrected pixel
 * tells where it came from. The second corrects only parts of a picture, each from the source area
 * calculated for it, and wants the same pixels as from the whole.
 */
#include "develop/corrections/DNGLensCorrection.h"

#include <cmath>

#include "filters/geometry/Crop.h"
#include "imaging/core/Pixels.h"
#include "tests/filters/FilterTest.h"

namespace {

using DNGLensCorrection = ImagingTest;
using Warp = dng_warp_params_rectilinear;

const struct {
  const char* name;
  Warp warp;
} kWarps[] = {
    {"barrel", {.planes = {{{.radial = {0.97, 0.06, -0.02, 0.01}}}}}},
    {"pincushion", {.planes = {{{.radial = {1.02, -0.05, 0, 0}}}}}},
    {"tangential", {.planes = {{{.tangential = {0.02, -0.03}}}}}},
    {"all terms, centre off the middle",
     {.planes = {{{.radial = {0.98, 0.05, 0, 0}, .tangential = {0.01, 0.02}}}},
      .centerV = 0.35,
      .centerH = 0.6}},
    {"three planes",
     {.planeCount = 3,
      .planes = {{{.radial = {0.99, 0.03, 0, 0}, .tangential = {0.01, 0}},
                  {.radial = {1, 0.02, 0, 0}, .tangential = {0, 0.02}},
                  {.radial = {1.01, 0, 0, 0}}}},
      .centerV = 0.7}},
};

// Where the file format says that a pixel comes from; all count from the upper left corner.
DoublePoint FindSource(const Warp& warp, int plane, SIZE size, int x, int y) {
  // Lengths are measured in units of the distance from the centre to the farthest corner, so r2
  // reaches 1 just there. For "barrel" the ratio at that corner is 0.97 + 0.06 - 0.02 + 0.01 =
  // 1.02: the pixel would come from 2 % farther out, beyond the picture.
  const double centreX = warp.centerH * size.cx, centreY = warp.centerV * size.cy;
  const double radius =
      std::hypot(std::max(centreX, size.cx - centreX), std::max(centreY, size.cy - centreY));
  // A single plane holds for all three channels.
  const auto& terms = warp.planes[warp.planeCount > 1 ? plane : 0];
  const double h = (x - centreX) / radius, v = (y - centreY) / radius, r2 = h * h + v * v;
  const double ratio =
      terms.radial[0] + terms.radial[1] * r2 + terms.radial[2] * r2 * r2 + terms.radial[3] * r2 * r2 * r2;
  const double t0 = terms.tangential[0], t1 = terms.tangential[1];
  return {centreX + radius * (ratio * h + t0 * 2 * h * v + t1 * (r2 + 2 * h * h)),
          centreY + radius * (ratio * v + t1 * 2 * h * v + t0 * (r2 + 2 * v * v))};
}

TEST_F(DNGLensCorrection, PixelsComeFromWhereTheFormatSays) {
  const SIZE size = {301, 200};
  constexpr int kStep = 200;
  for (bool isAcross : {true, false}) {
    // Brighter by a step for each column, or for each row.
    CDIBHandle ramp = NewDIB({.width = size.cx, .height = size.cy, .bits = 64});
    for (int y = 0; y < size.cy; ++y) {
      for (int x = 0; x < size.cx; ++x) {
        // The highest level is 200 * 300 = 60000, which still fits into 16 bits.
        auto light = static_cast<uint16_t>(kStep * (isAcross ? x : y));
        // Row 0 is the lowest one in memory, while the formula counts from the top.
        PixelRow<Rgba64>(*ramp, size.cy - 1 - y)[x] = {light, light, light, 65535};
      }
    }
    for (auto& [name, warp] : kWarps) {
      CDIBHandle straight = Make<CDNGLensCorrection>(ramp, {.m_WarpParams = warp});
      ASSERT_TRUE(straight) << name;
      for (int y = 0; y < size.cy; y += 13) {
        for (int x = 0; x < size.cx; x += 17) {
          const Rgba64& pixel = PixelRow<Rgba64>(*straight, size.cy - 1 - y)[x];
          EXPECT_EQ(pixel.alpha, 65535);
          const int channels[] = {pixel.red, pixel.green, pixel.blue};
          // The margin is the smallest distance of the three sources from a rim, negative when one
          // of them lies outside. It begins with a value larger than any such distance.
          double places[3], margin = size.cx;
          for (int c = 0; c < 3; ++c) {
            const DoublePoint from = FindSource(warp, c, size, x, y);
            places[c] = isAcross ? from.x : from.y;
            margin = std::min({margin, from.x, from.y, size.cx - 1 - from.x, size.cy - 1 - from.y});
          }
          // Close to the rims it may be either.
          if (margin > -2 && margin < 3) continue;
          for (int c = 0; c < 3; ++c) {
            // Outside, all channels are black, even if only one plane has left the picture.
            // Inside, the place may be wrong by a quarter of a pixel, which is 50 levels.
            EXPECT_NEAR(channels[c], margin < 0 ? 0 : kStep * places[c], 0.25 * kStep)
                << name << ", " << x << ", " << y;
          }
        }
      }
    }
  }
}

TEST_F(DNGLensCorrection, PartsEqualTheWhole) {
  const RECT parts[] = {{0, 0, 40, 30}, {100, 60, 101, 61}, {250, 150, 301, 200}, {130, 0, 180, 200}};
  for (int bits : {24, 64}) {
    CDIBHandle picture = MakePattern({.width = 301, .height = 200, .bits = bits});
    const int height = picture->GetHeight();
    for (auto& [name, warp] : kWarps) {
      CDIBHandle whole = Make<CDNGLensCorrection>(picture, {.m_WarpParams = warp});
      for (const RECT& part : parts) {
        // The full size has to be known before the source area is calculated, because centre and
        // radius of the warp refer to the whole picture and not to the part that is handed in.
        CDNGLensCorrectionParams params({.m_WarpParams = warp, .m_sizeFull = picture->GetSize()});
        const RECT from = params.m_rcSource = CDNGLensCorrection::CalcSourceRect(part, params);
        CDIBHandle straight = CDNGLensCorrection().Run(Make<CCrop>(picture, {.m_rcCrop = from}), &params);
        // Moves the part into the coordinates of the cropped picture. If the source area began at
        // 98, 57, the part at 100, 60 would be found at 2, 3.
        const RECT inside = {part.left - from.left, part.top - from.top, part.right - from.left,
                             part.bottom - from.top};
        EXPECT_TRUE(
            SamePixels(Make<CCrop>(straight, {.m_rcCrop = inside}), Make<CCrop>(whole, {.m_rcCrop = part})))
            << name << ", " << bits << " bits, from " << part.left << ", " << part.top << " of " << height;
      }
    }
  }
  // An empty part needs no source and comes back unchanged.
  const RECT nothing = {20, 30, 20, 30};
  EXPECT_EQ(CDNGLensCorrection::CalcSourceRect(nothing, CDNGLensCorrectionParams()), nothing);
}

}  // namespace
