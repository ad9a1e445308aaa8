/*
 * Rotates a section by right angles and shrinks a 1-bit section to an 8-bit one. Both functions
 * read the source through GetSectionInfo, have the platform allocate a new section and write the
 * pixels straight into its memory. The source bitmap is neither changed nor deleted, and the
 * caller owns the result. Where a palette gives the colours, CreateWithPalette makes the section.
 */
#include "imaging/drawing/DIBSectionOps.h"

#include <algorithm>

#include "imaging/drawing/DIBSections.h"
#include "imaging/processing/FlipRotate.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"

namespace {

// A section whose colours are the first ones of the palette.
HBITMAP CreateWithPalette(SectionInfo info, HPALETTE palette) {
  // DIB_PAL_COLORS makes the platform read the table as 16-bit indices into the selected palette.
  // `info` is a copy, so the caller keeps its colours.
  auto* indices = reinterpret_cast<WORD*>(info.colors);
  for (int i = 0; i < 256; ++i) indices[i] = static_cast<WORD>(i);
  HDC context = GetDC(nullptr);
  HPALETTE previous = SelectPalette(context, palette, FALSE);
  HBITMAP bitmap = CreateDIBSection(context, info.Get(), DIB_PAL_COLORS, nullptr, nullptr, 0);
  if (previous) SelectPalette(context, previous, FALSE);
  ReleaseDC(nullptr, context);
  return bitmap;
}

BITMAP BitmapOf(HBITMAP section) {
  BITMAP bitmap = {};
  GetObjectW(section, sizeof bitmap, &bitmap);
  return bitmap;
}

uint8_t* RowOf(const BITMAP& bitmap, int y) {
  return static_cast<uint8_t*>(bitmap.bmBits) + ptrdiff_t{bitmap.bmWidthBytes} * y;
}

// How many of the samples in an area are set. They lie on a grid of at most some 30 by 30.
struct Samples {
  int set, all;
};

Samples CountSet(const BITMAP& source, int left, int right, int top, int bottom) {
  // An area 60 wide gets a step of 4 and 15 samples, the first at 2. One 29 wide gets a step of 1
  // and 29 samples.
  int stepX = std::max(1, (right - left) / 15), stepY = std::max(1, (bottom - top) / 15);
  Samples samples = {0, 0};
  for (int y = top + stepY / 2; y < bottom; y += stepY) {
    const uint8_t* row = RowOf(source, y);
    for (int x = left + stepX / 2; x < right; x += stepX) {
      // The highest bit is the leftmost pixel: x = 10 reads bit 5 of byte 1.
      samples.set += row[x / 8] >> (7 - x % 8) & 1;
      ++samples.all;
    }
  }
  return samples;
}

}  // namespace

HBITMAP RotateDIBSection(HBITMAP bitmap, HPALETTE palette, int angle, bool topDown) {
  DIBSECTION section;
  SectionInfo info;
  if (angle % 360 == 0 || angle % 90 != 0 || !GetSectionInfo(bitmap, section, info)) return nullptr;
  SIZE size = GetRightAngleRotatedSize({info.header.biWidth, info.header.biHeight}, angle);
  info.header.biWidth = size.cx, info.header.biHeight = topDown ? -size.cy : size.cy;
  HBITMAP turned = palette ? CreateWithPalette(info, palette)
                           : CreateDIBSection(nullptr, info.Get(), DIB_RGB_COLORS, nullptr, nullptr, 0);
  if (!turned) return nullptr;
  auto* to = static_cast<uint8_t*>(BitmapOf(turned).bmBits);
  // The rotation gets a positive height even for a top-down section; the sign of the angle
  // accounts for the row order instead.
  info.header.biHeight = size.cy;
  // Read from below, the picture is a mirrored one.
  if (IP_RotateRightAngleBits(&section.dsBmih, static_cast<uint8_t*>(section.dsBm.bmBits), &info.header, to,
                              topDown ? -angle : angle))
    return turned;
  DeleteObject(turned);
  return nullptr;
}

HBITMAP ReduceBilevelSectionToGrey(HBITMAP bitmap, HPALETTE palette, int width, int height) {
  DIBSECTION section;
  SectionInfo source;
  PALETTEENTRY entries[256];
  auto levels = static_cast<int>(GetPaletteEntries(palette, 0, 256, entries));
  if (levels == 0 || !GetSectionInfo(bitmap, section, source)) return nullptr;
  const BITMAP& from = section.dsBm;
  if (from.bmBitsPixel != 1 || width <= 0 || height <= 0) return nullptr;
  // With no side enlarged, each target pixel covers at least one source pixel, so `all` can't be 0
  // in the division below.
  if (width > from.bmWidth || height > from.bmHeight) return nullptr;

  SectionInfo info{{.biSize = sizeof(BITMAPINFOHEADER), .biWidth = width, .biHeight = height, .biPlanes = 1}};
  info.header.biBitCount = 8;
  info.header.biClrUsed = info.header.biClrImportant = static_cast<DWORD>(levels);
  info.header.biXPelsPerMeter = info.header.biYPelsPerMeter = 72;
  HBITMAP reduced = CreateWithPalette(info, palette);
  if (!reduced) return nullptr;

  bool rises = source.colors[0].rgbGreen < source.colors[1].rgbGreen;
  // Compares by green whether colour 1 is the brighter one and whether the palette grows brighter.
  // If the two disagree, the levels are mirrored.
  bool sameOrder = rises == (entries[0].peGreen < entries[levels - 1].peGreen);
  BITMAP to = BitmapOf(reduced);
  // Neighbouring areas share an edge, so they leave no gap: 10 pixels on 4 places give the edges
  // 0, 2, 5, 7, 10.
  auto edge = [](int at, int size, int places) { return static_cast<int>(int64_t{at} * size / places); };
  for (int y = 0; y < height; ++y) {
    int top = edge(y, from.bmHeight, height), bottom = edge(y + 1, from.bmHeight, height);
    for (int x = 0; x < width; ++x) {
      auto [set, all] =
          CountSet(from, edge(x, from.bmWidth, width), edge(x + 1, from.bmWidth, width), top, bottom);
      // With 16 levels and 100 of 225 samples set, the level is 6, or 9 when mirrored.
      int level = (levels - 1) * set / all;
      RowOf(to, y)[x] = static_cast<uint8_t>(sameOrder ? level : levels - 1 - level);
    }
  }
  return reduced;
}
