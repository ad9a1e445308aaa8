// Rectangles that come with their corners in any order, or too large.
#pragma once

#include "platform/Types.h"

// The same area with left <= right and top <= bottom.
RECT NormalizeRect(const RECT& rect);

// Normalises the rectangle, then cuts it at the limits; answers what it has become.
RECT ClampRect(RECT& rect, int minLeft, int minTop, int maxRight, int maxBottom);
