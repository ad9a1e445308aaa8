// Grey planes of 8 and 16 bits as selections: made, combined, measured, cut and pasted. A pixel is set when
// it isn't 0. Those that make an image answer an empty one where sizes or depths don't suit, the others
// change nothing then.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// Set wherever a 24-bit image doesn't have that colour.
CDIBHandle CreateMaskFromColorKey(const CDIBHandle& source, COLORREF key);

// 8 bits, from masks of any format; 255 leaves the other one as it is.
CDIBHandle MultiplyGreyMasks(const CDIBHandle& a, const CDIBHandle& b);
// Of 8 bits each.
bool MaxGreyMasksInPlace(const CDIBHandle& a, const CDIBHandle& b);

// The first and the last set column and row, y counted from the top; of an image with alpha those that aren't
// transparent. Without any set pixel it is {width, height, 0, 0}. An image that has neither greys nor alpha
// is set as a whole: {0, 0, width, height}.
RECT GetNonZeroBounds(const CDIBHandle& image);

// The pixels, not the table. False for images that aren't grey.
bool InvertGreyDIB(const CDIBHandle& image);

// Moves what lies under an 8-bit mask into a new image, and leaves `fill` in its place, with 16 bits as the
// high byte.
CDIBHandle CutMaskedGreyPixels(const CDIBHandle& grey, const CDIBHandle& mask, uint8_t fill);
// Copies what lies under an 8-bit mask, between 8 and 16 bits as well, as far as all three images reach.
void PasteGreyPixelsByMask(const CDIBHandle& target, const CDIBHandle& source, const CDIBHandle& mask);

void FillDIB16(const CDIBHandle& image, WORD value);

// The cheapest of 64 and 24 bits and greys of 16 and 8 bits, whose pixels are then their brightness. False,
// and the handle empty, when there is no way or no memory.
bool ConvertToWorkingFormat(CDIBHandle& image);
