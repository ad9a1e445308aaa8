// Masks in the shape of an ellipse with a soft rim.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/Types.h"

// The ellipse of a mask; y counts rows in memory.
struct MaskEllipse {
  POINT axis, center;  // it is as long as these two are apart, and lies along the line between them
  double width;
};

// A mask of 8 bits that is black inside the ellipse and white around it, or the other way round. The rim is
// as soft as `feather` per cent of the ellipse, at least 1. Empty when it fails or is stopped.
CDIBHandle CreateEllipseMaskDIB(SIZE size, MaskEllipse ellipse, bool invert, int feather,
                                const Progress& progress = {});
