// Draws images into device contexts.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// The whole image into a rectangle by the platform's own calls, which repeat and leave out pixels in the
// stretch mode given. Behind transparent pixels lies red where the image has its own size, else black. False
// when nothing was drawn.
bool DrawDIB(const CDIBHandle& dib, HDC context, const RECT& rect, int stretchMode = 0);

// The whole image into a rectangle, scaled by our own samplers. False when nothing was drawn.
bool DrawDIBToRect(const CDIBHandle& dib, HDC context, const RECT& rect);

// A part of an image into a place; a side of 0 stands for the image's own.
int DrawDIBPart(HDC context, int x, int y, int width, int height, const CDIBHandle& dib, int sourceX,
                int sourceY, int sourceWidth, int sourceHeight, bool fromTop);
