/*
 * Draws ticks, dots and the embossed form of disabled pictures. Both emboss functions reduce the
 * picture to a mask of 1 bit, then lay a dark shape over a light one that sits a pixel further
 * right and down. They differ in how the mask is made and in whether the picture's bitmap serves
 * as workspace.
 */
#include "ui/menu/MenuMarks.h"

#include "platform/classlib/GdiObjects.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/SystemSettings.h"

namespace {

// The brush where a mask of 1 bit is black, else what is there. The second one is for a mask whose colours
// the context lends, white for black.
constexpr DWORD kBrushWhereBlack = 0xB8074A, kBrushWhereWhite = 0xE20746;

}  // namespace

void DrawTick(HDC context, int x, int y, COLORREF color) {
  CPen pen(CreatePen(PS_SOLID, 1, color));
  SelectedObject used(context, pen);
  // Seven columns of three pixels, as LineTo leaves out its end point: the first covers rows 2 to
  // 4, the lowest one rows 4 to 6.
  for (int top : {2, 3, 4, 3, 2, 1, 0}) {
    MoveToEx(context, x, y + top, nullptr);
    LineTo(context, x++, y + top + 3);
  }
}

void DrawDot(HDC context, int x, int y, COLORREF color) {
  CPen pen(CreatePen(PS_SOLID, 1, color));
  CBrush brush(CreateSolidBrush(color));
  SelectedObject usedPen(context, pen), usedBrush(context, brush);
  Ellipse(context, x, y, x + 6, y + 6);
}

void EmbossImage(HDC context, POINT place, SIZE size, HDC image, COLORREF background) {
  const auto& [width, height] = size;
  CBitmap shape(CreateBitmap(width, height, 1, 1, nullptr));
  CMemoryDC mask;
  SelectedObject used(mask, shape);
  PatBlt(mask, 0, 0, width, height, WHITENESS);
  // In a copy to 1 bit, pixels of the source's background colour turn white and others black. The
  // second pass adds the highlight colour to the white, so the shape stays black.
  SetBkColor(image, GetSysColor(COLOR_3DFACE));
  BitBlt(mask, 0, 0, width, height, image, 0, 0, SRCCOPY);
  SetBkColor(image, GetSysColor(COLOR_3DHIGHLIGHT));
  BitBlt(mask, 0, 0, width, height, image, 0, 0, SRCPAINT);

  FillSolidRect(image, {0, 0, width, height}, background);
  SetBkColor(image, RGB(0, 0, 0));
  SetTextColor(image, RGB(255, 255, 255));
  auto paint = [&](int offset, int color) {
    SelectedObject brush(image, GetSysColorBrush(color));
    BitBlt(image, offset, offset, width, height, mask, 0, 0, kBrushWhereWhite);
  };
  paint(0, COLOR_3DHIGHLIGHT);
  // A picture of 16 pixels covers 1 to 16 here and 0 to 15 in the last copy. What remains at 16 is
  // the light edge that the workspace has no room for.
  BitBlt(context, place.x + 1, place.y + 1, width, height, image, 0, 0, SRCCOPY);
  paint(1, COLOR_3DHIGHLIGHT);
  paint(0, COLOR_3DSHADOW);
  BitBlt(context, place.x, place.y, width, height, image, 0, 0, SRCCOPY);
}

void EmbossImageHdc(HDC context, POINT place, SIZE size, HDC image, COLORREF background) {
  const auto& [width, height] = size;
  struct {
    BITMAPINFOHEADER header;
    RGBQUAD colors[2];
  } info = {{}, {{0, 0, 0, 0}, {255, 255, 255, 0}}};
  info.header.biSize = sizeof(info.header);
  info.header.biWidth = width;
  info.header.biHeight = height;
  info.header.biPlanes = info.header.biBitCount = 1;
  void* bits = nullptr;
  CBitmap shape(
      CreateDIBSection(context, reinterpret_cast<BITMAPINFO*>(&info), DIB_RGB_COLORS, &bits, nullptr, 0));
  CMemoryDC mask;
  SelectedObject used(mask, shape);
  // The bitmap's colour table holds just black and white, so each pixel goes to the nearer of
  // them.
  BitBlt(mask, 0, 0, width, height, image, 0, 0, SRCCOPY);
  FillSolidRect(context, {place.x, place.y, place.x + width, place.y + height}, background);
  for (int offset : {1, 0}) {
    SelectedObject brush(context, GetSysColorBrush(offset ? COLOR_3DHIGHLIGHT : COLOR_3DSHADOW));
    BitBlt(context, place.x + offset, place.y + offset, width, height, mask, 0, 0, kBrushWhereBlack);
  }
}
