/*
 * Checks the drawing of one image over another by recomputing pixels with a plain formula or by
 * comparing bytes with known values. Most tests go through DrawOverlayDIB, which returns a new
 * image; the last one also calls IP_DrawOverlayImage, which writes into an image the caller
 * supplies. The cases cover position, tiling, opacity, a transparent key colour, grey palettes and
 * refusals.
 */
#include "imaging/processing/Overlay.h"

#include "ImagingTest.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

namespace {

struct Overlay : ImagingTest {};

// Places and sizes at which the picture is cut, tiled and missed, against the rule for a single pixel.
TEST_F(Overlay, LiesWhereItIsPut) {
  const CDIBHandle base = MakePattern({.width = 12, .height = 9}),
                   logo = MakePattern({.width = 5, .height = 4});
  struct {
    int x, y;
    bool tile;
    // Percent. The last row asks for 4000000000, which has to act like 100.
    unsigned opacity;
  } rows[] = {{0, 0, false, 100}, {3, 2, false, 50},  {-2, -3, false, 100}, {10, 7, false, 30},
              {50, 0, false, 9},  {-5, 0, false, 90}, {3, 3, true, 40},     {0, 0, false, 4000000000u}};
  for (auto& r : rows) {
    SCOPED_TRACE(r.x);
    OverlayParams params = {.opacity = r.opacity, .tile = r.tile, .x = r.x, .y = r.y};
    CDIBHandle result = DrawOverlayDIB(base, logo, params);
    ASSERT_TRUE(result);
    unsigned opacity = std::min(r.opacity, 100u);
    for (int y = 0; y < 9; ++y) {
      for (int x = 0; x < 12; ++x) {
        unsigned expected = PixelRow<Bgr24>(*base, y)[x].red;
        // A tiled overlay starts at the origin and ignores r.x and r.y, so the row {3, 3, true,
        // 40} still expects logo column 0 at x = 0. Untiled, the offset may push column or row
        // below 0 or past the logo, and the base then shows through unchanged.
        int column = r.tile ? x % 5 : x - r.x, row = r.tile ? y % 4 : y - r.y;
        if (column >= 0 && column < 5 && row >= 0 && row < 4)
          expected = ((100 - opacity) * expected + opacity * PixelRow<Bgr24>(*logo, row)[column].red) / 100;
        // The mix is one integer division that rounds down, and the comparison is exact. Base 101
        // under logo 50 at 50 percent gives 7550 / 100 = 75.
        ASSERT_EQ(PixelRow<Bgr24>(*result, y)[x].red, expected) << x << ", " << y;
      }
    }
  }
}

TEST_F(Overlay, ItsCornerCanBeTransparent) {
  for (int bits : {8, 24}) {
    CDIBHandle base = NewDIB({.width = 6, .height = 2, .bits = bits}),
               logo = NewDIB({.width = 3, .height = 2, .bits = bits});
    FillDIB(base, 0x404040, 0);
    FillDIB(logo, 0x808080, 0);
    // Only the first pixel of memory row 0 differs from the key colour 0x80. Tiled every 3
    // columns, it shows at x = 0 and 3, and the base's 0x40 remains everywhere else.
    std::memset(logo->GetRow(0), 0x20, bits / 8);
    OverlayParams params = {.tile = 1, .useKey = 1, .keyFromOverlay = 1};
    CDIBHandle result = DrawOverlayDIB(base, logo, params);
    for (int x = 0; x < 6; ++x) {
      EXPECT_EQ(result->GetRow(0)[x * bits / 8], x % 3 == 0 ? 0x20 : 0x40);
      EXPECT_EQ(result->GetRow(1)[x * bits / 8], 0x40);
    }
    // The key found in the overlay is handed back through params.
    EXPECT_EQ(params.keyRed, 0x80u);
  }
}

// Greys in an order of their own, and a coloured overlay: what counts is how bright they look.
TEST_F(Overlay, GreysMixByTheirBrightness) {
  CDIBHandle base = MakePattern({.width = 9, .height = 9, .bits = 8});
  for (int i = 0; i < 256; ++i) {
    // Index i shows the grey i ^ 255, so code that mixed indices instead of palette colours would
    // come out inverted.
    auto grey = static_cast<BYTE>(i ^ 255);
    base->GetPalette()[i] = {grey, grey, grey, 0};
  }
  RGBQUAD red = {0, 0, 255, 0};
  CDIBHandle overlay = NewDIB({.width = 4, .height = 9, .bits = 8, .colors = 1, .palette = &red});
  for (int y = 0; y < 9; ++y) std::memset(overlay->GetRow(y), 0, 4);
  OverlayParams params;
  CDIBHandle result = DrawOverlayDIB(base, overlay, params);
  ASSERT_TRUE(result);
  // Pure red weighs about 0.299 in brightness, and 0.299 * 255 is 76.
  EXPECT_NEAR(result->GetRow(3)[0], 76, 1);
  // Column 8 lies beyond the overlay's 4 columns, yet its index changes as well: the result holds
  // brightness itself, not indices into the base's reversed palette.
  EXPECT_EQ(result->GetRow(3)[8], base->GetRow(3)[8] ^ 255);
}

TEST_F(Overlay, NothingIsDrawnWithoutAnOverlayOrAfterAStop) {
  CDIBHandle base = MakePattern({.width = 9, .height = 9});
  OverlayParams params = {.tile = 1, .keyFromOverlay = 1};
  // An overlay without pixels has no corner to take a key from and no width to tile by. It counts
  // as nothing to draw, whereas the null handle below is a failure.
  EXPECT_TRUE(SamePixels(DrawOverlayDIB(base, NewDIB({.width = 0, .height = 0}), params), base));
  EXPECT_TRUE(DrawOverlayDIB(base, {}, params).IsNull());
  CDIBHandle result = MakePattern({.width = 10, .height = 9}), before = factory->CopyDIB(result);
  // Returns 0, the word to stop, only for row 1 of 9.
  auto stop = [](void*, int32_t row, int32_t rows) { return int32_t{row != 1 || rows != 9}; };
  EXPECT_FALSE(IP_DrawOverlayImage(result, base, base, params, {stop, nullptr}));
  // The destination comes first: 9 columns cannot take a base of 10. The next call fails on an
  // overlay whose depth differs from the base's.
  EXPECT_FALSE(IP_DrawOverlayImage(base, result, base, params)) << "too small";
  EXPECT_FALSE(IP_DrawOverlayImage(result, base, MakePattern({.width = 9, .height = 9, .bits = 8}), params));
  EXPECT_TRUE(SamePixels(result, before));
}

}  // namespace
