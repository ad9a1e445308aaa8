// Pictures from memory onto a device context.
#pragma once

#include "platform/gdi/Bitmaps.h"

inline constexpr DWORD SRCCOPY = 0x00CC0020;

inline constexpr int BLACKONWHITE = 1;
inline constexpr int COLORONCOLOR = 3;

// Draws pixel by pixel. `bits` holds `lines` rows of the picture from `firstLine` on. In a picture stored
// bottom-up, ySource counts from its lowest row. Answers the rows that were there to draw, 0 on failure.
int SetDIBitsToDevice(HDC context, int x, int y, DWORD width, DWORD height, int xSource, int ySource,
                      UINT firstLine, UINT lines, const void* bits, const BITMAPINFO* info, UINT usage);

// Stretches a part of the picture over a rectangle, by repeating and leaving out pixels. Only SRCCOPY.
// Answers the height of the picture, 0 on failure.
int StretchDIBits(HDC context, int x, int y, int width, int height, int xSource, int ySource, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation);

// Answers the mode that was set before.
int SetStretchBltMode(HDC context, int mode);
