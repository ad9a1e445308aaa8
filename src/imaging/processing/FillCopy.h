// One colour for a whole image, and plain copies from one image into another. Nothing is converted: images of
// another depth are left alone. What lies outside an image is left out.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// Greys take the red; alpha has 16 bits, whatever the image has. False for images of 1 and 4 bits, and for
// images in strips below 64 bits.
bool FillDIB(const CDIBHandle& image, COLORREF color, uint16_t alpha);

// False unless both have the same format. The rows and pixels that both have are copied.
bool CopyDIBPixels(const CDIBHandle& source, const CDIBHandle& destination);

// The rectangle counts memory rows, 0 being the lowest one of the picture: from `bottom` up to `top`, which
// is the larger number. The first takes the source's lower left corner into it, always true; the second takes
// it to the destination's lower left corner.
bool PasteDIB24(const CDIBHandle& source, const CDIBHandle& destination, const RECT* rect);
void CopyDIBRect24(const CDIBHandle& source, const CDIBHandle& destination, const RECT* rect);

// Any depth, greys and indices as they are. Places count from the top left.
void PasteImageAt(const CDIBHandle& destination, const CDIBHandle& source, POINT place);
void PasteImage(const CDIBHandle& destination, const CDIBHandle& source, const RECT* place);
