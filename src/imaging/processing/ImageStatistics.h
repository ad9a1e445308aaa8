// How bright an image is, and of what colour.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// The mean of all three colours, cut off, in the image's own units; 0 where nothing counts. A pixel counts
// when there is no mask, or where the mask isn't 0. -1 for images of another depth and for masks that don't
// cover the image.
int GetMeanBrightness24(const CDIBHandle& image, const CDIBHandle& mask);  // masks have 8 bits
// Masks have 8 or 16 bits, others count for none. So do the rows above the end of a lower mask.
int GetMeanBrightness64(const CDIBHandle& image, const CDIBHandle& mask);

// The mean of the rows' means, each cut off; black for all but 24-bit images.
COLORREF GetAverageColor24(const CDIBHandle& image);
