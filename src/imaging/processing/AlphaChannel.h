// The alpha channel of 32- and 64-bit images: moved, split off, set, flattened and masked. Functions that
// make an image answer an empty handle when a format doesn't suit; those that write into one answer false and
// leave it as it was.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// Both images have the same size and format.
bool CopyAlphaChannel(const CDIBHandle& source, const CDIBHandle& target);
// 0 is transparent, 1 opaque.
bool SetAlphaConstant(const CDIBHandle& image, float alpha);

// A grey image, 8 or 16 bits deep as the source's channels are.
CDIBHandle SplitAlphaChannel(const CDIBHandle& source);
// The plane is a grey image of the target's size, 8 or 16 bits deep.
bool MergeAlphaChannel(const CDIBHandle& plane, const CDIBHandle& target);

// A 32-bit image over a solid colour, as 24 bits.
CDIBHandle FlattenAlphaOntoColor(const CDIBHandle& source, COLORREF background);

CDIBHandle PremultiplyAlpha(const CDIBHandle& source);
CDIBHandle UnpremultiplyAlpha(const CDIBHandle& source);

// A copy that is transparent wherever the mask, an 8-bit image of the same size, is 0. Cutting makes the
// image itself transparent everywhere else.
CDIBHandle CopyMaskedAlpha(const CDIBHandle& image, const CDIBHandle& mask);
CDIBHandle CutMaskedAlpha(const CDIBHandle& image, const CDIBHandle& mask);

// An opaque 32-bit tile of two by two squares in two greys.
CDIBHandle CreateCheckerboardDIB(int size, uint8_t level1, uint8_t level2);
// A 24-bit image as 32 bits, with a band that fades out around the middle and a transparent square.
CDIBHandle CreateAlphaPatternImage(const CDIBHandle& source);
