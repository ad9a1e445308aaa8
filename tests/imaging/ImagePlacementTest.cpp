/*
 * Checks the copying, shifting, placing and comparing of whole pictures, mostly at their edges.
 * The tests draw into a small target and compare it with rows or pixel numbers worked out by hand.
 * Extreme offsets must draw nothing, and refused calls must leave the target as it was.
 */
#include "imaging/processing/ImagePlacement.h"

#include "ImagingTest.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

namespace {

struct ImagePlacement : ImagingTest {};

TEST_F(ImagePlacement, CopiesRowsThatBothImagesHave) {
  // Rows `first` up to but without `end` of the target come from the source's rows starting at
  // `source`. Of six rows, 4 and 5 are enough for {1, 3, 4}, but {0, 3, 4} would need row 6. An
  // empty range succeeds, and INT32_MAX would overflow if the count were simply added.
  struct {
    int first, end, source;
    bool copied;
  } rows[] = {{1, 3, 4, true},  {0, 6, 0, true},  {2, 2, 0, true},   {-1, 2, 0, false},
              {3, 7, 0, false}, {0, 3, 4, false}, {0, 2, -1, false}, {0, 1, INT32_MAX, false}};
  for (auto& r : rows) {
    CDIBHandle source = MakePattern({.width = 9, .height = 6}),
               target = MakePattern({.width = 5, .height = 6});
    CDIBHandle before = factory->CopyDIB(target);
    EXPECT_EQ(CopyDIBRows(source, target, r.first, r.end, r.source), r.copied) << r.first << " to " << r.end;
    for (int y = 0; y < 6; ++y) {
      bool isCopied = r.copied && y >= r.first && y < r.end;
      const BYTE* expected = isCopied ? source->GetRow(r.source + y - r.first) : before->GetRow(y);
      // 15 bytes are the target's five pixels of 24 bits; the source is wider, and the rest of its
      // row is cut off.
      EXPECT_EQ(std::memcmp(target->GetRow(y), expected, 15), 0) << y;
    }
  }
  EXPECT_FALSE(CopyDIBRows({}, MakePattern({.width = 5, .height = 6}), 0, 1, 0));
}

TEST_F(ImagePlacement, ShiftsByWholePixels) {
  // Row 0 holds ABCD and lies below EFGH. A positive y moves the picture down, so {0, 1} brings
  // EFGH into the lower row, and what is uncovered becomes 0.
  struct {
    POINT offset;
    std::string row;  // the lower one of two
  } rows[] = {{{1, 0}, "0ABC"}, {{-1, 0}, "BCD0"},        {{0, 0}, "ABCD"},
              {{0, 1}, "EFGH"}, {{-2, 1}, "GH00"},        {{0, -1}, "0000"},
              {{4, 0}, "0000"}, {{INT32_MIN, 0}, "0000"}, {{0, INT32_MAX}, "0000"}};
  for (int bits : {8, 16, 24, 64}) {
    CDIBHandle image = NewDIB({.width = 4, .height = 2, .bits = bits, .grey16 = bits == 16});
    // Fills all bytes of a pixel with its letter, so the check below needs to read only its last
    // byte.
    for (int i = 0; i < 8; ++i) std::memset(image->GetRow(i / 4) + i % 4 * bits / 8, 'A' + i, bits / 8);
    if (bits == 8) image->GetPalette()['A'] = {1, 2, 3, 0};
    for (auto& r : rows) {
      CDIBHandle shifted = ShiftDIB(image, r.offset);
      EXPECT_EQ(shifted->GetPixelFormat(), image->GetPixelFormat());
      for (int x = 0; x < 4; ++x)
        EXPECT_EQ(shifted->GetRow(0)[(x + 1) * bits / 8 - 1], r.row[x] == '0' ? 0 : r.row[x])
            << bits << " bits by " << r.offset.x << ", " << r.offset.y;
    }
    EXPECT_TRUE(bits != 8 || ShiftDIB(image, {0, 0})->GetPalette()['A'].rgbGreen == 2);
  }
}

// White pictures of every format in a black one.
TEST_F(ImagePlacement, PlacesColoursOfEveryFormat) {
  const BYTE white[] = {255, 255, 255};
  for (int format : {kFormatGrey1, kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64}) {
    SCOPED_TRACE(format);
    CDIBHandle source = NewDIB(MakeShape(format, {2, 2}));
    for (int y = 0; y < 2; ++y) std::memset(source->GetRow(y), 255, source->GetStride());
    // The mask is narrower than the source and set only in its upper row, so just the source's top
    // left pixel may be drawn. Its value 9 places full white, as the mask doesn't blend.
    CDIBHandle mask = NewDIB({.width = 1, .height = 2, .bits = 8});
    std::memset(mask->GetRow(0), 0, 1), std::memset(mask->GetRow(1), 9, 1);
    struct {
      int x, y;
      std::vector<int> placed, masked;  // from the top left
    } rows[] = {{-1, -1, {0}, {}},
                {1, 2, {9, 10, 13, 14}, {9}},
                {3, 3, {15}, {15}},
                {INT32_MAX, 0, {}, {}},
                {0, INT32_MIN, {}, {}}};
    for (auto& r : rows) {
      auto draw = [&](const auto& place) {
        CDIBHandle target = NewDIB({.width = 4, .height = 4});
        FillDIB(target, 0, 0);
        place(target);
        std::vector<int> found;
        // Numbers run from the top left while rows in memory start at the bottom, hence 3 - i / 4.
        for (int i = 0; i < 16; ++i)
          if (PixelRow<Bgr24>(*target, 3 - i / 4)[i % 4] == Bgr24{255, 255, 255}) found.push_back(i);
        return found;
      };
      EXPECT_EQ(draw([&](auto& target) { PlaceDIB24(source, target, r.x, r.y); }), r.placed);
      EXPECT_EQ(draw([&](auto& target) { PlaceDIB24WithMask(source, mask, target, r.x, r.y); }), r.masked);
      // The whole source has the key colour, so nothing of it may be drawn.
      EXPECT_EQ(draw([&](auto& target) { PlaceDIB24WithColorKey(source, target, r.x, r.y, white); }),
                std::vector<int>());
    }
    CDIBHandle other = MakePattern({.width = 4, .height = 4, .bits = 8}), before = factory->CopyDIB(other);
    // The target must have 24 bits; any other is left untouched without a report.
    PlaceDIB24(source, other, 0, 0);
    EXPECT_TRUE(SamePixels(other, before));
  }
}

TEST_F(ImagePlacement, ComparesPixelsOnly) {
  CDIBHandle a = MakePattern({.width = 3, .height = 3}), b = factory->CopyDIB(a);
  // Three pixels take 9 bytes, so byte 9 is padding and byte 8 the last one that counts.
  b->GetRow(1)[9] ^= 1;
  EXPECT_TRUE(AreDIBPixelsEqual(a, b)) << "behind the row's end";
  b->GetRow(1)[8] ^= 1;
  EXPECT_FALSE(AreDIBPixelsEqual(a, b));
  EXPECT_FALSE(AreDIBPixelsEqual(a, MakePattern({.width = 3, .height = 3, .bits = 8})));
  EXPECT_FALSE(AreDIBPixelsEqual(a, {}));
}

TEST_F(ImagePlacement, ScalesWhiteTo393) {
  CDIBHandle image = NewDIB({.width = 2, .height = 1});
  FillDIB(image, 0x0080FF, 0);
  // 255 maps to 393, and 128 to 128 * 393 / 255 = 197.3, cut to 197. The key's low byte is red,
  // which comes first in the result.
  EXPECT_EQ(PixelRow<Rgba64>(*ConvertDIB24ToScaled64(image), 0)[1], (Rgba64{393, 197, 0, 0}));
  EXPECT_TRUE(ConvertDIB24ToScaled64(MakePattern({.width = 2, .height = 1, .bits = 32})).IsNull());
}

}  // namespace
