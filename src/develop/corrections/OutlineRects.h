// Rectangles within the outline of a picture, such as its border after a warp.
#pragma once

#include "platform/Types.h"

// Moves points that lie outside a picture of that size to its nearest pixel.
void ClampPointsToImage(SIZE size, POINT* points, int count);
