// Rectangles of a part of a picture, as its render needs them.
#pragma once

#include "platform/Types.h"

// Moves the rectangle from one point to the other and keeps what then lies in the picture, with its last row
// and column as the limits. `cut` gets what goes at the left and the top, where something does. False when
// nothing stays.
bool ClipOffsetRectToImage(const RECT& source, POINT to, POINT from, SIZE image, POINT& cut, RECT& result);

// The rectangle as it lies in another one, from whose upper left corner it counts then.
RECT MakeRectRelative(const RECT& outer, const RECT& rect);
