/*
 * Checks reading images from a swap file, whole or in strips, and using the striped ones like
 * others. Write puts a head of width, height, bits and bytes per row in front of raw pixels, and
 * ReadDIBFromDisk turns that file into an image. Striped images are then drawn on, drawn, scaled
 * and packed, since those paths must find their rows through the strips. The last test lists heads
 * that don't fit their pixels.
 */
#include <fstream>

#include "ImagingTest.h"
#include "imaging/drawing/DrawDIB.h"
#include "imaging/processing/ImagePlacement.h"
#include "imaging/scaling/ScaleDIB.h"
#include "platform/files/Paths.h"
#include "platform/gdi/DeviceContexts.h"
#include "tests/TempFolder.h"

namespace {

struct DIBSwapFile : ImagingTest {
  // The head in UTF-16, then the pixels.
  std::u16string Write(const std::string& head, const std::string& pixels) {
    // One name serves all calls, and opening it cuts off what the previous call left.
    std::ofstream file(folder.path + "/swap", std::ios::binary);
    // A zero byte after each ASCII character makes it UTF-16 with the low byte first.
    for (char c : head) file << c << '\0';
    file << pixels;
    file.close();
    return platform::DrivePath(folder.path + "/swap");
  }

  tests::TempFolder folder;
};

TEST_F(DIBSwapFile, PicturesInStripsTakeOthers) {
  CDIBHandle dib = factory->ReadDIBFromDisk(Write("2;2;24;6;", "abcdefghijkl"), true);
  ASSERT_TRUE(dib && dib->IsStriped());
  CDIBHandle white = NewDIB({.width = 1, .height = 1, .bits = 8});
  *white->GetRow(0) = 255;
  // Place (1, 0) counts from the top, which is memory row 1. Its first pixel, "ghi", stays, and
  // the second gets white in all three bytes.
  PlaceDIB24(white, dib, 1, 0);
  EXPECT_EQ(std::string(reinterpret_cast<char*>(dib->GetRow(1)), 6), "ghi\xFF\xFF\xFF");
}

TEST_F(DIBSwapFile, ReadsRowsInMemoryOrder) {
  for (bool strips : {false, true}) {
    // The space before the first number is accepted. Rows follow each other every 3 bytes, without
    // padding to 4.
    CDIBHandle dib = factory->ReadDIBFromDisk(Write(" 3;2;8;3;", "abcdef"), strips);
    ASSERT_TRUE(dib);
    EXPECT_EQ(dib->IsStriped(), strips);
    EXPECT_EQ(dib->GetPixelFormat(), kFormatGrey8);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(dib->GetRow(1)), 3), "def");
  }
  // Rows that are longer than those of the image.
  CDIBHandle dib = factory->ReadDIBFromDisk(Write("1;2;16;6;", "abcdefghijkl"), false);
  ASSERT_TRUE(dib);
  EXPECT_EQ(dib->GetPixelFormat(), kFormat555);
  // One pixel needs 2 bytes, but the file's rows take 6, so the second begins at byte 6.
  EXPECT_EQ(dib->GetRow(1)[0], 'g');
  EXPECT_EQ(factory->ReadDIBFromDisk(Write("2;1;32;8;", "abcdefgh"), false)->GetPixelFormat(), kFormat32);
}

TEST_F(DIBSwapFile, IsDrawnFromItsStrips) {
  CDIBHandle dib = factory->ReadDIBFromDisk(Write("1;1;24;3;", "abc"), true);
  HBITMAP bitmap = MakePattern({.width = 1, .height = 1})->CreateDIBSection();
  HDC context = CreateCompatibleDC(nullptr);
  HGDIOBJ previous = SelectObject(context, bitmap);
  EXPECT_TRUE(DrawDIB(dib, context, {0, 0, 1, 1}));
  // Takes the bitmap out of the context before an image takes it over, because GDI doesn't delete
  // a bitmap that is still selected.
  SelectObject(context, previous);
  DeleteDC(context);
  EXPECT_TRUE(SamePixels(factory->CreateFromHBITMAP(bitmap), dib));
}

TEST_F(DIBSwapFile, IsScaledFromItsStrips) {
  CDIBHandle dib = factory->ReadDIBFromDisk(Write("4;4;8;4;", std::string(16, 'a')), true);
  CDIBHandle half = ScaleDIBFast(dib, {2, 2}, false);
  ASSERT_TRUE(half);
  EXPECT_EQ(half->GetRow(1)[1], 'a');
}

TEST_F(DIBSwapFile, ComesBackFromAGlobalBlock) {
  // Rows of 12 bytes at 32 bits and of 15 at 24 bits are tighter than those of an ordinary image,
  // which would take 16 for both. The text is longer than any of these heads needs; the rest is
  // ignored.
  for (const char* head : {"3;2;32;12;", "5;2;24;15;", "1;3;64;8;"}) {
    CDIBHandle dib = factory->ReadDIBFromDisk(Write(head, "abcdefghijklmnopqrstuvwxyz0123456789"), true);
    ASSERT_TRUE(dib && dib->IsStriped());
    EXPECT_TRUE(SamePixels(factory->CreateFromGlobal(dib->CopyToGlobal(), false), dib)) << head;
  }
}

TEST_F(DIBSwapFile, RefusesWhatIsNotThere) {
  // Among them are a depth of 12, 8 bytes wanted where 6 follow, a missing fourth number, rows too
  // short for their width and a height beyond 32 bits. In "3;-2;8;-3;" the two signs cancel, so a
  // check of the product alone would let it pass.
  const char* heads[] = {
      "3;2;12;3;",  "3;2;8;4;",           "3;2;8;",         "-3;2;8;3;",          "3;2;8;-3;",
      "3;-2;8;-3;", "2147483647;2;64;3;", "3;2000000;8;0;", "3;99999999999;8;3;", ""};
  for (const char* head : heads) {
    // The mark would otherwise remain from the previous head and satisfy the check below.
    factory->ClearAllocationFailed();
    EXPECT_FALSE(factory->ReadDIBFromDisk(Write(head, "abcdef"), false)) << head;
    EXPECT_TRUE(factory->HasAllocationFailed()) << head;
  }
  EXPECT_FALSE(factory->ReadDIBFromDisk(u"", false));
  EXPECT_FALSE(factory->ReadDIBFromDisk(platform::DrivePath(folder.path + "/none"), false));
}

}  // namespace
