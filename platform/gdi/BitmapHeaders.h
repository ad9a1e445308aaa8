// The records in front of a device-independent bitmap's pixels, as files and memory blocks hold them.
#pragma once

#include "platform/Types.h"

struct BITMAPINFOHEADER {
  DWORD biSize;
  LONG biWidth, biHeight;
  WORD biPlanes, biBitCount;
  DWORD biCompression, biSizeImage;
  LONG biXPelsPerMeter, biYPelsPerMeter;
  DWORD biClrUsed, biClrImportant;
};
// The record is laid over bytes from outside, so its size must not depend on the compiler's
// padding.
static_assert(sizeof(BITMAPINFOHEADER) == 40);

struct BITMAPCOREHEADER {
  DWORD bcSize;
  WORD bcWidth, bcHeight, bcPlanes, bcBitCount;
};
static_assert(sizeof(BITMAPCOREHEADER) == 12);

struct RGBQUAD {
  BYTE rgbBlue, rgbGreen, rgbRed, rgbReserved;
};

// Red is the lowest byte, the reverse of RGBQUAD: RGB(1, 2, 3) is 0x030201. Each part keeps only
// its low 8 bits, so 256 counts as 0.
constexpr COLORREF RGB(int red, int green, int blue) {
  return static_cast<BYTE>(red) | static_cast<BYTE>(green) << 8 | static_cast<BYTE>(blue) << 16;
}
constexpr BYTE GetRValue(COLORREF color) { return static_cast<BYTE>(color); }
constexpr BYTE GetGValue(COLORREF color) { return static_cast<BYTE>(color >> 8); }
constexpr BYTE GetBValue(COLORREF color) { return static_cast<BYTE>(color >> 16); }
