// A soft blur with a far reach. At the picture's edges only the pixels inside count.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

// Into an image of the source's size and kind, which may be the source. The radius lies between 1 and 248
// pixels. The first takes 24 bits and greys of 8 bits whose pixels are their brightness, the second 64 bits,
// whose alpha stays, and 16-bit greys. False for others, and when stopped; the callback hears after each row.
bool IP_SquaredTentBlur8(const CDIBHandle& source, const CDIBHandle& result, int radius,
                         const Progress& progress = {});
bool IP_SquaredTentBlur16(const CDIBHandle& source, const CDIBHandle& result, int radius,
                          const Progress& progress = {});
