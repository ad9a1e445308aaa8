/*
 * Draws into small pictures with the GDI functions and compares the result with rows of
 * characters, one for each pixel: '.' is black, 'o' white and '#' red. Where single values matter,
 * the tests read pixels, bits or return values instead. A Picture serves as a device context
 * wherever one is asked for, so colours, brushes and bitmaps set on it last until they are
 * replaced, and the order of the calls within a test counts.
 */
#include "platform/gdi/Brushes.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "tests/Canvas.h"

using tests::Picture;
using tests::Rows;

namespace {

// The source holds black, white, black, white; the target black, black, white, white; the brush is white.
TEST(BitBlt, FollowsTheTruthTable) {
  // The third byte of an operation is its truth table: the result for brush, source and target is
  // the bit at 4 * brush + 2 * source + target. With a white brush, 0xB8 (10111000) has bits 4 and
  // 5 set, so source 0 gives 1, and of bits 6 and 7 only 7, so source 1 gives the target. Black,
  // white, black, white over black, black, white, white thus becomes "o.oo".
  struct {
    const char* name;
    DWORD operation;
    const char* row;
  } rows[] = {
      {"copy", SRCCOPY, ".o.o"},
      {"and", SRCAND, "...o"},
      {"or", SRCPAINT, ".ooo"},
      {"white", WHITENESS, "oooo"},
      {"invert", DSTINVERT, "oo.."},
      {"brush where the source is 0", 0xB8074A, "o.oo"},
      {"brush where it is 1", 0xE20746, ".ooo"},
  };
  Picture source(4, 1);
  SetPixel(source, 1, 0, 0xFFFFFF);
  SetPixel(source, 3, 0, 0xFFFFFF);
  for (auto& row : rows) {
    // New for each row, since the operation before has overwritten its target.
    Picture target(4, 1);
    SetPixel(target, 2, 0, 0xFFFFFF);
    SetPixel(target, 3, 0, 0xFFFFFF);
    EXPECT_TRUE(BitBlt(target, 0, 0, 4, 1, source, 0, 0, row.operation));
    EXPECT_EQ(target.Rows(), Rows{row.row}) << row.name;
  }
}

// From colours to a mask, the source's background colour decides which pixels become 1. From a
// mask to colours, the target's own colours are used: the text colour for 0 and the background
// colour for 1.
TEST(BitBlt, TurnsColoursIntoMasksAndBack) {
  Picture colors(3, 1), mask(3, 1, 1);
  SetPixel(colors, 1, 0, RGB(255, 0, 0));
  SetPixel(colors, 2, 0, RGB(255, 255, 255));
  SetBkColor(colors, RGB(255, 0, 0));
  BitBlt(mask, 0, 0, 3, 1, colors, 0, 0, SRCCOPY);
  EXPECT_EQ(mask.Rows(), Rows{".o."});  // 1 where the background colour was

  // Black where the mask is 1, the rest stays: the way to cut a picture out.
  SetTextColor(colors, RGB(255, 255, 255));
  SetBkColor(colors, RGB(0, 0, 0));
  // The mask ".o." is first turned into white, black, white, and the AND with black, red, white
  // leaves only the last pixel.
  BitBlt(colors, 0, 0, 3, 1, mask, 0, 0, SRCAND);
  EXPECT_EQ(colors.Rows(), Rows{"..o"});
  SetTextColor(colors, RGB(255, 0, 0));
  // Now 0 is red and 1 still black, so the copy shows the mask reversed.
  BitBlt(colors, 0, 0, 3, 1, mask, 0, 0, SRCCOPY);
  EXPECT_EQ(colors.Rows(), Rows{"#.#"});

  // Masks keep their bits, and a section of 1 bit takes the nearer of its own colours.
  Picture other(3, 1, 1);
  BitBlt(other, 0, 0, 3, 1, mask, 0, 0, SRCCOPY);
  EXPECT_EQ(other.Rows(), mask.Rows());
  struct {
    // A header of 40 bytes for 3 by 1 pixels in one plane of 1 bit; the two colours must follow it
    // directly.
    BITMAPINFOHEADER header = {40, 3, 1, 1, 1};
    RGBQUAD colors[2] = {{0, 0, 0, 0}, {255, 255, 255, 0}};
  } info;
  BYTE* bits;
  HBITMAP section = CreateDIBSection(nullptr, reinterpret_cast<BITMAPINFO*>(&info), DIB_RGB_COLORS,
                                     reinterpret_cast<void**>(&bits), nullptr, 0);
  HGDIOBJ old = SelectObject(other, section);
  // The row is now red, nearly white, red. By the rule for masks the red pixels would become 1, as
  // red is made the background colour next; by the nearest colour, red goes to black and only the
  // middle pixel to white.
  SetPixel(colors, 1, 0, RGB(250, 240, 230));
  SetBkColor(colors, RGB(255, 0, 0));
  BitBlt(other, 0, 0, 3, 1, colors, 0, 0, SRCCOPY);
  // The leftmost pixel is the highest bit, so 0, 1, 0 is 0x40.
  EXPECT_EQ(*bits, 0x40);
  // A bitmap has to be out of its context before it is deleted.
  SelectObject(other, old);
  DeleteObject(section);
}

// Source and target are the same picture and overlap. The two red pixels at (0, 0) and (1, 1) show
// where each part went.
TEST(BitBlt, MovesPartsOfOnePicture) {
  Picture picture(5, 3);
  auto reset = [&] {
    PatBlt(picture, 0, 0, 5, 3, 0x000042);
    SetPixel(picture, 0, 0, 0xFF), SetPixel(picture, 1, 1, 0xFF);
  };
  reset();
  BitBlt(picture, 1, 1, 4, 2, picture, 0, 0, SRCCOPY);
  EXPECT_EQ(picture.Rows(), (Rows{"#....", ".#...", "..#.."}));
  reset();
  // The pixel at (1, 1) moves to (0, 0), and the one from (0, 0) falls outside. The last column
  // and row aren't reached.
  BitBlt(picture, -1, -1, 5, 3, picture, 0, 0, SRCCOPY);
  EXPECT_EQ(picture.Rows(), (Rows{"#....", ".....", "....."}));
  // What the source lacks stays as it is.
  reset();
  // Column 3 would come from column -1 and stays; column 4 comes from column 0 and turns red.
  BitBlt(picture, 3, 0, 2, 1, picture, -1, 0, SRCCOPY);
  EXPECT_EQ(picture.Rows(), (Rows{"#...#", ".#...", "....."}));
}

TEST(TransparentBlt, LeavesOutOneColour) {
  Picture source(3, 1), target(3, 1);
  SetPixel(source, 0, 0, RGB(255, 0, 0));
  SetPixel(target, 0, 0, RGB(255, 255, 255));
  SetPixel(target, 2, 0, RGB(255, 255, 255));
  // The last argument makes black the colour to leave out, so only the red pixel is copied and the
  // white one at the end survives.
  EXPECT_TRUE(TransparentBlt(target, 0, 0, 3, 1, source, 0, 0, 3, 1, 0));
  EXPECT_EQ(target.Rows(), Rows{"#.o"});
  // A source of another width is refused here instead of being stretched.
  EXPECT_FALSE(TransparentBlt(target, 0, 0, 3, 1, source, 0, 0, 2, 1, 0));
}

// Rows of all lengths, whatever the arithmetic takes at once.
TEST(AlphaBlend, MixesAllPixelsAlike) {
  // An odd width leaves a rest after steps of 2, 4, 8 or 16 pixels.
  constexpr int kWidth = 37;
  for (int opacity : {0, 1, 100, 128, 254, 255}) {
    Picture below(kWidth, 2), above(kWidth, 2), one(kWidth, 2);
    for (int x = 0; x < kWidth; ++x) {
      SetPixel(below, x, 0, RGB(x * 7, 255 - x, 128));
      SetPixel(above, x, 0, RGB(255 - x * 5, x, 3));
    }
    BitBlt(one, 0, 0, kWidth, 2, below, 0, 0, SRCCOPY);
    auto mixed = [&](COLORREF from, COLORREF to) {
      // Adding 127 rounds to the nearest. With opacity 100, 128 over 3 is (128 * 155 + 3 * 100 +
      // 127) / 255 = 79; without the 127 it would be 78.
      auto mix = [&](int a, int b) { return (a * (255 - opacity) + b * opacity + 127) / 255; };
      return RGB(mix(GetRValue(from), GetRValue(to)), mix(GetGValue(from), GetGValue(to)),
                 mix(GetBValue(from), GetBValue(to)));
    };
    BLENDFUNCTION how = {AC_SRC_OVER, 0, static_cast<BYTE>(opacity), 0};
    Picture result(kWidth, 2);
    BitBlt(result, 0, 0, kWidth, 2, below, 0, 0, SRCCOPY);
    // Starts at column 1, so that column 0 shows whether anything is written left of the
    // rectangle.
    EXPECT_TRUE(AlphaBlend(result, 1, 0, kWidth - 1, 1, above, 1, 0, kWidth - 1, 1, how));
    // One source pixel is stretched over the row, and the rectangle reaches one column past the
    // right edge, which must be cut off.
    EXPECT_TRUE(AlphaBlend(one, 1, 0, kWidth, 1, above, 4, 0, 1, 1, how));
    for (int x = 0; x < kWidth; ++x) {
      COLORREF from = GetPixel(below, x, 0);
      EXPECT_EQ(GetPixel(result, x, 0), x ? mixed(from, GetPixel(above, x, 0)) : from) << opacity << " " << x;
      EXPECT_EQ(GetPixel(one, x, 0), x ? mixed(from, GetPixel(above, 4, 0)) : from) << opacity << " " << x;
    }
    EXPECT_EQ(GetPixel(one, 5, 1), 0u) << "below the rectangle";
  }
}

TEST(Brushes, RepeatPatterns) {
  // Each row of a bitmap takes a whole number of 16-bit words, hence the zero bytes. The rows are
  // 0101 and 1010.
  const BYTE bits[] = {0x50, 0, 0xA0, 0};
  HBITMAP pattern = CreateBitmap(4, 2, 1, 1, bits);
  HBRUSH brush = CreatePatternBrush(pattern);
  // Deleted before the brush is used, so the brush can't depend on it.
  EXPECT_TRUE(DeleteObject(pattern));
  Picture picture(5, 3);
  SetTextColor(picture, RGB(255, 0, 0));
  SetBkColor(picture, RGB(0, 0, 0));
  RECT area = {1, 0, 5, 3};
  FillRect(picture, &area, brush);
  // Bits of 0 take the text colour, red, and the pattern is counted from the picture's corner, not
  // the rectangle's. Column 1 of the first row therefore has the second bit, 1, and is black.
  EXPECT_EQ(picture.Rows(), (Rows{"..#.#", ".#.#.", "..#.#"}));
  DeleteObject(brush);

  // Hatched in a colour of its own.
  brush = CreateHatchBrush(HS_FDIAGONAL, RGB(255, 255, 255));
  FillRect(picture, &area, brush);
  // The diagonal goes through the corner too, but (0, 0) lies outside the area, so the first row
  // shows none of it.
  EXPECT_EQ(picture.Rows(), (Rows{".....", ".o...", "..o.."}));
  DeleteObject(brush);
}

// Column 2 is the first one outside a picture of width 2.
TEST(Pixels, AreNotFoundOutside) {
  Picture picture(2, 2);
  EXPECT_EQ(SetPixel(picture, 2, 0, 0xFF), CLR_INVALID);
  EXPECT_EQ(GetPixel(picture, -1, 0), CLR_INVALID);
  EXPECT_EQ(GetPixel(nullptr, 0, 0), CLR_INVALID);
}

// Saved states form a stack, and going back to one drops those above it.
TEST(Contexts, KeepAndRestoreWhatIsSet) {
  Picture picture(2, 2);
  HBRUSH brush = CreateSolidBrush(0xFF);
  SetTextColor(picture, 1);
  int first = SaveDC(picture);
  SetTextColor(picture, 2);
  HGDIOBJ old = SelectObject(picture, brush);
  SaveDC(picture);
  // Only first and first + 1 exist. The failed call must leave both, or the next one couldn't
  // succeed.
  EXPECT_FALSE(RestoreDC(picture, first + 2));
  EXPECT_TRUE(RestoreDC(picture, first));
  // Setting returns the value before, so this reads the restored colour 1 while replacing it.
  EXPECT_EQ(SetTextColor(picture, 0), 1u);
  EXPECT_EQ(SelectObject(picture, brush), old);
  // Restoring the first state used up the second as well, so no last one is left.
  EXPECT_FALSE(RestoreDC(picture, -1));
  DeleteObject(brush);
}

}  // namespace
