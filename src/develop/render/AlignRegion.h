// Which part of a sensor's mosaic gives a rectangle all its colours.
#pragma once

#include "platform/Types.h"

struct DevelopRenderRequest;

// Grows the region until its pattern begins as the whole picture's does and its pixels have the neighbours
// that they need. The answer is the old region within the new one.
RECT AlignRegionForDemosaic(const DevelopRenderRequest& request, SIZE size, RECT& region);
