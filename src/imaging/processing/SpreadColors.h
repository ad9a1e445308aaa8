// Colours where there were none, for whoever looks at a pixel's neighbours.
#pragma once

#include "imaging/core/DIBHandle.h"

// Makes an image with alpha opaque: the colours around a transparent place go on in it. False without memory.
bool SpreadColors(const CDIBHandle& image);
