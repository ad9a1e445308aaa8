/*
 * Checks how images and GDI sections turn into each other and how sections are copied, turned and
 * reduced. The tests make a bitmap, either from an image or with MakeSection, pass it through one
 * function and read the result byte by byte with RowOf. Ownership is the thread through them:
 * CreateFromHBITMAP takes the bitmap over and CreateDIBSectionFromGlobal the block, while bitmaps
 * that were not handed over are deleted by the test itself.
 */
#include "imaging/drawing/DIBSections.h"

#include "ImagingTest.h"
#include "imaging/drawing/DIBSectionOps.h"
#include "platform/GlobalMemory.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"

namespace {

using DIBSections = ImagingTest;

// Needs no device context, because DIB_RGB_COLORS takes the colours from the header's own table.
// The height is positive, so row 0 in memory is the lowest one of the picture.
HBITMAP MakeSection(int width, int height, int bits, std::vector<RGBQUAD> colors = {}) {
  SectionInfo info{{.biSize = 40, .biWidth = width, .biHeight = height, .biPlanes = 1}};
  info.header.biBitCount = static_cast<WORD>(bits);
  std::copy(colors.begin(), colors.end(), info.colors);
  return CreateDIBSection(nullptr, info.Get(), DIB_RGB_COLORS, nullptr, nullptr, 0);
}

// Counts rows from the start of the bits, whichever way up the section is. Unlike GetRow it
// doesn't check y against the height.
BYTE* RowOf(HBITMAP bitmap, int y) {
  DIBSECTION section = {};
  EXPECT_EQ(GetObjectW(bitmap, sizeof section, &section), int{sizeof section});
  return static_cast<BYTE*>(section.dsBm.bmBits) + section.dsBm.bmWidthBytes * y;
}

// Without a buffer GetObjectW answers the size it would need, and 0 for a handle that has been
// deleted.
bool Exists(HBITMAP bitmap) { return GetObjectW(bitmap, 0, nullptr) != 0; }

TEST_F(DIBSections, GoThereAndBack) {
  const RGBQUAD colors[] = {{1, 2, 3, 0}, {4, 5, 6, 0}};
  for (int bits : {1, 4, 8, 16, 24}) {
    DIBShape shape{.width = 5, .height = 3, .bits = bits};
    // RGBQUAD holds blue, green, red, so the red of the second colour is the 6 that is looked for
    // below.
    if (bits == 1) shape.colors = 2, shape.palette = colors;
    CDIBHandle dib = MakePattern(shape);
    HBITMAP bitmap = dib->CreateDIBSection();
    CDIBHandle back = factory->CreateFromHBITMAP(bitmap);
    ASSERT_TRUE(SamePixels(back, dib)) << bits;
    // At these depths the image lives in the section's own memory and keeps its handle; nothing is
    // copied.
    EXPECT_EQ(back->GetBitmapHandle(), bitmap) << bits;
    EXPECT_TRUE(bits != 1 || back->GetPalette()[1].rgbRed == 6);
    // Asking again for the same bitmap must give the same image, as two independent ones would
    // each delete the section.
    EXPECT_EQ(factory->CreateFromHBITMAP(bitmap), back) << "one owner";
    // The last reference goes here, and the bitmap with it; deleting it again would be wrong.
    back.Release();
    EXPECT_FALSE(Exists(bitmap)) << "the section goes with its image";
  }
}

// At 32 bits the image pads its rows to 16 bytes, so 3 pixels take 16 there but 12 in a section.
// The other two are pixel forms that a section can't describe.
TEST_F(DIBSections, OnlyHoldWhatThePlatformKnows) {
  DIBShape refused[] = {{.width = 3, .height = 2, .bits = 32},
                        {.width = 3, .height = 2, .bits = 64},
                        {.width = 3, .height = 2, .bits = 16, .grey16 = true}};
  for (auto& shape : refused) EXPECT_EQ(MakePattern(shape)->CreateDIBSection(), nullptr) << shape.bits;
}

TEST_F(DIBSections, RowsOf32BitsAreCopiedOneByOne) {
  // A view carries no mark of its padding, so that it may become a section, whose rows have none.
  CDIBHandle dib = MakePattern({.width = 3, .height = 2, .bits = 32});
  HBITMAP bitmap = factory->GetViewDIB(dib->GetShape(), dib, 0)->CreateDIBSection();
  ASSERT_TRUE(bitmap);
  // Compares the 12 bytes of three pixels and leaves out the padding, which only the image's row
  // has.
  EXPECT_EQ(std::memcmp(RowOf(bitmap, 1), dib->GetRow(1), 12), 0);
  EXPECT_TRUE(SamePixels(factory->CreateFromHBITMAP(bitmap), dib));
  // Differs from the other depths: the pixels move into an image of their own, and the bitmap is
  // deleted at once instead of being kept.
  EXPECT_FALSE(Exists(bitmap)) << "copied and deleted";
}

TEST_F(DIBSections, MayHoldTheUppermostRowFirst) {
  CDIBHandle dib = MakePattern({.width = 3, .height = 2});
  HBITMAP bitmap = dib->CreateDIBSection(true);
  // The image holds its uppermost row last, at index 1; in this section it comes first.
  EXPECT_EQ(std::memcmp(RowOf(bitmap, 0), dib->GetRow(1), 9), 0);
  DeleteObject(bitmap);
}

TEST_F(DIBSections, TravelAsPackedBitmaps) {
  HBITMAP bitmap = MakeSection(3, 2, 8, {{9, 8, 7, 0}});
  RowOf(bitmap, 1)[2] = 200;
  HGLOBAL block = CopyBitmapToGlobal(bitmap);
  // The header, a full table of 256 colours although only one was given, and two rows of 3 bytes
  // padded to 4.
  EXPECT_EQ(GlobalSize(block), 40u + 1024 + 8);
  HBITMAP back = CreateDIBSectionFromGlobal(block);
  ASSERT_TRUE(back);
  // The size of a freed block is 0, so the test must not free it again.
  EXPECT_EQ(GlobalSize(block), 0u) << "taken over";
  EXPECT_EQ(RowOf(back, 1)[2], 200);
  DIBSECTION section;
  SectionInfo info;
  EXPECT_TRUE(GetSectionInfo(back, section, info));
  EXPECT_EQ(info.colors[0].rgbGreen, 8);
  DeleteObject(back);
  DeleteObject(bitmap);
  // The handle is stale from here on, and both functions have to notice that and answer null.
  EXPECT_EQ(CopyBitmapToGlobal(bitmap), nullptr);
  EXPECT_EQ(factory->CreateFromHBITMAP(bitmap), nullptr);
}

TEST_F(DIBSections, LendTheirColours) {
  CDIBHandle dib = MakePattern({.width = 2, .height = 2, .bits = 8});
  // Gamma 2.2 lifts grey 64 to 255 * (64 / 255) ^ (1 / 2.2), about 136.
  for (auto [gamma, grey] : {std::pair(1.0, 64), std::pair(2.2, 136)}) {
    HPALETTE palette = dib->CreatePalette(gamma);
    PALETTEENTRY entry;
    ASSERT_EQ(GetPaletteEntries(palette, 64, 1, &entry), 1u);
    EXPECT_EQ(entry.peGreen, grey);
    // Without a buffer the call answers the number of entries.
    EXPECT_EQ(GetPaletteEntries(palette, 0, 0, nullptr), 256u);
    DeleteObject(palette);
  }
  EXPECT_EQ(MakePattern({.width = 2, .height = 2})->CreatePalette(1), nullptr);
}

// The pixels 1 2 3 / 4 5 6, lower row first.
TEST_F(DIBSections, TurnInEveryDepth) {
  // Positive angles turn clockwise as seen on screen. The source shows 4 5 6 above 1 2 3; after 90
  // degrees it shows 1 4, 2 5, 3 6 from the top, which in memory is 3 6 2 5 1 4.
  struct {
    int angle, width;
    std::vector<int> pixels;  // row by row in memory
  } turns[] = {{90, 2, {3, 6, 2, 5, 1, 4}},
               {180, 3, {6, 5, 4, 3, 2, 1}},
               {270, 2, {4, 1, 5, 2, 6, 3}},
               {-90, 2, {4, 1, 5, 2, 6, 3}}};
  for (int bits : {4, 8, 16, 24, 32}) {
    // Reads a pixel's number back from its last byte, or from its half byte at 4 bits, where the
    // left pixel of a pair has the high half. At 24 bits pixel 1 is read from byte 5.
    auto value = [&](HBITMAP bitmap, int x, int y) {
      BYTE* row = RowOf(bitmap, y);
      return bits == 4 ? row[x / 2] >> (x % 2 ? 0 : 4) & 15 : row[(x + 1) * bits / 8 - 1];
    };
    HBITMAP source = MakeSection(3, 2, bits, {{1, 2, 3, 0}});
    for (int i = 0; i < 6; ++i) {
      BYTE* row = RowOf(source, i / 3);
      int x = i % 3;
      // Adds the bits instead of assigning them, since two pixels share a byte at 4 bits. This
      // needs a section that starts out all zero.
      row[bits == 4 ? x / 2 : (x + 1) * bits / 8 - 1] |= (i + 1) << (bits == 4 && x % 2 == 0 ? 4 : 0);
    }
    for (auto& turn : turns) {
      HBITMAP turned = RotateDIBSection(source, nullptr, turn.angle);
      ASSERT_TRUE(turned) << bits << ", " << turn.angle;
      std::vector<int> pixels;
      for (int i = 0; i < 6; ++i) pixels.push_back(value(turned, i % turn.width, i / turn.width));
      EXPECT_EQ(pixels, turn.pixels) << bits << ", " << turn.angle;
      DIBSECTION section;
      SectionInfo info;
      GetSectionInfo(turned, section, info);
      EXPECT_EQ(info.colors[0].rgbRed, bits <= 8 ? 3 : 0) << "the source's colours";
      DeleteObject(turned);
    }
    EXPECT_EQ(RotateDIBSection(source, nullptr, 0), nullptr);
    EXPECT_EQ(RotateDIBSection(source, nullptr, 45), nullptr);
    DeleteObject(source);
  }
}

TEST_F(DIBSections, TurnSingleBits) {
  HBITMAP source = MakeSection(10, 3, 1);
  // Sets the first pixel of the lowest row. Half a turn takes it to pixel 9 of the top row, which
  // is the second bit of byte 1; a quarter turn takes it to the upper left corner, row 9 of the
  // new height 10.
  RowOf(source, 0)[0] = 0x80;
  HBITMAP half = RotateDIBSection(source, nullptr, 180);
  EXPECT_EQ(RowOf(half, 2)[1], 0x40) << "the last of ten pixels";
  HBITMAP quarter = RotateDIBSection(source, nullptr, 90);
  EXPECT_EQ(RowOf(quarter, 9)[0], 0x80);
  for (HBITMAP bitmap : {source, half, quarter}) DeleteObject(bitmap);
}

HPALETTE MakeGreys(bool rising) {
  // LOGPALETTE ends in an array of one entry; the 255 behind it make room for the full 256 that
  // the loop writes.
  struct {
    LOGPALETTE head;
    PALETTEENTRY more[255];
  } colors = {{0x300, 256, {}}, {}};
  PALETTEENTRY* entries = colors.head.palPalEntry;
  for (int i = 0; i < 256; ++i) {
    auto grey = static_cast<BYTE>(rising ? i : 255 - i);
    entries[i] = {grey, grey, grey, 0};
  }
  return CreatePalette(&colors.head);
}

TEST_F(DIBSections, BitsBecomeShares) {
  HBITMAP source = MakeSection(40, 4, 1, {{0, 0, 0, 0}, {255, 255, 255, 0}});
  for (int y = 0; y < 4; ++y) std::memcpy(RowOf(source, y), "\xFF\xFF\x00\x00\xFF", 5);
  // Each result pixel covers 10 by 2 bits. Of the ten columns 10, 6, 0 and 8 are set, which makes
  // the greys 255, 153, 0 and 204. The result holds palette indices, so with falling greys 153 is
  // found at 255 - 153 = 102.
  struct {
    bool rising;
    std::vector<int> row;
  } rows[] = {{true, {255, 153, 0, 204}}, {false, {0, 102, 255, 51}}};
  for (auto& r : rows) {
    HPALETTE palette = MakeGreys(r.rising);
    HBITMAP reduced = ReduceBilevelSectionToGrey(source, palette, 4, 2);
    ASSERT_TRUE(reduced);
    BYTE* row = RowOf(reduced, 1);
    EXPECT_EQ(std::vector<int>(row, row + 4), r.row);
    // Neither a side longer than the source's nor an empty one is accepted.
    EXPECT_EQ(ReduceBilevelSectionToGrey(source, palette, 41, 2), nullptr);
    EXPECT_EQ(ReduceBilevelSectionToGrey(source, palette, 4, 0), nullptr);
    EXPECT_EQ(ReduceBilevelSectionToGrey(reduced, palette, 2, 2), nullptr) << "not 1 bit";
    DeleteObject(reduced);
    DeleteObject(palette);
  }
  DeleteObject(source);
}

}  // namespace
