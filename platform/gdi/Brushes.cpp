/*
 * Creates brushes and pens and hands them out as handles. A hatch brush is a pattern brush over a
 * small monochrome tile, marked and coloured afterwards.
 */
#include "platform/gdi/Brushes.h"

#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Objects.h"

using namespace platform;

HBRUSH CreateSolidBrush(COLORREF color) { return NewHandle<HBRUSH>(std::make_shared<Brush>(color)); }

HBRUSH CreatePatternBrush(HBITMAP pattern) {
  auto bitmap = FromHandle<Bitmap>(pattern);
  if (!bitmap) return nullptr;
  auto brush = std::make_shared<Brush>(0);
  // The brush shares ownership, so the bitmap outlives the deletion of its own handle.
  brush->pattern = std::move(bitmap);
  return NewHandle<HBRUSH>(std::move(brush));
}

HBRUSH CreateHatchBrush(int style, COLORREF color) {
  // Where a tile of 8 pixels each way has its lines.
  auto isLine = [&](int x, int y) {
    switch (style) {
      case HS_HORIZONTAL: return y == 4;
      case HS_VERTICAL: return x == 4;
      case HS_FDIAGONAL: return x == y;
      case HS_BDIAGONAL: return x == 7 - y;
      case HS_CROSS: return x == 4 || y == 4;
      default: return x == y || x == 7 - y;
    }
  };
  if (style < HS_HORIZONTAL || style > HS_DIAGCROSS) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  // Two bytes per row, because CreateBitmap expects rows to begin at 2 bytes; the second stays 0.
  // Lines are the 0 bits: for HS_VERTICAL each row is 0xF7.
  BYTE rows[8][2] = {};
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x)
      if (!isLine(x, y)) rows[y][0] |= static_cast<BYTE>(0x80 >> x);
  HBITMAP tile = CreateBitmap(8, 8, 1, 1, rows);
  HBRUSH brush = CreatePatternBrush(tile);
  DeleteObject(tile);
  if (auto made = FromHandle<Brush>(brush)) {
    made->color = color;
    made->isHatched = true;
  }
  return brush;
}

HPEN CreatePen(int style, int width, COLORREF color) {
  // Widths of 0 and less pass too, and give the thin pen.
  if (style != PS_SOLID || width > 2) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto pen = std::make_shared<Pen>(color);
  pen->isWide = width == 2;
  return NewHandle<HPEN>(std::move(pen));
}
