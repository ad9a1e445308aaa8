// Brushes, which fill, and pens, which draw lines and the rims of shapes.
#pragma once

#include "platform/Types.h"

inline constexpr int PS_SOLID = 0;

HBRUSH CreateSolidBrush(COLORREF color);
// Repeats the bitmap, which may be deleted afterwards. Where it is monochrome, the context that is drawn on
// lends its text colour for 0 and its background colour for 1.
HBRUSH CreatePatternBrush(HBITMAP pattern);

inline constexpr int HS_HORIZONTAL = 0, HS_VERTICAL = 1, HS_FDIAGONAL = 2, HS_BDIAGONAL = 3, HS_CROSS = 4,
                     HS_DIAGCROSS = 5;
// Thin lines on the background colour of the context.
HBRUSH CreateHatchBrush(int style, COLORREF color);

// Solid, and one pixel wide; for LineTo also two, around a line that runs across or straight down.
HPEN CreatePen(int style, int width, COLORREF color);
