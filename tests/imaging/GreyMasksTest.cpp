/*
 * Checks operations on grey pictures that serve as masks: combining, bounds, cutting, pasting,
 * keying, filling and inverting, and the conversion to working formats. MakeRow turns a list of
 * integers into a picture one row high and Greys reads it back, so most tests compare plain lists.
 * Pictures of the wrong depth or size have to be refused and, where they are passed as a target,
 * stay as they were.
 */
#include "imaging/processing/GreyMasks.h"

#include "ImagingTest.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

namespace {

struct GreyMasks : ImagingTest {
  CDIBHandle MakeRow(int bits, const std::vector<int>& greys) {
    CDIBHandle row =
        NewDIB({.width = static_cast<int>(greys.size()), .height = 1, .bits = bits, .grey16 = true});
    // Copies the low bytes of each integer, which relies on little-endian order.
    for (size_t i = 0; i < greys.size(); ++i) std::memcpy(row->GetRow(0) + i * bits / 8, &greys[i], bits / 8);
    return row;
  }
  std::vector<int> Greys(const CDIBHandle& row) {
    // The integers start at zero, as only one or two bytes of each are filled in; a null picture
    // gives an empty list.
    std::vector<int> greys(row ? row->GetWidth() : 0);
    for (size_t i = 0; i < greys.size(); ++i)
      std::memcpy(&greys[i], row->GetRow(0) + i * row->GetBytesPerPixel(), row->GetBytesPerPixel());
    return greys;
  }
};

using Values = std::vector<int>;

TEST_F(GreyMasks, Combine) {
  CDIBHandle a = MakeRow(8, {255, 128, 0, 77, 254}), b = MakeRow(8, {255, 255, 9, 99, 254});
  // Products are divided by 255 and cut: 77 * 99 / 255 = 29.9 becomes 29, and 254 * 254 / 255
  // becomes 253. White thus leaves the other mask unchanged.
  EXPECT_EQ(Greys(MultiplyGreyMasks(a, b)), (Values{255, 128, 0, 29, 253}));
  EXPECT_EQ(Greys(MultiplyGreyMasks(a, MakeRow(16, {65535, 65535, 9, 0, 65535}))),
            (Values{255, 128, 0, 0, 254}));
  EXPECT_TRUE(MaxGreyMasksInPlace(a, b));
  EXPECT_EQ(Greys(a), (Values{255, 255, 9, 99, 254}));
  EXPECT_TRUE(MultiplyGreyMasks(a, MakeRow(8, {1})).IsNull());
  EXPECT_FALSE(MaxGreyMasksInPlace(a, MakeRow(8, {1})));
  // Multiplying accepts masks of different depths, but the maximum in place does not.
  EXPECT_FALSE(MaxGreyMasksInPlace(a, MakeRow(16, {1, 2, 3, 4, 5})));
}

TEST_F(GreyMasks, BoundsHoldWhatIsSet) {
  for (int format : {kFormatGrey8, kFormatGrey16, kFormat32, kFormat64, kFormat24}) {
    SCOPED_TRACE(format);
    CDIBHandle image = NewDIB(MakeShape(format, {10, 10}));
    auto expect = [&](RECT bounds) {
      RECT found = GetNonZeroBounds(image);
      // 24 bits have no alpha, so the whole picture is expected, with right and bottom lying one
      // past the last pixel.
      if (format == kFormat24) bounds = {0, 0, 10, 10};
      EXPECT_EQ((std::array{found.left, found.top, found.right, found.bottom}),
                (std::array{bounds.left, bounds.top, bounds.right, bounds.bottom}));
    };
    for (int y = 0; y < 10; ++y) std::memset(image->GetRow(y), 0, image->GetStride());
    // Nothing set leaves left and top beyond right and bottom, which is how an empty picture can
    // be told.
    expect({10, 10, 0, 0});
    // The last byte of a pixel is its alpha.
    int bytes = image->GetBytesPerPixel();
    image->GetRow(0)[bytes - 1] = 1;
    // Row 0 in memory is the bottom one, so it counts as y = 9, and right and bottom are the last
    // set pixel itself. Pixel 4 of row 7 then widens this to y = 9 - 7 = 2 and x = 4.
    expect({0, 9, 0, 9});
    image->GetRow(7)[5 * bytes - 1] = 1;
    expect({0, 2, 4, 9});
  }
}

TEST_F(GreyMasks, CutAndPasteUnderAMask) {
  // The mask selects and doesn't blend: 1 works just like 255.
  const CDIBHandle mask = MakeRow(8, {0, 1, 255, 0});
  for (int bits : {8, 16}) {
    CDIBHandle grey = MakeRow(bits, {10, 20, 30, 40});
    // The fill is passed as 8 bits and becomes the high byte of a 16-bit grey.
    int fill = bits == 8 ? 0x80 : 0x8000;
    EXPECT_EQ(Greys(CutMaskedGreyPixels(grey, mask, 0x80)), (Values{0, 20, 30, 0}));
    EXPECT_EQ(Greys(grey), (Values{10, fill, fill, 40}));
    for (int fromBits : {8, 16}) {
      CDIBHandle target = MakeRow(bits, {1, 2, 3, 4});
      // The mask selects pixels 1 and 2, but the source has only two pixels, so pixel 2 keeps its
      // 3. Between depths the high byte is carried over: 7 becomes 0x0700, and 0x07FF becomes 7.
      PasteGreyPixelsByMask(target, MakeRow(fromBits, {0, fromBits == 8 ? 7 : 0x07FF}), mask);
      int pasted = bits == 8 ? 7 : fromBits == 8 ? 0x0700 : 0x07FF;
      EXPECT_EQ(Greys(target), (Values{1, pasted, 3, 4})) << "the source ends there";
    }
  }
  CDIBHandle color = MakePattern({.width = 4, .height = 1}), before = factory->CopyDIB(color);
  EXPECT_TRUE(CutMaskedGreyPixels(color, mask, 0).IsNull());
  EXPECT_TRUE(CutMaskedGreyPixels(MakeRow(8, {1}), mask, 0).IsNull());
  EXPECT_TRUE(CutMaskedGreyPixels(MakeRow(8, {1, 2, 3, 4}), color, 0).IsNull());
  PasteGreyPixelsByMask(color, mask, mask);
  FillDIB16(color, 5);
  EXPECT_FALSE(InvertGreyDIB(color));
  EXPECT_TRUE(SamePixels(color, before));
}

TEST_F(GreyMasks, MadeFromAKeyFilledAndInverted) {
  CDIBHandle image = NewDIB({.width = 3, .height = 1});
  FillDIB(image, 0x030201, 0);
  // The key 0x030201 means red 1, green 2, blue 3. With blue 4 the middle pixel differs, and the
  // mask is 255 where the key doesn't match.
  PixelRow<Bgr24>(*image, 0)[1].blue = 4;
  EXPECT_EQ(Greys(CreateMaskFromColorKey(image, 0x030201)), (Values{0, 255, 0}));
  EXPECT_TRUE(CreateMaskFromColorKey(MakePattern({.width = 3, .height = 1, .bits = 32}), 0).IsNull());
  CDIBHandle deep = MakeRow(16, {1, 2, 3}), flat = MakeRow(8, {0, 255, 7});
  FillDIB16(deep, 0x1234);
  EXPECT_EQ(Greys(deep), Values(3, 0x1234));
  EXPECT_TRUE(InvertGreyDIB(deep) && InvertGreyDIB(flat));
  EXPECT_EQ(Greys(deep), Values(3, 0xEDCB));
  EXPECT_EQ(Greys(flat), (Values{255, 0, 248}));
}

TEST_F(GreyMasks, WorkingFormatsShowTheSamePicture) {
  struct {
    DIBShape shape;
    int format;
  } rows[] = {{{.width = 9, .height = 9, .bits = 1}, kFormatGrey8},
              {{.width = 9, .height = 9, .bits = 8}, kFormatGrey8},
              {{.width = 9, .height = 9, .bits = 16, .grey16 = true}, kFormatGrey16},
              {{.width = 9, .height = 9, .bits = 24}, kFormat24},
              {{.width = 9, .height = 9, .bits = 32}, kFormat64}};
  for (auto& r : rows) {
    SCOPED_TRACE(r.shape.bits);
    CDIBHandle image = MakePattern(r.shape);
    if (r.shape.bits == 8)
      for (int i = 0; i < 256; ++i) image->GetPalette()[i] = image->GetPalette()[i ^ 1];
    const CDIBHandle before = image;
    ASSERT_TRUE(ConvertToWorkingFormat(image));
    EXPECT_EQ(image->GetPixelFormat(), r.format);
    for (int x = 0; x < 9; ++x) {
      BYTE was[3], is[3];
      before->GetPixelColor(was, x, 5);
      image->GetPixelColor(is, x, 5);
      EXPECT_EQ(was[0], is[0]);
      // GetPixelColor counts rows from the top and GetRow from the bottom: 9 - 1 - 5 = 3.
      EXPECT_TRUE(r.format != kFormatGrey8 || image->GetRow(3)[x] == was[0]);
    }
  }
  CDIBHandle none;
  EXPECT_FALSE(ConvertToWorkingFormat(none));
}

}  // namespace
