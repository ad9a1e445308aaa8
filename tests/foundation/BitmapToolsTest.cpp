/*
 * Feeds hand-written pixels to the bitmap helpers and reads back the exact bytes they leave.
 * Section owns a DIB section and exposes its memory, which the alpha functions change in place,
 * while packing and copying hand out new objects that the tests free. The screen settings outlive
 * a test, so the resolution is set back at the end.
 */
#include "foundation/drawing/BitmapTools.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "platform/GlobalMemory.h"
#include "platform/Setup.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/DeviceContexts.h"

namespace {

// A section with these bytes as its pixels.
struct Section {
  // The bytes go in as they lie in memory, so they must include the padding of each row to four
  // bytes and can't be longer than the section. The positive height puts the bottom row first. The
  // two colours matter only at one bit.
  Section(int width, int height, int bits, std::vector<int> bytes) {
    struct {
      BITMAPINFOHEADER header = {.biSize = 40, .biPlanes = 1};
      RGBQUAD colors[2] = {{0, 0, 0, 0}, {1, 2, 3, 0}};
    } info;
    info.header.biWidth = width;
    info.header.biHeight = height;
    info.header.biBitCount = static_cast<WORD>(bits);
    handle = CreateDIBSection(nullptr, reinterpret_cast<BITMAPINFO*>(&info), DIB_RGB_COLORS,
                              reinterpret_cast<void**>(&pixels), nullptr, 0);
    for (size_t i = 0; i < bytes.size(); ++i) pixels[i] = static_cast<BYTE>(bytes[i]);
    count = static_cast<int>(bytes.size());
  }
  ~Section() { DeleteObject(handle); }
  // Pointers don't convert to int, so the braces pick the constructor from a range, which widens
  // each byte.
  std::vector<int> Bytes() const { return {pixels, pixels + count}; }

  HBITMAP handle;
  BYTE* pixels;
  int count;
};

TEST(BitmapTools, HandleTheAlphaOfSections) {
  Section section(2, 1, 32, {200, 100, 50, 128, 9, 9, 9, 0});
  EXPECT_EQ(DIBSectionHasAlpha(section.handle), 1);
  // 200 * 128 / 255 is 100, and 100 and 50 become 50 and 25 likewise; the pixel with alpha 0 turns
  // black.
  EXPECT_EQ(PremultiplyDIBSectionAlpha(section.handle, FALSE), 1);
  EXPECT_EQ(section.Bytes(), (std::vector<int>{100, 50, 25, 128, 0, 0, 0, 0}));
  EXPECT_EQ(SetDIBSectionAlpha(section.handle, 0), 1);
  EXPECT_EQ(DIBSectionHasAlpha(section.handle), 0);

  Section keyed(3, 1, 32, {5, 6, 7, 9, 5, 6, 8, 0, 5, 6, 7, 0});
  // With TRUE the old alpha doesn't matter: the colour 5, 6, 7 becomes transparent and the other
  // one opaque, and the colours stay as they are.
  EXPECT_EQ(PremultiplyDIBSectionAlpha(keyed.handle, TRUE), 1);
  EXPECT_EQ(keyed.Bytes(), (std::vector<int>{5, 6, 7, 0, 5, 6, 8, 255, 5, 6, 7, 0}));

  Section other(1, 1, 24, {200, 100, 50, 255});
  HBITMAP plain = CreateBitmap(1, 1, 1, 32, nullptr);
  for (HBITMAP bitmap : {other.handle, plain, HBITMAP{}}) {
    EXPECT_EQ(PremultiplyDIBSectionAlpha(bitmap, FALSE), 0);
    EXPECT_EQ(DIBSectionHasAlpha(bitmap), 0);
    EXPECT_EQ(SetDIBSectionAlpha(bitmap, 1), 0);
  }
  DeleteObject(plain);
}

TEST(BitmapTools, PackBitmapsOfEveryDepth) {
  struct {
    int bits;
    std::vector<int> bytes;
    int packedBits;
    std::vector<int> packed;  // behind the header
  } rows[] = {
      {1, {0x40, 0, 0, 0}, 1, {0, 0, 0, 0, 1, 2, 3, 0, 0x40, 0, 0, 0}},
      {16, {0xFF, 0x7F, 0, 0x7C}, 24, {255, 255, 255, 0, 0, 255, 0, 0}},
      {24, {1, 2, 3, 4, 5, 6, 0, 0}, 24, {1, 2, 3, 4, 5, 6, 0, 0}},
      {32, {1, 2, 3, 9, 4, 5, 6, 8}, 32, {1, 2, 3, 9, 4, 5, 6, 8}},
  };
  // Sixteen bits are widened to 24: with five bits a colour, 0x7FFF is white and 0x7C00 is red.
  // Two pixels of three bytes take 6 and are padded to 8.
  for (auto& row : rows) {
    Section section(2, 1, row.bits, row.bytes);
    HGLOBAL block = BitmapToPackedDIB(section.handle, nullptr);
    auto* bytes = static_cast<const BYTE*>(GlobalLock(block));
    ASSERT_NE(bytes, nullptr) << row.bits;
    BITMAPINFOHEADER header;
    std::memcpy(&header, bytes, sizeof header);
    EXPECT_EQ(header.biWidth, 2) << row.bits;
    EXPECT_EQ(header.biBitCount, row.packedBits);
    EXPECT_EQ(std::vector<int>(bytes + 40, bytes + 40 + row.packed.size()), row.packed) << row.bits;
    GlobalUnlock(block);
    GlobalFree(block);
  }
  EXPECT_EQ(BitmapToPackedDIB(nullptr, nullptr), nullptr);
}

TEST(BitmapTools, CopyAPart) {
  Section section(2, 2, 32, {1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0, 4, 0, 0, 0});
  HBITMAP copy = CopyBitmapArea(section.handle, 1, 0, 1, 2);
  HGLOBAL block = BitmapToPackedDIB(copy, nullptr);
  auto* bytes = static_cast<const BYTE*>(GlobalLock(block));
  ASSERT_NE(bytes, nullptr);
  // One pixel of 32 bits fills a row of the copy, so the column 2, 4 lies right behind the 40
  // bytes of the header, four bytes apart.
  EXPECT_EQ(bytes[40], 2);
  EXPECT_EQ(bytes[44], 4);
  GlobalUnlock(block);
  GlobalFree(block);
  DeleteObject(copy);
  EXPECT_EQ(CopyBitmapArea(nullptr, 0, 0, 1, 1), nullptr);
  EXPECT_EQ(CopyBitmapArea(section.handle, 0, 0, 0, 1), nullptr);
}

TEST(BitmapTools, TellTheScreensDepth) {
  struct {
    int screen, told;
  } rows[] = {{8, 8}, {15, 16}, {16, 16}, {24, 24}, {32, 24}};
  for (auto& row : rows) {
    platform::SetScreenDepth(row.screen);
    EXPECT_EQ(GetScreenBitDepth(), row.told);
  }
  platform::SetScreenDpi(0);
  EXPECT_EQ(GetScreenBitDepth(), 0);
  platform::SetScreenDpi(96);
}

}  // namespace
