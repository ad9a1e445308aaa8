#include "ui/buttons/ButtonPictures.h"

#include <utility>

#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/Text.h"

void ButtonIcon::Release() {
  if (hIcon) DestroyIcon(std::exchange(hIcon, nullptr));
  size = {0, 0};
}

bool GetIconSize(HICON icon, SIZE* size) {
  ICONINFO info = {};
  if (!GetIconInfo(icon, &info)) return false;
  CBitmap mask(info.hbmMask), color(info.hbmColor);
  *size = {static_cast<LONG>(2 * info.xHotspot), static_cast<LONG>(2 * info.yHotspot)};
  return true;
}

HBITMAP MakeMask(HBITMAP bitmap, SIZE size, COLORREF transparent) {
  HBITMAP mask = CreateBitmap(size.cx, size.cy, 1, 1, nullptr);
  if (!mask) return nullptr;
  CMemoryDC source, target;
  SelectedObject usedBitmap(source, bitmap), usedMask(target, mask);
  SetBkColor(source, transparent);
  BitBlt(target, 0, 0, size.cx, size.cy, source, 0, 0, SRCCOPY);
  SetTextColor(source, RGB(255, 255, 255));
  SetBkColor(source, RGB(0, 0, 0));
  BitBlt(source, 0, 0, size.cx, size.cy, target, 0, 0, SRCAND);
  return mask;
}

COLORREF GreyOf(COLORREF color) {
  auto grey =
      static_cast<uint8_t>(GetRValue(color) * 0.299 + GetGValue(color) * 0.587 + GetBValue(color) * 0.114);
  return RGB(grey, grey, grey);
}

COLORREF DarkenColor(COLORREF color, double factor) {
  if (!(factor > 0 && factor <= 1)) return color;
  auto darker = [&](uint8_t channel) {
    return static_cast<uint8_t>(channel - static_cast<int>(channel * factor));
  };
  return RGB(darker(GetRValue(color)), darker(GetGValue(color)), darker(GetBValue(color)));
}

namespace {

COLORREF DarkerOf(COLORREF color) { return DarkenColor(color, 0.25); }

// A copy as the screen has it, with every pixel but those of the one colour changed.
HBITMAP CopyChanged(HBITMAP bitmap, SIZE size, COLORREF kept, COLORREF (*change)(COLORREF)) {
  HDC screen = GetDC(nullptr);
  HBITMAP copy = CreateCompatibleBitmap(screen, size.cx, size.cy);
  ReleaseDC(nullptr, screen);
  if (!copy) return nullptr;
  CMemoryDC source, target;
  SelectedObject usedBitmap(source, bitmap), usedCopy(target, copy);
  for (int y = 0; y < size.cy; ++y) {
    for (int x = 0; x < size.cx; ++x) {
      COLORREF color = GetPixel(source, x, y);
      SetPixel(target, x, y, color == kept ? color : change(color));
    }
  }
  return copy;
}

}  // namespace

HBITMAP MakeGreyBitmap(HBITMAP bitmap, SIZE size, COLORREF transparent) {
  return CopyChanged(bitmap, size, transparent, GreyOf);
}
HBITMAP MakeDarkerBitmap(HBITMAP bitmap, SIZE size, COLORREF transparent) {
  return CopyChanged(bitmap, size, transparent, DarkerOf);
}

namespace {

HICON CopyIcon(HICON icon, COLORREF (*change)(COLORREF)) {
  ICONINFO info = {};
  if (!GetIconInfo(icon, &info)) return nullptr;
  CBitmap mask(info.hbmMask), color(info.hbmColor);
  BITMAP size;
  // Black and white icons have no colours to change.
  if (!color || !GetObjectW(color, sizeof(size), &size)) return nullptr;
  CBitmap changed(CopyChanged(color, {size.bmWidth, size.bmHeight}, RGB(0, 0, 0), change));
  info.hbmColor = changed;
  return changed ? CreateIconIndirect(&info) : nullptr;
}

}  // namespace

HICON MakeGreyIcon(HICON icon) { return CopyIcon(icon, GreyOf); }
HICON MakeDarkerIcon(HICON icon) { return CopyIcon(icon, DarkerOf); }
