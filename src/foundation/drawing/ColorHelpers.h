// Colour tables of bitmap headers, and colours made lighter.
#pragma once

#include "platform/gdi/BitmapHeaders.h"

// How many colours follow the header; a header of 12 bytes is taken for a BITMAPCOREHEADER.
int GetDIBColorCount(const BITMAPINFOHEADER* header);

// The bytes that those colours take.
int GetDIBColorTableSize(const BITMAPINFOHEADER* header);

// Moves each channel towards white by `factor`; a factor outside 0 < factor <= 1 changes nothing.
COLORREF LightenColor(COLORREF color, double factor);
