/*
 * Mixes evenly filled pictures through masks, so that the expected pixels can be calculated. The
 * level of the mask, the opacity and the clip decide how far a pixel goes from the base to the top
 * picture or colour; outside the clip the output keeps what it had. Inputs that end before the
 * clip does, or have an unsuitable depth, make the call fail and leave the output alone. A mask
 * may also be put at an offset, and then the handle passed in receives the result.
 */
#include "imaging/compositing/MaskedDrawing.h"

#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"
#include "tests/imaging/ImagingTest.h"

namespace {

struct MaskedDrawing : ImagingTest {};

CDIBHandle MakeFilled(DIBShape shape, int red, int green, int blue, SIZE size = {6, 4}) {
  shape.width = size.cx;
  shape.height = size.cy;
  CDIBHandle image = NewDIB(shape);
  FillDIB(image, RGB(red, green, blue), 65535);
  return image;
}

// The channel that FillDIB gave the red, as 8 bits; y counts from the top.
int ReadRed(const CDIBHandle& image, int x, int y) {
  const BYTE* row = image->GetRow(image->GetHeight() - 1 - y);
  // Of a 16-bit channel the second byte is the high one. Red is the first channel at 64 bits, but
  // the third at 24 and 32.
  switch (image->GetBitCount()) {
    case 8: return row[x];
    case 16: return row[2 * x + 1];
    case 64: return row[8 * x + 1];
    default: return row[image->GetBitCount() / 8 * x + 2];
  }
}

TEST_F(MaskedDrawing, EveryDepthIsMixedInsideTheClip) {
  // The right edge lies beyond the six columns, so the clip covers columns 2 to 5 of rows 1 and 2.
  const RECT clip = {2, 1, 9, 3};
  const DIBShape mask8 = {.bits = 8};
  // Half of the mask at the left, all of it from column 4 on.
  CDIBHandle mask = MakeFilled(mask8, 128, 128, 128);
  for (int y = 0; y < 4; ++y) std::memset(mask->GetRow(y) + 4, 255, 2);
  struct {
    DIBShape output, base;
    // Half a mask gives 100 + (200 - 100) * 128 / 255 = 150, or 125 at an opacity of 50. At 64
    // bits only the high byte is read, which shows 149 instead of 150. The 8-bit row expects the
    // same values at 50 as at full opacity.
    int opacity, half, full;
  } rows[] = {{{.bits = 24}, {.bits = 24}, 100, 150, 200},
              {{.bits = 24}, {.bits = 24}, 50, 125, 150},
              {{.bits = 24}, {.bits = 64}, 100, 150, 200},
              {{.bits = 32}, {.bits = 32}, 100, 150, 200},
              {{.bits = 64}, {.bits = 64}, 50, 125, 149},
              {{.bits = 8}, {.bits = 8}, 50, 150, 200},
              {{.bits = 16, .grey16 = true}, {.bits = 16, .grey16 = true}, 100, 150, 199}};
  for (auto& r : rows) {
    SCOPED_TRACE(testing::Message() << r.output.bits << " from " << r.base.bits << " bits at " << r.opacity);
    const CDIBHandle base = MakeFilled(r.base, 100, 0, 0), top = MakeFilled(r.output, 200, 0, 0, {7, 9});
    const CompositeParams params = {.opacity = static_cast<uint32_t>(r.opacity), .clip = &clip};
    // Both outputs start at 7, a value that neither the base nor the top has, so it shows which
    // pixels were left alone. The copy has to be made before the first call changes `output`.
    CDIBHandle output = MakeFilled(r.output, 7, 0, 0), filled = factory->CopyDIB(output);
    ASSERT_TRUE(MixImagesThroughMask(output, base, top, mask, params));
    EXPECT_EQ(FillColourThroughMask(filled, base, RGB(200, 0, 0), mask, params), 0);
    for (const CDIBHandle& image : {output, filled}) {
      if (image == filled && r.output.bits <= 16) continue;  // colours don't go into greys
      EXPECT_EQ(ReadRed(image, 3, 1), r.half);
      EXPECT_EQ(ReadRed(image, 5, 2), r.full);
      EXPECT_EQ(ReadRed(image, 1, 1), 7);
      EXPECT_EQ(ReadRed(image, 3, 0), 7);
      EXPECT_EQ(ReadRed(image, 3, 3), 7);
    }
  }
}

TEST_F(MaskedDrawing, WhatEndsTooEarlyOrDoesntSuitChangesNothing) {
  const DIBShape color = {.bits = 24}, grey = {.bits = 8};
  const CDIBHandle image = MakeFilled(color, 100, 0, 0), mask = MakeFilled(grey, 255, 255, 255);
  // Only the last pixel at the bottom right is asked for, and a base of five columns, a top of
  // three rows or a mask of one pixel ends before it.
  const RECT corner = {5, 3, 6, 4};
  struct {
    const char* name;
    CDIBHandle base, top, mask;
  } rows[] = {
      {"base", MakeFilled(color, 9, 9, 9, {5, 4}), image, mask},
      {"top", image, MakeFilled(color, 9, 9, 9, {6, 3}), mask},
      {"mask", image, image, MakeFilled(grey, 255, 255, 255, {1, 1})},
      {"mask of another depth", image, image, MakeFilled({.bits = 16, .grey16 = true}, 255, 255, 255)},
      {"base of another depth", MakeFilled({.bits = 32}, 9, 9, 9), image, mask},
      {"no top", image, {}, mask}};
  for (auto& r : rows) {
    CDIBHandle output = MakeFilled(color, 7, 0, 0);
    EXPECT_FALSE(MixImagesThroughMask(output, r.base, r.top, r.mask, {.clip = &corner})) << r.name;
    EXPECT_TRUE(SamePixels(output, MakeFilled(color, 7, 0, 0))) << r.name;
  }
}

// A mask of 3 x 3 put at the edge of pictures of all kinds, of which only that part changes.
TEST_F(MaskedDrawing, AMaskLiesWhereItIsPut) {
  // Index 0 is red, so the zeroed pictures with a palette start out red. The third colour is the
  // mixture that `half` leads to.
  const RGBQUAD colors[] = {{0, 0, 255, 0}, {255, 0, 0, 0}, {128, 0, 128, 0}};
  const CDIBHandle mask = MakeFilled({.bits = 8}, 255, 255, 255, {3, 3}),
                   half = MakeFilled({.bits = 8}, 128, 128, 128);
  for (DIBShape shape : {DIBShape{.bits = 24},
                         {.bits = 32},
                         {.bits = 8},
                         {.bits = 16},
                         {.bits = 8, .colors = 3, .palette = colors},
                         {.bits = 4, .colors = 3, .palette = colors}}) {
    SCOPED_TRACE(testing::Message() << shape.bits << " bits, colours: " << shape.colors);
    shape.width = 6, shape.height = 4;
    CDIBHandle before = NewDIB(shape);
    for (int y = 0; y < 4; ++y) std::memset(before->GetRow(y), 0, before->GetStride());
    const CDIBHandle top = MakeFilled({.bits = 24}, 0, 0, 255);
    // All three handles share one picture, so a call has to put a new one into its handle. Were
    // the pixels changed in place, `mixed` would start with the blue of `whole`.
    CDIBHandle whole = before, mixed = before;
    CompositeThroughMaskAt(whole, top, mask, {.x = 4, .y = -1});
    CompositeThroughMaskAt(mixed, top, mask, {.x = 4, .y = -1}, half);
    ASSERT_EQ(whole->GetPixelFormat(), before->GetPixelFormat());
    for (int y = 0; y < 4; ++y) {
      for (int x = 0; x < 6; ++x) {
        BYTE old[3] = {}, now[3] = {}, halfway[3] = {};
        before->GetPixelColor(old, x, y);
        whole->GetPixelColor(now, x, y);
        mixed->GetPixelColor(halfway, x, y);
        // Pure blue is 29 as a grey (0.114 * 255) and 31 << 3 = 248 with five bits. Such a channel
        // moves in steps of 8, hence the wider tolerance below.
        const int blue = shape.bits == 8 && !shape.palette ? 29 : shape.bits == 16 ? 248 : 255;
        // Put at 4, -1, the mask spans columns 4 to 6 and rows -1 to 1, of which the picture has
        // columns 4 and 5 and rows 0 and 1.
        const bool isChanged = x >= 4 && y < 2;
        EXPECT_NEAR(now[0], isChanged ? blue : old[0], 1) << x << ", " << y;
        EXPECT_NEAR(halfway[0], isChanged ? blue / 2 : old[0], shape.bits == 16 ? 8 : 1) << x << ", " << y;
      }
    }
  }
  CDIBHandle deep = MakeFilled({.bits = 64}, 1, 1, 1), same = deep;
  CompositeThroughMaskAt(deep, same, mask, {});
  // A 64-bit picture is not drawn on here, and its handle must not get another one.
  EXPECT_EQ(deep, same);
}

}  // namespace
