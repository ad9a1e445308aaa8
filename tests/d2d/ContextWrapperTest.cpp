/*
 * Checks how CDirect2DContextWrapper turns DIBs into device bitmaps and back: which format it
 * picks, whether the pixels survive, and when a deleted bitmap is handed out again. Pictures go up
 * with GetD2DBitmapFromDIB and come down with GetDIBFromD2DBitmap. For reuse the order of calls
 * matters, because a deleted bitmap is free only once a drawing has ended. SetGraphics decides
 * what the device can do and how much memory it has.
 */
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/processing/AlphaChannel.h"
#include "tests/d2d/DrawingTest.h"

namespace {

using ContextWrapperTest = DrawingTest;

// Full alpha keeps the colours unchanged when they are premultiplied, so comparisons can be exact.
CDIBHandle MakeOpaque(int width, int height) {
  CDIBHandle image = MakePattern({.width = width, .height = height, .bits = 32});
  SetAlphaConstant(image, 1);
  return image;
}

TEST_F(ContextWrapperTest, ImagesGoUpInTheFormatThatKeepsMost) {
  // Deep grey goes up in four channels of 16 bits where the device has them. It becomes A8 where
  // it hasn't, or where grey16AsA8 asks for that.
  struct {
    int format;
    bool grey16AsA8;
    DXGI_FORMAT with16Bits, without;
  } rows[] = {
      {kFormat24, false, DXGI_FORMAT_B8G8R8A8_UNORM, DXGI_FORMAT_B8G8R8A8_UNORM},
      {kFormat32, false, DXGI_FORMAT_B8G8R8A8_UNORM, DXGI_FORMAT_B8G8R8A8_UNORM},
      {kFormat64, false, DXGI_FORMAT_R16G16B16A16_UNORM, DXGI_FORMAT_B8G8R8A8_UNORM},
      {kFormatGrey8, false, DXGI_FORMAT_A8_UNORM, DXGI_FORMAT_A8_UNORM},
      {kFormatGrey16, false, DXGI_FORMAT_R16G16B16A16_UNORM, DXGI_FORMAT_A8_UNORM},
      {kFormatGrey16, true, DXGI_FORMAT_A8_UNORM, DXGI_FORMAT_A8_UNORM},
  };
  for (bool has16Bits : {true, false}) {
    // Set before the context is made, because the device is chosen then.
    platform::SetGraphics({.adapters = {{{u"Card", 0, has16Bits}}}});
    auto wrapper = MakeContext();
    for (auto& row : rows) {
      auto image = MakePattern(MakeShape(row.format, {9, 5}));
      auto bitmap = wrapper->GetD2DBitmapFromDIB(image, false, row.grey16AsA8, false);
      ASSERT_TRUE(bitmap) << row.format;
      EXPECT_EQ(bitmap->GetPixelFormat().format, has16Bits ? row.with16Bits : row.without) << row.format;
    }
    // A blank bitmap falls back in the same way: 16 bits are asked for, and 8 are given where
    // there are no more.
    auto blank =
        wrapper->GetBlankD2DBitmap({4, 4}, DXGI_FORMAT_R16G16B16A16_UNORM, D2D1_BITMAP_OPTIONS_TARGET, false);
    EXPECT_EQ(blank->GetPixelFormat().format,
              has16Bits ? DXGI_FORMAT_R16G16B16A16_UNORM : DXGI_FORMAT_B8G8R8A8_UNORM);
  }
}

TEST_F(ContextWrapperTest, ImagesComeBack) {
  auto wrapper = MakeContext();
  for (int format : {kFormat32, kFormat64, kFormatGrey8}) {
    CDIBHandle image = MakePattern(MakeShape(format, {9, 5}));
    // Colours that are seen: what is transparent has none.
    if (format == kFormat32) {
      // Pixel i lies in row i / 9 and column i % 9, with its alpha in the fourth byte. Pixel 10 is
      // in row 1, its alpha is byte 7, and being even it gets 0.
      for (int i = 0; i < 45; ++i) image->GetRow(i / 9)[i % 9 * 4 + 3] = i % 2 ? 255 : 0;
      // Premultiplied pixels with alpha 0 can't carry a colour, so the even ones are made black to
      // be equal on return.
      for (int i = 0; i < 45; i += 2) std::memset(image->GetRow(i / 9) + i % 9 * 4, 0, 3);
    }
    // A pixel has 8 bytes here, and the last two are its alpha, set to 65535.
    if (format == kFormat64)
      for (int i = 0; i < 45; ++i) std::memset(image->GetRow(i / 9) + i % 9 * 8 + 6, 255, 2);
    CDIBHandle back = wrapper->GetDIBFromD2DBitmap(wrapper->GetD2DBitmapFromDIB(image, false, false, true));
    EXPECT_TRUE(SamePixels(back, image)) << format;
  }
  EXPECT_FALSE(wrapper->GetDIBFromD2DBitmap({}));
  EXPECT_FALSE(wrapper->GetD2DBitmapFromDIB({}, true, false, true));
  CDIBFactory::Shutdown();
  EXPECT_FALSE(wrapper->GetD2DBitmapFromDIB({}, true, false, true));
}

TEST_F(ContextWrapperTest, AMaskIsMadeOfGreys) {
  auto wrapper = MakeContext();
  CDIBHandle greys = ConvertDIBToFormat(MakePattern(MakeShape(kFormatGrey8, {9, 5})), kFormat32);
  auto mask = GetA8BitmapFromD2DBitmap(wrapper, wrapper->GetD2DBitmapFromDIB(greys, false, false, true));
  ASSERT_TRUE(mask);
  EXPECT_EQ(mask->GetPixelFormat().format, DXGI_FORMAT_A8_UNORM);
  EXPECT_TRUE(SamePixels(wrapper->GetDIBFromD2DBitmap(mask), ConvertDIBToFormat(greys, kFormatGrey8)));
  EXPECT_FALSE(GetA8BitmapFromD2DBitmap(wrapper, {}));
  // Once no wrapper at all, once what is made from an empty device context.
  for (auto& nothing : {std::shared_ptr<CDirect2DContextWrapper>(), MakeSharedDirect2DContextWrapper({})})
    EXPECT_FALSE(GetA8BitmapFromD2DBitmap(nothing, mask));
}

TEST_F(ContextWrapperTest, BitmapsAreFreeAgainAfterADrawing) {
  auto wrapper = MakeContext();
  CDIBHandle image = MakeOpaque(9, 5), other = MakeOpaque(9, 5);
  // The patterns are otherwise alike, so this byte tells whether a reused bitmap shows the new
  // picture.
  other->GetRow(0)[0] = 77;
  auto first = wrapper->GetD2DBitmapFromDIB(image, true, false, false);
  // The bare address identifies the bitmap after its handle has been cleared.
  ID2D1Bitmap1* const place = first.Get();

  // A second handle, so that the same bitmap is deleted twice. It must not be handed out to two
  // users later.
  ComPtr<ID2D1Bitmap1> again = first;
  wrapper->DeleteD2DBitmap(first);
  wrapper->DeleteD2DBitmap(again);
  EXPECT_FALSE(first);
  // This one stays in use to the end and so can't be mistaken for a free bitmap.
  auto second = wrapper->GetD2DBitmapFromDIB(image, true, false, false);
  EXPECT_NE(second.Get(), place) << "before the drawing is done";
  // The end of a drawing is what frees the bitmaps deleted before it.
  wrapper->BeginDraw();
  EXPECT_EQ(wrapper->EndDraw(), S_OK);

  auto target =
      wrapper->GetBlankD2DBitmap({9, 5}, DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, true);
  EXPECT_NE(target.Get(), place) << "for another use";
  auto third = wrapper->GetD2DBitmapFromDIB(other, true, false, false);
  EXPECT_EQ(third.Get(), place);
  EXPECT_TRUE(SamePixels(wrapper->GetDIBFromD2DBitmap(third), other)) << "it shows the new photo";

  // Drawings that pass while a bitmap is in use don't age it: deleted after four of them, it is
  // still there for the next request.
  for (int i = 0; i < 4; ++i) wrapper->EndDraw();
  wrapper->DeleteD2DBitmap(third);
  wrapper->EndDraw();
  EXPECT_EQ(wrapper->GetD2DBitmapFromDIB(image, true, false, false).Get(), place) << "long in use";

  // Made without reuse, yet deleting it has to clear the handle as well.
  auto loose =
      wrapper->GetBlankD2DBitmap({9, 5}, DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_NONE, false);
  wrapper->DeleteD2DBitmap(loose);
  EXPECT_FALSE(loose);
}

TEST_F(ContextWrapperTest, FreeBitmapsGoWhenTheDeviceIsFull) {
  auto wrapper = MakeContext();
  constexpr size_t kMegabyte = size_t{1} << 20;
  // At 4 bytes a pixel the small picture takes 4 megabytes and the large one 8.
  CDIBHandle small = MakeOpaque(1024, 1024);
  CDIBHandle large = MakeOpaque(2048, 1024);
  auto free = wrapper->GetD2DBitmapFromDIB(small, true, false, false);
  auto held = wrapper->GetD2DBitmapFromDIB(small, true, false, false);
  wrapper->DeleteD2DBitmap(free);
  wrapper->Flush();
  // The held and the large bitmap need 12 of the 13 megabytes. With the free one it would be 16,
  // so that has to go.
  platform::SetGraphics({.memory = 13 * kMegabyte});
  EXPECT_TRUE(wrapper->GetD2DBitmapFromDIB(large, false, false, false));
  EXPECT_TRUE(SamePixels(wrapper->GetDIBFromD2DBitmap(held), small));
  // The picture needs about 7.8 megabytes and can't fit into 5, whatever is dropped.
  platform::SetGraphics({.memory = 5 * kMegabyte});
  EXPECT_FALSE(wrapper->GetD2DBitmapFromDIB(MakeOpaque(2000, 1024), true, false, false));
}

}  // namespace
