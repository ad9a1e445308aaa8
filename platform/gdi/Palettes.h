// Palettes: the colours that a context lends to bitmaps without a table of their own.
#pragma once

#include "platform/Types.h"

struct PALETTEENTRY {
  BYTE peRed, peGreen, peBlue, peFlags;
};

// The entries go on behind the first.
struct LOGPALETTE {
  WORD palVersion;  // 0x300
  WORD palNumEntries;
  PALETTEENTRY palPalEntry[1];
};

HPALETTE CreatePalette(const LOGPALETTE* palette);
// Answers the palette that was selected before.
HPALETTE SelectPalette(HDC context, HPALETTE palette, BOOL background);
// Answers how many entries it copied, or how many there are when `entries` is null.
UINT GetPaletteEntries(HPALETTE palette, UINT first, UINT count, PALETTEENTRY* entries);
