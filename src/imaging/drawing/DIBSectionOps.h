// Turning and reducing the platform's own bitmaps.
#pragma once

#include "platform/Types.h"

// A section with the pixels turned by 90, 180, 270 or -90 degrees, clockwise as a picture stored bottom-up
// shows it. With a palette its colours are those of the palette, else those of the source. Null on failure.
// `topDown` tells that the section begins with the uppermost row; so will the new one.
HBITMAP RotateDIBSection(HBITMAP bitmap, HPALETTE palette, int angle, bool topDown = false);

// A smaller section of 8 bits from one of 1 bit: each pixel tells which share of its area was set, as an
// index into a palette that runs from one colour to the other. Null on failure.
HBITMAP ReduceBilevelSectionToGrey(HBITMAP bitmap, HPALETTE palette, int width, int height);
