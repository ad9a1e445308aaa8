/*
 * Checks filling images and copying pixels between them, with the clipping at the edges as the
 * main concern. PasteImageAt takes places from the top left, whereas the rectangles of PasteDIB24
 * and CopyDIBRect24 count memory rows from the lowest one. Expected results are worked out pixel
 * by pixel or taken from known places of a pattern. Images whose depths differ must leave the
 * target as it was.
 */
#include "imaging/processing/FillCopy.h"

#include "ImagingTest.h"

namespace {

using FillCopy = ImagingTest;
using Bytes = std::vector<BYTE>;

TEST_F(FillCopy, FillsEveryDepthWithItsForm) {
  // The colour's low byte is red, 9 here, and lands last at 24 bits and first at 64. Wider
  // channels get each colour byte as their high byte. Of the alpha 0x0201 a 32-bit pixel keeps
  // only the high byte 2, while a 64-bit one takes both, low byte first.
  struct {
    int bits;
    Bytes pixel;  // empty: refused
  } rows[] = {{8, {9}}, {16, {0, 9}}, {24, {7, 8, 9}}, {32, {7, 8, 9, 2}}, {64, {0, 9, 0, 8, 0, 7, 1, 2}},
              {1, {}},  {4, {}}};
  for (auto& r : rows) {
    SCOPED_TRACE(r.bits);
    CDIBHandle image = MakePattern({.width = 5, .height = 3, .bits = r.bits});
    CDIBHandle before = factory->CopyDIB(image);
    ASSERT_EQ(FillDIB(image, 0x070809, 0x0201), !r.pixel.empty());
    // A refused fill must also leave the pixels unchanged.
    EXPECT_EQ(SamePixels(image, before), r.pixel.empty());
    for (int y = 0; y < 3; ++y)
      for (size_t i = 0; i < 5 * r.pixel.size(); ++i)
        ASSERT_EQ(image->GetRow(y)[i], r.pixel[i % r.pixel.size()]) << y;
  }
  EXPECT_FALSE(FillDIB({}, 0, 0));
}

// Pixel by pixel, places counted from the top left.
std::vector<int> ReadPixels(const CDIBHandle& image) {
  std::vector<int> pixels;
  int bits = image->GetBitCount();
  for (int y = image->GetHeight() - 1; y >= 0; --y) {
    const BYTE* row = image->GetRow(y);
    for (int x = 0; x < image->GetWidth(); ++x) {
      if (bits < 8) {
        // The leftmost pixel has the highest bits of a byte: at 1 bit pixel 10 is in byte 1,
        // shifted down by 8 - 1 - 2 = 5.
        pixels.push_back(row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1));
      } else {
        uint64_t pixel = 0;
        std::memcpy(&pixel, row + x * bits / 8, bits / 8);
        // Folds up to 64 bits into an int. The numbers serve only to compare pixels and can't be
        // turned back into colours.
        pixels.push_back(static_cast<int>(pixel * 2654435761 >> 7));
      }
    }
  }
  return pixels;
}

TEST_F(FillCopy, PastesWhatLiesInsideAtEveryDepth) {
  // Covers places inside, over each kind of edge and wholly outside. The extreme ones would
  // overflow 32 bits as soon as the source's width or height is added.
  const POINT places[] = {{0, 0},   {3, 2},          {-2, -1},        {11, 8},
                          {-30, 0}, {0, 2147483647}, {2147483647, 0}, {0, -2147483647 - 1}};
  for (int bits : {1, 4, 8, 16, 24, 32, 64}) {
    CDIBHandle source = MakePattern({.width = 9, .height = 5, .bits = bits});
    for (POINT place : places) {
      CDIBHandle target = MakePattern({.width = 13, .height = 10, .bits = bits});
      for (int y = 0; y < 10; ++y) std::reverse(target->GetRow(y), target->GetRow(y) + 13 * bits / 8);
      std::vector<int> expected = ReadPixels(target), pasted = ReadPixels(source);
      // 64-bit counters keep the test's own sums from overflowing at those places.
      for (int64_t y = 0; y < 5; ++y) {
        for (int64_t x = 0; x < 9; ++x) {
          int64_t toX = place.x + x, toY = place.y + y;
          if (toX >= 0 && toX < 13 && toY >= 0 && toY < 10) expected[toY * 13 + toX] = pasted[y * 9 + x];
        }
      }
      PasteImageAt(target, source, place);
      EXPECT_EQ(ReadPixels(target), expected) << bits << " bits at " << place.x << ", " << place.y;
    }
  }
}

TEST_F(FillCopy, ImagesOfAnotherDepthAreLeftAlone) {
  CDIBHandle target = MakePattern({.width = 6, .height = 6});
  CDIBHandle before = factory->CopyDIB(target);
  CDIBHandle other = NewDIB({.width = 6, .height = 6, .bits = 32});
  const RECT all = {0, 6, 6, 0};
  EXPECT_FALSE(CopyDIBPixels(other, target));
  // Answers true even though nothing is pasted, so only the comparison at the end shows that the
  // target was left alone.
  EXPECT_TRUE(PasteDIB24(other, target, &all));
  CopyDIBRect24(other, target, &all);
  PasteImageAt(target, other, {0, 0});
  PasteImageAt(target, {}, {0, 0});
  EXPECT_TRUE(SamePixels(target, before));
}

// Top lies above bottom, and both count from the lowest row.
TEST_F(FillCopy, RectanglesCountMemoryRows) {
  CDIBHandle source = MakePattern({.width = 8, .height = 8}), target = NewDIB({.width = 6, .height = 6});
  FillDIB(target, 0, 0);
  const RECT corner = {4, 9, 9, 3}, upsideDown = {0, 0, 6, 6};
  auto isSame = [&](int fromX, int fromY, int toX, int toY) {
    return std::memcmp(source->GetRow(fromY) + 3 * fromX, target->GetRow(toY) + 3 * toX, 3) == 0;
  };
  // With top below bottom the rectangle is empty, and the target stays black.
  PasteDIB24(source, target, &upsideDown);
  EXPECT_EQ(target->GetRow(1)[3], 0);
  // Here the rectangle lies in the target: source pixel (0, 0) goes to column 4, row 3. It reaches
  // to 9, but only columns 4 and 5 and rows 3 to 5 exist.
  PasteDIB24(source, target, &corner);
  EXPECT_TRUE(isSame(0, 0, 4, 3));
  EXPECT_TRUE(isSame(1, 2, 5, 5));
  EXPECT_EQ(target->GetRow(2)[3 * 4], 0);
  // Here the rectangle lies in the source, and its lower left corner (4, 3) goes to (0, 0) of the
  // target. Target pixel (4, 3) would need source column 8, which doesn't exist, so it keeps what
  // was pasted before.
  CopyDIBRect24(source, target, &corner);
  EXPECT_TRUE(isSame(4, 3, 0, 0));
  EXPECT_TRUE(isSame(7, 7, 3, 4));
  EXPECT_TRUE(isSame(0, 0, 4, 3)) << "beyond the source nothing changes";
  const RECT beforeIt = {-2, 5, 4, -1};
  CopyDIBRect24(source, target, &beforeIt);
  // The rectangle begins 2 columns and 1 row before the source, so the source's first pixel
  // arrives at (2, 1).
  EXPECT_TRUE(isSame(0, 0, 2, 1)) << "a rectangle that begins outside the source";
}

TEST_F(FillCopy, CopiesWhatBothImagesHave) {
  CDIBHandle source = MakePattern({.width = 40, .height = 7, .bits = 1});
  CDIBHandle target = NewDIB({.width = 21, .height = 9, .bits = 1});
  for (int y = 0; y < 9; ++y) std::memset(target->GetRow(y), 0, 4);
  ASSERT_TRUE(CopyDIBPixels(source, target));
  EXPECT_EQ(std::memcmp(source->GetRow(6), target->GetRow(6), 2), 0);
  // 21 pixels are two whole bytes and 5 bits. The last 3 bits of the third byte must stay 0 and
  // not take pixels from the wider source.
  EXPECT_EQ(target->GetRow(6)[2], source->GetRow(6)[2] & 0xF8);
  // The source has rows 0 to 6 only; those above it in the target aren't touched.
  EXPECT_EQ(target->GetRow(7)[0], 0);
}

}  // namespace
