#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

#include "platform/Errors.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"
#include "platform/gdi/Shapes.h"

namespace {

struct Info {
  BITMAPINFOHEADER header;
  RGBQUAD colors[256];

  Info(int width, int height, int bits, DWORD compression = BI_RGB)
      : header{.biSize = 40, .biWidth = width, .biHeight = height, .biPlanes = 1}, colors{} {
    header.biBitCount = static_cast<WORD>(bits);
    header.biCompression = compression;
  }
  const BITMAPINFO* Get() const { return reinterpret_cast<const BITMAPINFO*>(this); }
};

// A section that is selected into a context of its own.
struct Canvas {
  explicit Canvas(const Info& info, UINT usage = DIB_RGB_COLORS) {
    bitmap = CreateDIBSection(dc, info.Get(), usage, &memory, nullptr, 0);
    old = SelectObject(dc, bitmap);
    GetObjectW(bitmap, sizeof section, &section);
  }
  ~Canvas() {
    SelectObject(dc, old);
    EXPECT_TRUE(DeleteObject(bitmap));
    EXPECT_TRUE(DeleteDC(dc));
  }
  BYTE* Row(int y) const { return static_cast<BYTE*>(memory) + section.dsBm.bmWidthBytes * y; }

  HDC dc = CreateCompatibleDC(nullptr);
  void* memory = nullptr;
  HBITMAP bitmap;
  HGDIOBJ old;
  DIBSECTION section = {};
};

std::vector<int> Bytes(const BYTE* from, int count) { return {from, from + count}; }

TEST(Sections, HaveStatedRowsAndRefuseOthers) {
  struct {
    const char* name;
    int width, height, bits;
    DWORD compression;
    int rowBytes;  // 0: refused
  } rows[] = {
      {"1 bit", 33, 2, 1, 0, 8},
      {"4 bits", 9, 2, 4, 0, 8},
      {"24 bits", 3, 2, 24, 0, 12},
      {"32 bits, not padded further", 3, 2, 32, 0, 12},
      {"uppermost row first", 3, -2, 24, 0, 12},
      {"grey words", 3, 2, 16, 1000, 0},
      {"wide", 3, 2, 64, 1001, 0},
      {"padded", 3, 2, 32, 1002, 0},
      {"64 bits", 3, 2, 64, 0, 0},
      {"no width", 0, 2, 24, 0, 0},
      {"no height", 3, 0, 24, 0, 0},
      {"beyond 4 GB", 1 << 20, 1 << 20, 24, 0, 0},
  };
  for (auto& row : rows) {
    void* bits = &row;
    HBITMAP bitmap = CreateDIBSection(nullptr, Info(row.width, row.height, row.bits, row.compression).Get(),
                                      0, &bits, nullptr, 0);
    EXPECT_EQ(bitmap != nullptr, row.rowBytes != 0) << row.name;
    EXPECT_EQ(bits != nullptr, row.rowBytes != 0) << row.name;
    if (!bitmap) continue;
    DIBSECTION section;
    EXPECT_EQ(GetObjectW(bitmap, sizeof section, &section), 104) << row.name;
    EXPECT_EQ(section.dsBm.bmWidthBytes, row.rowBytes) << row.name;
    EXPECT_EQ(section.dsBm.bmBits, bits) << row.name;
    EXPECT_EQ(section.dsBmih.biHeight, 2) << row.name;
    DeleteObject(bitmap);
    EXPECT_EQ(GetObjectW(bitmap, sizeof section, &section), 0) << row.name;
  }
}

TEST(Sections, OtherBitmapsTellLess) {
  Canvas canvas(Info(1, 1, 24));
  DIBSECTION section;
  EXPECT_EQ(GetObjectW(canvas.old, sizeof section, &section), 32);
}

TEST(Sections, TakeTheirColoursFromTheContext) {
  struct {
    LOGPALETTE head = {0x300, 3, {{10, 20, 30, 0}}};
    PALETTEENTRY more[2] = {{40, 50, 60, 0}, {70, 80, 90, 0}};
  } colors;
  HPALETTE palette = CreatePalette(&colors.head);
  HDC dc = GetDC(nullptr);
  HGDIOBJ usual = GetCurrentObject(dc, OBJ_PAL);
  EXPECT_EQ(GetPaletteEntries(static_cast<HPALETTE>(usual), 0, 0, nullptr), 20u);
  EXPECT_EQ(SelectPalette(dc, palette, FALSE), usual);

  Info info(4, 1, 8);
  info.header.biClrUsed = 3;
  const WORD indices[] = {2, 0, 7};  // the last one isn't in the palette
  std::memcpy(info.colors, indices, sizeof indices);
  HBITMAP bitmap = CreateDIBSection(dc, info.Get(), DIB_PAL_COLORS, nullptr, nullptr, 0);
  HDC memory = CreateCompatibleDC(dc);
  SelectObject(memory, bitmap);
  RGBQUAD table[256];
  ASSERT_EQ(GetDIBColorTable(memory, 0, 256, table), 3u);
  EXPECT_EQ(Bytes(&table[0].rgbBlue, 12), (std::vector<int>{90, 80, 70, 0, 30, 20, 10, 0, 0, 0, 0, 0}));

  PALETTEENTRY entries[256];
  EXPECT_EQ(GetPaletteEntries(palette, 1, 256, entries), 2u);
  EXPECT_EQ(entries[1].peRed, 70);
  DeleteDC(memory);
  DeleteObject(bitmap);
  DeleteObject(palette);
  ReleaseDC(nullptr, dc);
}

// A red, a green, a blue and a white pixel, drawn into every depth, leave what that depth makes of them.
TEST(SetDIBitsToDevice, WritesEveryDepth) {
  const BYTE pixels[] = {0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255};
  struct {
    const char* name;
    int bits;
    std::vector<int> bytes;
  } rows[] = {
      {"1 bit", 1, {0x10}},  // only white is nearer to the second colour
      {"4 bits", 4, {0x23, 0x01}},
      {"8 bits", 8, {2, 3, 0, 1}},
      {"16 bits", 16, {0, 0x7C, 0xE0, 3, 31, 0, 0xFF, 0x7F}},
      {"24 bits", 24, Bytes(pixels, 12)},
      {"32 bits", 32, {0, 0, 255, 0, 0, 255, 0, 0, 255, 0, 0, 0, 255, 255, 255, 0}},
  };
  for (auto& row : rows) {
    Info info(4, 1, row.bits);
    if (row.bits <= 8) info.colors[1] = {255, 255, 255, 0};
    if (row.bits == 4 || row.bits == 8) {
      info.colors[0] = {200, 0, 0, 0};
      info.colors[2] = {0, 0, 200, 0};
      info.colors[3] = {0, 200, 0, 0};
    }
    Canvas canvas(info);
    EXPECT_EQ(SetDIBitsToDevice(canvas.dc, 0, 0, 4, 1, 0, 0, 0, 1, pixels, Info(4, 1, 24).Get(), 0), 1)
        << row.name;
    EXPECT_EQ(Bytes(canvas.Row(0), static_cast<int>(row.bytes.size())), row.bytes) << row.name;
  }
}

// A picture of one column whose rows are 1, 2, 3 in memory, drawn onto a column of five.
TEST(SetDIBitsToDevice, PlacesRows) {
  struct {
    const char* name;
    int height, y;
    DWORD rows;
    int ySource;
    UINT first, lines;
    int answer;
    std::vector<int> column;  // from the top
  } rows[] = {
      {"bottom-up", 3, 0, 3, 0, 0, 3, 3, {3, 2, 1, 0, 0}},
      {"top-down", -3, 1, 3, 0, 0, 3, 3, {0, 1, 2, 3, 0}},
      {"upper two", 3, 0, 2, 1, 0, 3, 3, {3, 2, 0, 0, 0}},
      {"lower two, top-down", -3, 0, 2, 1, 0, 3, 3, {2, 3, 0, 0, 0}},
      {"second row comes alone", 3, 0, 3, 0, 1, 1, 1, {0, 1, 0, 0, 0}},
      {"above the upper edge", 3, -1, 3, 0, 0, 3, 3, {2, 1, 0, 0, 0}},
      {"below the lower edge", 3, 4, 3, 0, 0, 3, 3, {0, 0, 0, 0, 3}},
      {"far outside", 3, INT32_MAX, 3, 0, 0, 3, 3, {0, 0, 0, 0, 0}},
      {"no rows", 3, 0, 3, 0, 3, 1, 0, {0, 0, 0, 0, 0}},
  };
  const BYTE pixels[] = {1, 1, 1, 0, 2, 2, 2, 0, 3, 3, 3, 0};
  for (auto& row : rows) {
    Canvas canvas(Info(1, -5, 24));
    EXPECT_EQ(SetDIBitsToDevice(canvas.dc, 0, row.y, 1, row.rows, 0, row.ySource, row.first, row.lines,
                                pixels, Info(1, row.height, 24).Get(), 0),
              row.answer)
        << row.name;
    std::vector<int> column;
    for (int y = 0; y < 5; ++y) column.push_back(canvas.Row(y)[0]);
    EXPECT_EQ(column, row.column) << row.name;
  }
}

TEST(SetDIBitsToDevice, RefusesWhatItCannotRead) {
  BYTE pixels[16] = {};
  Canvas canvas(Info(1, 1, 24));
  EXPECT_EQ(SetDIBitsToDevice(canvas.dc, 0, 0, 1, 1, 0, 0, 0, 1, pixels, Info(1, 1, 32, 1002).Get(), 0), 0);
  HDC gone = CreateCompatibleDC(nullptr);
  DeleteDC(gone);
  EXPECT_EQ(SetDIBitsToDevice(gone, 0, 0, 1, 1, 0, 0, 0, 1, pixels, Info(1, 1, 24).Get(), 0), 0);
}

TEST(StretchDIBits, RepeatsAndLeavesOutPixels) {
  BYTE pixels[] = {0, 1, 2, 3, 4, 5, 6, 7};  // the second row is the upper one
  Info info(4, 2, 8);
  for (int i = 0; i < 8; ++i) info.colors[i] = {static_cast<BYTE>(i), 0, 0, 0};
  Canvas canvas(Info(10, -4, 32));
  SetStretchBltMode(canvas.dc, COLORONCOLOR);
  EXPECT_EQ(StretchDIBits(canvas.dc, 1, -1, 8, 4, 0, 0, 4, 2, pixels, info.Get(), 0, SRCCOPY), 2);
  EXPECT_EQ(StretchDIBits(canvas.dc, 0, 3, 2, 1, 0, 0, 4, 2, pixels, info.Get(), 0, SRCCOPY), 2);
  auto row = [&](int y) {
    std::vector<int> blue;
    for (int x = 0; x < 10; ++x) blue.push_back(canvas.Row(y)[4 * x]);
    return blue;
  };
  EXPECT_EQ(row(0), (std::vector<int>{0, 4, 4, 5, 5, 6, 6, 7, 7, 0}));
  EXPECT_EQ(row(1), (std::vector<int>{0, 0, 0, 1, 1, 2, 2, 3, 3, 0}));
  EXPECT_EQ(row(3), (std::vector<int>{1, 3, 0, 0, 0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(StretchDIBits(canvas.dc, 0, 0, 9, 9, 0, 0, 5, 2, pixels, info.Get(), 0, SRCCOPY), 0);
}

std::vector<std::string> DrawEllipse(int mode, const XFORM* transform, RECT r) {
  Canvas canvas(Info(9, -7, 24));
  std::memset(canvas.memory, 9, canvas.section.dsBmih.biSizeImage);
  SetGraphicsMode(canvas.dc, mode);
  EXPECT_EQ(SetWorldTransform(canvas.dc, transform), transform && mode == GM_ADVANCED);
  SelectObject(canvas.dc, GetStockObject(WHITE_BRUSH));
  EXPECT_TRUE(Ellipse(canvas.dc, r.left, r.top, r.right, r.bottom));
  std::vector<std::string> picture;
  for (int y = 0; y < 7; ++y) {
    std::string& line = picture.emplace_back();
    for (int x = 0; x < 9; ++x)
      line += canvas.Row(y)[3 * x] == 0 ? '#' : canvas.Row(y)[3 * x] == 255 ? 'o' : '.';
  }
  return picture;
}

TEST(Ellipse, HasARimAndTurnsWithTheWorld) {
  using Picture = std::vector<std::string>;
  const Picture flat = {".........", ".........", "..#####..", ".#ooooo#.",
                        "..#####..", ".........", "........."};
  EXPECT_EQ(DrawEllipse(GM_COMPATIBLE, nullptr, {1, 2, 8, 5}), flat);
  XFORM same = {1, 0, 0, 1, 0, 0}, turned = {0, 1, -1, 0, 7, -1};
  EXPECT_EQ(DrawEllipse(GM_COMPATIBLE, &turned, {1, 2, 8, 5}), flat);
  EXPECT_EQ(DrawEllipse(GM_ADVANCED, &same, {1, 2, 7, 4}), flat);
  EXPECT_EQ(
      DrawEllipse(GM_ADVANCED, &turned, {1, 2, 7, 4}),
      (Picture{"....#....", "...#o#...", "...#o#...", "...#o#...", "...#o#...", "...#o#...", "....#...."}));
}

TEST(DeviceContexts, KeepWhatIsSelected) {
  Canvas* canvas = new Canvas(Info(1, 1, 24));
  HDC dc = CreateCompatibleDC(nullptr);
  SelectObject(dc, canvas->bitmap);
  delete canvas;
  BYTE pixel[4] = {1, 2, 3};
  EXPECT_EQ(SetDIBitsToDevice(dc, 0, 0, 1, 1, 0, 0, 0, 1, pixel, Info(1, 1, 24).Get(), 0), 1);
  EXPECT_TRUE(DeleteObject(GetStockObject(BLACK_PEN)));
  EXPECT_NE(SelectObject(dc, GetStockObject(BLACK_PEN)), nullptr);
  EXPECT_TRUE(DeleteDC(dc));
  EXPECT_FALSE(DeleteDC(dc));
}

}  // namespace
