// Rows and pictures put into other images, and images compared and moved as they are.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// Memory rows from `firstTarget` up to, not including, `endTarget`; of rows that differ in length the shorter
// one counts. False, and nothing copied, where one of the images lacks such rows.
bool CopyDIBRows(const CDIBHandle& source, const CDIBHandle& target, int firstTarget, int endTarget,
                 int firstSource);

// A copy in which each pixel has moved `offset.x` to the right, and comes from the memory row that lies
// `offset.y` higher. What moves in is 0; so is all of an image of less than 8 bits.
CDIBHandle ShiftDIB(const CDIBHandle& source, POINT offset);

// Puts the source's colours, of any format, into a 24-bit image. Places count from the top left, and what
// lies outside is left out. Nothing happens to targets of another depth.
void PlaceDIB24(const CDIBHandle& source, const CDIBHandle& target, int x, int y);
// All but the colour of the key: blue, green, red.
void PlaceDIB24WithColorKey(const CDIBHandle& source, const CDIBHandle& target, int x, int y,
                            const uint8_t key[3]);
// Only where the mask, an image of any format over the source, isn't black.
void PlaceDIB24WithMask(const CDIBHandle& source, const CDIBHandle& mask, const CDIBHandle& target, int x,
                        int y);

// Whether the second image has the pixels of the first; their colour tables don't count.
bool AreDIBPixelsEqual(const CDIBHandle& a, const CDIBHandle& b);

// 24 bits as 64: white becomes 393, and the fourth word is 0.
CDIBHandle ConvertDIB24ToScaled64(const CDIBHandle& source);
