// Pictures and colours drawn through 8-bit grey masks that lie anywhere.
#pragma once

#include "imaging/compositing/Compositor.h"

// Output, base and top share their upper left corner, as does the mask. Within the clip, or all of the output
// without one, each output pixel becomes the base's with the top's blended onto it. They have 24, 32 or 64
// bits, or greys of 8 or 16; between an output and a top of 24 bits the base may have 64. False, and nothing
// changed, for other depths and where one of them ends before the output does.
bool MixImagesThroughMask(const CDIBHandle& output, const CDIBHandle& base, const CDIBHandle& top,
                          const CDIBHandle& mask, const CompositeParams& params);

// The same with one colour as the top, from 24, 32 or 64 bits, or 64 to 24. Always 0.
int FillColourThroughMask(const CDIBHandle& output, const CDIBHandle& base, COLORREF color,
                          const CDIBHandle& mask, const CompositeParams& params);

// Replaces the destination by one that has the source, of the same size, blended onto it where the mask lies:
// its upper left corner is at the params' x and y. Nothing happens with 16-bit channels, or when sizes or
// masks don't suit.
void CompositeThroughMaskAt(CDIBHandle& destination, const CDIBHandle& source, const CDIBHandle& mask,
                            const CompositeParams& params, const CDIBHandle& destinationMask = {});
