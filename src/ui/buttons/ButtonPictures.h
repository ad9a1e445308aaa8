// The pictures of buttons, and copies of them for other states.
#pragma once

#include "platform/classlib/GdiObjects.h"
#include "platform/gdi/Icons.h"

struct ButtonIcon {
  ButtonIcon() = default;
  ~ButtonIcon() { Release(); }
  ButtonIcon(const ButtonIcon&) = delete;
  ButtonIcon& operator=(const ButtonIcon&) = delete;
  void Release();

  HICON hIcon = nullptr;
  SIZE size = {0, 0};
};

struct ButtonBitmap {
  CBitmap bitmap, mask;
  SIZE size = {0, 0};
  COLORREF transparent = 0;
};

// Takes twice the hot spot, which lies in an icon's middle; false for no icon.
bool GetIconSize(HICON icon, SIZE* size);

// Monochrome: 1 where the bitmap has that colour, which becomes black in the bitmap itself. Null on failure.
HBITMAP MakeMask(HBITMAP bitmap, SIZE size, COLORREF transparent);

COLORREF GreyOf(COLORREF color);
// Moves each channel towards 0 by the factor, from 0 to 1; others change nothing.
COLORREF DarkenColor(COLORREF color, double factor);

// All but the transparent colour is changed; in icons that is black. Null on failure.
HBITMAP MakeGreyBitmap(HBITMAP bitmap, SIZE size, COLORREF transparent);
HBITMAP MakeDarkerBitmap(HBITMAP bitmap, SIZE size, COLORREF transparent);
HICON MakeGreyIcon(HICON icon);
HICON MakeDarkerIcon(HICON icon);
