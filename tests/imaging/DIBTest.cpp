/*
 * Checks the image class itself: row layout, palettes, single pixels, sizes that can't be
 * allocated, and the exchange of packed bitmaps in global memory. Two ways of counting meet here:
 * GetRow counts from the lowest row, the pixel functions from the top. Pack builds the blocks that
 * CreateFromGlobal reads, and the tests follow who owns a block afterwards: the image when it was
 * taken over, the caller when it was copied or refused.
 */
#include "imaging/core/DIB.h"

#include "ImagingTest.h"
#include "platform/GlobalMemory.h"

namespace {

using DIB = ImagingTest;

// Rows are padded to 4 bytes, but to 16 at 32 bits: 5 pixels need 20 bytes and get 32. A depth of
// 15 takes two bytes per pixel, so 32 pixels make 64.
TEST_F(DIB, RowsStartWhereTheirDepthWantsThem) {
  struct {
    int width, bits, stride;
  } rows[] = {{3, 32, 16}, {4, 32, 16}, {5, 32, 32}, {3, 24, 12}, {5, 24, 16},
              {10, 1, 4},  {33, 1, 8},  {3, 64, 24}, {32, 15, 64}};
  for (auto& r : rows) {
    CDIBHandle dib = NewDIB({.width = r.width, .height = 2, .bits = r.bits});
    EXPECT_EQ(dib->GetStride(), r.stride) << r.width << " x " << r.bits;
    EXPECT_EQ(dib->GetRow(1) - dib->GetRow(0), r.stride);
    EXPECT_EQ(dib->GetRow(-1), nullptr);
    EXPECT_EQ(dib->GetRow(2), nullptr);
  }
}

TEST_F(DIB, PalettesComeAsARampOfGreys) {
  CDIBHandle grey = NewDIB({.width = 2, .height = 2, .bits = 8, .colors = 16});
  // The 16 colours asked for don't count; an 8-bit image has its full ramp.
  EXPECT_EQ(grey->GetNumColors(), 256);
  EXPECT_EQ(grey->GetPalette()[255].rgbRed, 255);
  EXPECT_EQ(grey->GetPixelFormat(), kFormatGrey8);
  CDIBHandle bits = NewDIB({.width = 2, .height = 2, .bits = 1});
  EXPECT_EQ(bits->GetPalette()[0].rgbGreen, 0);
  EXPECT_EQ(bits->GetPalette()[1].rgbGreen, 255);
  EXPECT_EQ(NewDIB({.width = 2, .height = 2})->GetPalette(), nullptr);
}

TEST_F(DIB, ReadsPixelsFromTheTop) {
  CDIBHandle dib = NewDIB({.width = 2, .height = 2});
  std::memset(dib->GetBits(), 0, dib->GetImageSize());
  const BYTE color[] = {10, 20, 30};
  dib->SetPixel24(1, 0, color);
  // Pixel (1, 0) lies in memory row 2 - 1 - 0 = 1 and starts at byte 3.
  EXPECT_EQ(dib->GetRow(1)[3], 10) << "the top row is the last one in memory";
  BYTE bgra[4];
  dib->GetPixelBGRA(bgra, 1, 0);
  EXPECT_EQ(std::vector<int>(bgra, bgra + 4), (std::vector<int>{10, 20, 30, 255}));
  // The buffer still holds 10 from the previous call, so the 0 proves that black is written and
  // the buffer isn't merely left alone.
  dib->GetPixelColor(bgra, 2, 0);
  EXPECT_EQ(bgra[0], 0) << "outside is black";
}

TEST_F(DIB, ReadsPixelsOfEveryDepth) {
  // Below 8 bits the first pixel has the highest bits, so 0x40 is the second of 1 bit and 0x0F the
  // second of 4. At 16 bits 0x7C1F holds red 31, green 0 and blue 31, each times 8. At 64 bits the
  // channels begin with red, and only the high byte of each counts: the 9s are dropped.
  struct {
    int bits;
    std::vector<BYTE> row;  // the second of two pixels is read
    int blue, green, red, alpha;
  } rows[] = {{1, {0x40}, 255, 255, 255, 255},
              {4, {0x0F}, 255, 255, 255, 255},
              {8, {0, 7}, 7, 7, 7, 255},
              {16, {0, 0, 0x1F, 0x7C}, 248, 0, 248, 255},
              {32, {0, 0, 0, 0, 1, 2, 3, 4}, 1, 2, 3, 4},
              {64, {0, 0, 0, 0, 0, 0, 0, 0, 9, 3, 9, 2, 9, 1, 9, 4}, 1, 2, 3, 4}};
  for (auto& r : rows) {
    CDIBHandle dib = NewDIB({.width = 2, .height = 1, .bits = r.bits});
    std::copy(r.row.begin(), r.row.end(), dib->GetRow(0));
    BYTE c[4];
    dib->GetPixelBGRA(c, 1, 0);
    EXPECT_EQ(std::vector<int>(c, c + 4), (std::vector<int>{r.blue, r.green, r.red, r.alpha})) << r.bits;
  }
}

TEST_F(DIB, RefusesSizesThatNoMemoryHolds) {
  // 65536 * 65537 is 65536 in 32 bits, which would look like a small image. Sizes must be worked
  // out in a wider type before anything is allocated.
  struct {
    const char* name;
    DIBShape shape;
  } rows[] = {{"sides whose product wraps", {.width = 65536, .height = 65537, .bits = 32}},
              {"negative", {.width = -5, .height = 5}},
              {"a row beyond 32 bits", {.width = 0x7FFFFFFF, .height = 1, .bits = 64}}};
  for (auto& r : rows) {
    // Starts each case without the mark that the one before it set.
    factory->ClearAllocationFailed();
    EXPECT_FALSE(NewDIB(r.shape)) << r.name;
    EXPECT_TRUE(factory->HasAllocationFailed()) << r.name;
  }
  EXPECT_TRUE(NewDIB({.width = 0, .height = 5})) << "an image without pixels is one";
}

// A packed bitmap as a host hands it over.
HGLOBAL Pack(BITMAPINFOHEADER header, size_t between, const std::vector<BYTE>& pixels) {
  HGLOBAL block = GlobalAlloc(0, sizeof(header) + between + pixels.size());
  auto* to = static_cast<BYTE*>(GlobalLock(block));
  // GlobalAlloc with flags 0 doesn't clear its memory, so whatever lies between header and pixels
  // is set to zero here.
  std::memset(to, 0, sizeof(header) + between);
  std::memcpy(to, &header, sizeof(header));
  std::copy(pixels.begin(), pixels.end(), to + sizeof(header) + between);
  GlobalUnlock(block);
  return block;
}

TEST_F(DIB, TakesPackedBitmapsOfEveryKind) {
  // Two rows of one pixel each. The 24-bit ones carry a fourth byte of padding, the 32-bit ones a
  // real fourth channel.
  const std::vector<BYTE> two24 = {1, 2, 3, 0, 4, 5, 6, 0}, two32 = {1, 2, 3, 9, 4, 5, 6, 9};
  // The first stored row is the lowest unless the height is negative, so blue is 4 at the top in
  // all cases but that one. The header of 108 bytes is the usual 40 and 68 more, which must be
  // stepped over like the 12 bytes of masks. A mark meant for 16-bit grey has no effect at 24
  // bits.
  struct {
    const char* name;
    LONG height;
    WORD bits;
    DWORD size, compression;
    size_t between;
    int top;  // blue of the upper pixel
  } rows[] = {{"plain", 2, 24, 40, 0, 0, 4},
              {"rows from the top", -2, 24, 40, 0, 0, 1},
              {"32 bits", 2, 32, 40, 0, 0, 4},
              {"a longer header", 2, 32, 108, 0, 68, 4},
              {"masks behind it", 2, 32, 40, 3, 12, 4},
              {"the mark of other pixels", 2, 24, 40, kCompressionGrey16, 0, 4}};
  for (bool copy : {false, true}) {
    for (auto& r : rows) {
      BITMAPINFOHEADER header{.biSize = r.size,
                              .biWidth = 1,
                              .biHeight = r.height,
                              .biPlanes = 1,
                              .biBitCount = r.bits,
                              .biCompression = r.compression};
      HGLOBAL block = Pack(header, r.between, r.bits == 24 ? two24 : two32);
      CDIBHandle dib = factory->CreateFromGlobal(block, copy);
      ASSERT_TRUE(dib) << r.name;
      BYTE c[3];
      dib->GetPixelColor(c, 0, 0);
      EXPECT_EQ(c[0], r.top) << r.name << (copy ? ", copied" : "");
      EXPECT_EQ(dib->GetPixelFormat(), r.bits == 24 ? kFormat24 : kFormat32) << r.name;
      // Only a copied block may be freed here; the other one already belongs to the image.
      // GlobalFree answers null when it succeeds.
      EXPECT_TRUE(!copy || GlobalFree(block) == nullptr) << "a copied block stays the caller's";
    }
  }
}

TEST_F(DIB, LeavesPackedBitmapsThatAnImageLivesIn) {
  HGLOBAL block =
      Pack({.biSize = 40, .biWidth = 1, .biHeight = 1, .biPlanes = 1, .biBitCount = 32}, 0, {1, 2, 3, 4});
  auto* pixel = static_cast<BYTE*>(GlobalLock(block)) + 40;
  {
    // An image that borrows memory inside the block. While it lives, the block can't be taken
    // over: the call still gives an image, but leaves the block with its 40 + 4 bytes.
    CDIBHandle tenant = factory->GetDIBUnowned({.width = 1, .height = 1, .bits = 32}, pixel);
    EXPECT_TRUE(factory->CreateFromGlobal(block, false));
    EXPECT_EQ(GlobalSize(block), 44u);
  }
  EXPECT_TRUE(factory->CreateFromGlobal(block, false));
  // With the tenant gone the same call takes the block over, and it is released with the temporary
  // image.
  EXPECT_EQ(GlobalSize(block), 0u);
}

TEST_F(DIB, RefusesPackedBitmapsThatPromiseTooMuch) {
  // Eight bytes follow each header. Three rows of 4 need 12, and the colour table of an 8-bit
  // bitmap alone needs 1024.
  struct {
    const char* name;
    BITMAPINFOHEADER header;
  } rows[] = {{"more rows than bytes", {.biSize = 40, .biWidth = 1, .biHeight = 3, .biBitCount = 24}},
              {"no width", {.biSize = 40, .biWidth = 0, .biHeight = 1, .biBitCount = 24}},
              {"a header behind the end", {.biSize = 4000, .biWidth = 1, .biHeight = 1, .biBitCount = 24}},
              {"colours behind the end", {.biSize = 40, .biWidth = 1, .biHeight = 1, .biBitCount = 8}}};
  for (auto& r : rows) {
    HGLOBAL block = Pack(r.header, 0, std::vector<BYTE>(8));
    EXPECT_FALSE(factory->CreateFromGlobal(block, false)) << r.name;
    // Freeing succeeds only if the refusal hasn't already released the block.
    EXPECT_EQ(GlobalFree(block), nullptr) << r.name << ": a refused block stays the caller's";
  }
}

TEST_F(DIB, ComesBackFromAGlobalBlock) {
  // A width of 5 leaves padding behind the pixels at each of these depths but 64.
  for (int bits : {1, 8, 24, 32, 64}) {
    CDIBHandle dib = MakePattern({.width = 5, .height = 3, .bits = bits});
    EXPECT_TRUE(SamePixels(factory->CreateFromGlobal(dib->CopyToGlobal(), false), dib)) << bits;
  }
}

}  // namespace
