// Hands colours to the platform's contexts.
#pragma once

#include "platform/gdi/BitmapHeaders.h"

// At most 256 colours, made brighter by the gamma; the caller deletes the palette. Null without memory.
HPALETTE CreateLogicalPalette(const RGBQUAD* colors, int count, double gamma);

// As many of the colours that stand behind the header; null above 8 bits.
HPALETTE CreatePaletteFromHeader(const BITMAPINFOHEADER* header, int count);
