// Copies of the platform's bitmaps, and the alpha of 32-bit DIB sections.
#pragma once

#include "platform/Types.h"

// A movable block with header, colours and pixels; the stock palette serves without one. Null on failure.
HGLOBAL BitmapToPackedDIB(HBITMAP bitmap, HPALETTE palette);

// A new bitmap, as the screen has it, with that part of the old one. The caller deletes it.
HBITMAP CopyBitmapArea(HBITMAP bitmap, int x, int y, int width, int height);

// The bits of a pixel on the screen: 16 also for 15, and 24 for more than that; 0 without a screen.
int GetScreenBitDepth();

// These answer 0 when the bitmap is no 32-bit DIB section.

// Multiplies each channel by the alpha. With a colour key every pixel counts as opaque at first, and those
// like the first in memory become transparent.
int PremultiplyDIBSectionAlpha(HBITMAP bitmap, BOOL colorKey);
// Whether a pixel has any alpha.
int DIBSectionHasAlpha(HBITMAP bitmap);
int SetDIBSectionAlpha(HBITMAP bitmap, uint8_t alpha);
