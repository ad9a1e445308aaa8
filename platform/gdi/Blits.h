// Pixels onto a device context, from another one or from memory.
#pragma once

#include "platform/gdi/Bitmaps.h"

// Bits 16 to 23 are a truth table: the result for each of the eight ways in which a bit of the brush (4), of
// the source (2) and of the target (1) can meet.
inline constexpr DWORD SRCCOPY = 0x00CC0020;
inline constexpr DWORD SRCAND = 0x008800C6;
inline constexpr DWORD SRCPAINT = 0x00EE0086;
inline constexpr DWORD DSTINVERT = 0x00550009;
inline constexpr DWORD WHITENESS = 0x00FF0062;

inline constexpr int BLACKONWHITE = 1;
inline constexpr int COLORONCOLOR = 3;

// Colours become 1 in a monochrome bitmap where they equal the source's background colour. A monochrome
// bitmap shows its 0 in the target's text colour and its 1 in the target's background colour.
BOOL BitBlt(HDC context, int x, int y, int width, int height, HDC source, int xSource, int ySource,
            DWORD operation);
// The same without a source, with the selected brush.
BOOL PatBlt(HDC context, int x, int y, int width, int height, DWORD operation);

inline constexpr BYTE AC_SRC_OVER = 0;
struct BLENDFUNCTION {
  BYTE BlendOp, BlendFlags, SourceConstantAlpha, AlphaFormat;
};
// Lays a picture over the other, all of it equally dense: SourceConstantAlpha of 255. Both sizes are the
// same, but a source of one pixel covers the whole rectangle. The source's own alpha doesn't count.
BOOL AlphaBlend(HDC context, int x, int y, int width, int height, HDC source, int xSource, int ySource,
                int sourceWidth, int sourceHeight, BLENDFUNCTION how);

// Copies all pixels but those of one colour. Both sizes are the same.
BOOL TransparentBlt(HDC context, int x, int y, int width, int height, HDC source, int xSource, int ySource,
                    int sourceWidth, int sourceHeight, UINT transparent);

// CLR_INVALID outside the clip area. SetPixel answers the colour that the pixel could take.
COLORREF GetPixel(HDC context, int x, int y);
COLORREF SetPixel(HDC context, int x, int y, COLORREF color);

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
