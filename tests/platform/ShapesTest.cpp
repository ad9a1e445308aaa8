/*
 * Draws shapes, gradients and edges into pictures a few pixels wide and checks the pixels, mostly
 * as rows of characters with "#" for red, "o" for white and "." for black. Each case starts on a
 * new picture, so nothing drawn before can hide a mistake. The expected pictures fix the rules for
 * borders: which end pixels belong to a shape, how slopes are rounded, and what clipping and a
 * moved origin do.
 */
#include "platform/gdi/Shapes.h"

#include <functional>

#include "platform/gdi/Brushes.h"
#include "platform/gdi/Gradients.h"
#include "tests/Canvas.h"

using tests::Picture;
using tests::Rows;

namespace {

// A red pen and a white brush on black.
struct Sheet : Picture {
  Sheet(int width, int height) : Picture(width, height) {
    // m_pen is declared further down but, as a member, is created before this body runs.
    SelectObject(*this, m_pen);
    SelectObject(*this, GetStockObject(WHITE_BRUSH));
  }
  ~Sheet() { DeleteObject(m_pen); }
  HPEN m_pen = CreatePen(PS_SOLID, 1, RGB(255, 0, 0));
};

TEST(Shapes, CoverStatedPixels) {
  HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
  // Right and bottom lie outside: the box covers columns 1 to 5 and rows 0 to 3.
  RECT box = {1, 0, 6, 4};
  struct {
    const char* name;
    std::function<void(HDC)> draw;
    Rows picture;
  } rows[] = {
      {"lines leave out their end",
       [](HDC dc) { MoveToEx(dc, 1, 3, nullptr), LineTo(dc, 1, 1), LineTo(dc, 5, 1); },
       {".......", ".####..", ".#.....", ".#....."}},
      {"slanting line",
       [](HDC dc) { MoveToEx(dc, 4, 3, nullptr), LineTo(dc, 1, 0); },
       {".......", "..#....", "...#...", "....#.."}},
      {"wide frame, each pixel turned over once",
       [](HDC dc) {
         HPEN pen = CreatePen(PS_SOLID, 2, RGB(255, 0, 0));
         // The pen is deleted while selected and must still draw the four lines. R2_XORPEN turns
         // black to red and a second time back to black, so a pixel covered by two of the lines
         // would show as a gap at the corners.
         SelectObject(dc, pen), DeleteObject(pen), SetROP2(dc, R2_XORPEN);
         MoveToEx(dc, 1, 1, nullptr), LineTo(dc, 5, 1), LineTo(dc, 5, 3), LineTo(dc, 1, 3), LineTo(dc, 1, 1);
       },
       {"######.", "######.", "######.", "######."}},
      {"rectangle", [](HDC dc) { Rectangle(dc, 1, 0, 6, 4); }, {".#####.", ".#ooo#.", ".#ooo#.", ".#####."}},
      {"round corners",
       [](HDC dc) { RoundRect(dc, 0, 0, 7, 4, 5, 5); },
       {".#####.", "#ooooo#", "#ooooo#", ".#####."}},
      {"hollow",
       [](HDC dc) { SelectObject(dc, GetStockObject(NULL_BRUSH)), Rectangle(dc, 1, 0, 6, 4); },
       {".#####.", ".#...#.", ".#...#.", ".#####."}},
      {"triangle",
       [](HDC dc) {
         // The sides move one column per row, and the tip at (3, 3) is drawn.
         POINT points[] = {{0, 0}, {3, 3}, {6, 0}};
         Polygon(dc, points, 3);
       },
       {"#######", ".#ooo#.", "..#o#..", "...#..."}},
      {"steep triangle, even on both sides",
       [](HDC dc) {
         // The sides move two columns in three rows. The left one passes 1.67 and 2.33, both
         // rounded to 2; the right one passes 4.33 and 3.67, both rounded to 4. Rounding in one
         // direction only would make the triangle lopsided.
         POINT points[] = {{1, 0}, {3, 3}, {5, 0}};
         Polygon(dc, points, 3);
       },
       {".#####.", "..#o#..", "..#o#..", "...#..."}},
      {"filled", [&](HDC dc) { FillRect(dc, &box, red); }, {".#####.", ".#####.", ".#####.", ".#####."}},
      {"framed", [&](HDC dc) { FrameRect(dc, &box, red); }, {".#####.", ".#...#.", ".#...#.", ".#####."}},
      {"focus", [&](HDC dc) { DrawFocusRect(dc, &box); }, {".o.o.o.", ".......", ".o...o.", "..o.o.."}},
      {"focus twice",
       [&](HDC dc) { DrawFocusRect(dc, &box), DrawFocusRect(dc, &box); },
       {".......", ".......", ".......", "......."}},
      {"a hole in the clip area",
       [&](HDC dc) { ExcludeClipRect(dc, 2, 1, 4, 3), FillRect(dc, &box, red); },
       {".#####.", ".#..##.", ".#..##.", ".#####."}},
      {"within the clip area",
       [&](HDC dc) { IntersectClipRect(dc, 2, 1, 4, 3), FillRect(dc, &box, red); },
       {".......", "..##...", "..##...", "......."}},
      {"another origin",
       [](HDC dc) { SetWindowOrgEx(dc, 10, 20, nullptr), Rectangle(dc, 11, 20, 14, 23); },
       {".###...", ".#o#...", ".###...", "......."}},
      {"far outside",
       [](HDC dc) {
         // The width of this rectangle doesn't fit into an int. Of its frame only the bottom, row
         // 1, crosses the picture; row 0 is filling. The line runs out of the picture on the
         // right.
         Rectangle(dc, INT32_MIN, INT32_MIN, INT32_MAX, 2), MoveToEx(dc, 0, 3, nullptr),
             LineTo(dc, INT32_MAX, 3);
       },
       {"ooooooo", "#######", ".......", "#######"}},
  };
  for (auto& row : rows) {
    Sheet sheet(7, 4);
    // Restoring takes back the clip area, origin and objects a case has chosen, so they don't
    // affect how the picture is read, and red is no longer selected when it is deleted.
    SaveDC(sheet);
    row.draw(sheet);
    RestoreDC(sheet, -1);
    EXPECT_EQ(sheet.Rows(), row.picture) << row.name;
  }
  DeleteObject(red);
}

// Two half discs and the rectangle between them, as a bar with round ends is drawn, leave no gap.
TEST(Chord, MeetsWhatStandsBesideIt) {
  // An even and an odd height; half is 3 for both.
  for (int height : {6, 7}) {
    Sheet sheet(20, height);
    HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
    SelectObject(sheet, red);
    int half = height / 2;
    // The arc runs counterclockwise from top to bottom, so this is the left half. Column half - 1
    // belongs to it and column half stays free for the rectangle.
    Chord(sheet, 0, 0, height, height, half, 0, half, height);
    Rows left = sheet.Rows();
    EXPECT_EQ(left[1][static_cast<size_t>(half) - 1], '#');
    EXPECT_EQ(left[1][static_cast<size_t>(half)], '.');
    Rectangle(sheet, half, 0, 20 - half, height);
    // From bottom to top, the same direction gives the right half. With height 7 it begins at
    // column 16, which the rectangle has already filled.
    Chord(sheet, 20 - height, 0, 20, height, 20 - height + half, height, 20 - height + half, 0);
    Rows bar = sheet.Rows();
    for (auto& row : bar) {
      // Each row must read the same backwards. Columns 3 to 16 are the rectangle's, and they have
      // to be red throughout.
      EXPECT_EQ(row, std::string(row.rbegin(), row.rend())) << height;
      EXPECT_EQ(row.substr(3, 14), std::string(14, '#')) << height;
    }
    // The corner stays black while the middle row reaches the very edge, so the ends are round and
    // not cut off.
    EXPECT_EQ(bar[0][0], '.') << height;
    EXPECT_NE(bar[static_cast<size_t>(half)][0], '.') << height;
    DeleteObject(red);
  }
}

TEST(Gradients, RunBetweenTheirColours) {
  using namespace Gdiplus;
  Picture picture(3, 8);
  auto grey = [&](int x, int y) { return static_cast<int>(GetRValue(GetPixel(picture, x, y))); };
  Graphics graphics(picture);
  // Covers column 1 alone; columns 0 and 2 must stay black.
  RectF area(1, 0, 1, 8);
  LinearGradientBrush down(area, Color(0xFF505050), Color(0xFF101010), LinearGradientModeVertical);
  EXPECT_EQ(graphics.FillRectangle(&down, area), Ok);
  EXPECT_EQ(grey(0, 0), 0);
  EXPECT_EQ(grey(2, 0), 0);
  // From 0x50 to 0x10 are 64 steps over 8 rows, 8 for each: row 3 has 80 - 24 = 56. A difference
  // of 2 is allowed for rounding.
  for (int y = 0; y < 8; ++y) EXPECT_NEAR(grey(1, y), 0x50 - 8 * y, 2) << y;

  // White that fades away to the left, over the grey.
  LinearGradientBrush glow(Point(0, 0), Point(2, 0), Color(0x00FFFFFF), Color(0xFFFFFFFF));
  // In column 0 the white is fully transparent and leaves black. Column 1 lies halfway to the
  // opaque end, so 80 and 255 mix to about 167.
  graphics.FillRectangle(&glow, 0, 0, 2, 8);
  EXPECT_EQ(grey(0, 0), 0);
  EXPECT_NEAR(grey(1, 0), (0x50 + 0xFF) / 2, 2);
  EXPECT_NE(graphics.FillRectangle(nullptr, area), Ok);

  // Colours have 16 bits here, so 0x5000 is the 0x50 of the gradient before. The second corner
  // lies outside, which leaves column 2.
  const TRIVERTEX corners[] = {{2, 0, 0x5000, 0, 0, 0}, {3, 8, 0x1000, 0, 0, 0}};
  // outside names corner 2 where only 0 and 1 are given, so that call has to fail.
  const GRADIENT_RECT rectangle = {0, 1}, outside = {0, 2};
  EXPECT_TRUE(GradientFill(picture, corners, 2, &rectangle, 1, GRADIENT_FILL_RECT_V));
  for (int y = 0; y < 8; ++y) EXPECT_EQ(grey(2, y), 0x50 - 8 * y) << y;
  EXPECT_FALSE(GradientFill(picture, corners, 2, &outside, 1, GRADIENT_FILL_RECT_V));
}

TEST(Edges, AreLightAndShadow) {
  // "." is shadow, "o" light; what isn't drawn stays "#".
  auto draw = [](UINT edge, UINT sides) {
    Picture picture(4, 4);
    RECT all = {0, 0, 4, 4};
    HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
    // Painted red first, so that pixels the edge leaves alone can be told from drawn ones.
    FillRect(picture, &all, red);
    DeleteObject(red);
    EXPECT_TRUE(DrawEdge(picture, &all, edge, sides));
    return picture.Rows();
  };
  EXPECT_EQ(draw(EDGE_ETCHED, BF_TOP), (Rows{"????", "oooo", "####", "####"}));
  // Where a dark and a light side meet, at the top right and bottom left, the corner is light.
  EXPECT_EQ(draw(BDR_SUNKENOUTER, BF_RECT), (Rows{"???o", "?##o", "?##o", "oooo"}));
}

}  // namespace
