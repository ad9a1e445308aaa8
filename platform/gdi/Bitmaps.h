// Bitmaps whose pixels the module reads and writes itself.
#pragma once

#include "platform/Types.h"
#include "platform/gdi/BitmapHeaders.h"

inline constexpr DWORD BI_RGB = 0;
inline constexpr DWORD BI_BITFIELDS = 3;  // 16 and 32 bits; three masks behind the header tell the channels

inline constexpr UINT DIB_RGB_COLORS = 0;  // the table holds colours
inline constexpr UINT DIB_PAL_COLORS = 1;  // the table holds 16-bit indices into the context's palette

// The colour table goes on behind its first entry.
struct BITMAPINFO {
  BITMAPINFOHEADER bmiHeader;
  RGBQUAD bmiColors[1];
};
static_assert(sizeof(BITMAPINFO) == 44);

struct BITMAP {
  LONG bmType, bmWidth, bmHeight, bmWidthBytes;
  WORD bmPlanes, bmBitsPixel;
  void* bmBits;
};
static_assert(sizeof(BITMAP) == 32);

struct DIBSECTION {
  BITMAP dsBm;
  BITMAPINFOHEADER dsBmih;
  DWORD dsBitfields[3];
  HANDLE dshSection;
  DWORD dsOffset;
};
static_assert(sizeof(DIBSECTION) == 104);

// A bitmap with cleared pixels, whose address goes to `bits`. A positive height stores the lowest row first,
// a negative one the uppermost. Rows start at 4 bytes. Null for layouts that drawing doesn't know. `section`
// must be null: the memory is always the bitmap's own.
HBITMAP CreateDIBSection(HDC context, const BITMAPINFO* info, UINT usage, void** bits, HANDLE section,
                         DWORD offset);

// A bitmap for masks, of 1 bit, or for colours, of 32. Its rows come from `bits`, each beginning at 2 bytes;
// without them it is clear. Of other depths there are only sections.
HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits);
// As the screen has it, or monochrome where the context holds a monochrome bitmap (a new one in memory does).
HBITMAP CreateCompatibleBitmap(HDC context, int width, int height);

// Describes a font in a LOGFONTW, or a bitmap: 104 bytes for one from CreateDIBSection, else a BITMAP of 32.
// Answers how many were written. Heights come without a sign, whatever the order of the rows.
int GetObjectW(HGDIOBJ object, int size, void* description);

// Writes rows into `bits` in the layout that the header asks for, which for 8 bits and less must be the
// bitmap's own, and its colours behind the header. Answers how many rows. The first one is the lowest when
// the height is positive.
int GetDIBits(HDC context, HBITMAP bitmap, UINT first, UINT count, void* bits, BITMAPINFO* info, UINT usage);

// Colours of the bitmap that is selected into the context; answers how many there were.
UINT GetDIBColorTable(HDC context, UINT first, UINT count, RGBQUAD* colors);
// Changes them where the bitmap is a section; answers how many it took.
UINT SetDIBColorTable(HDC context, UINT first, UINT count, const RGBQUAD* colors);
