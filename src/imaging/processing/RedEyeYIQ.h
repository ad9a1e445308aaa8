// A plain way to recolour red eyes: what stands out by its orange and red inside an ellipse. For images of 24
// and 64 bits.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/Types.h"
#include "platform/gdi/BitmapHeaders.h"

// A copy of the source in which red pixels of the ellipse in the rectangle, which counts rows from the top,
// have other colours. The higher the level, of 255, the more count as red. Modes 0 to 2 take the red away in
// favour of a bluish, an even and a greenish tone, 3 makes greys, and with others the pixels get the hue of
// the given colour. Empty when stopped; the callback hears of each row four times.
CDIBHandle CorrectRedeyeDIBYIQ(const CDIBHandle& source, int level, const RECT& rect, int mode,
                               COLORREF color, const Progress& progress = {});

// The same into an image of the source's size and format, which may be the source.
bool IP_RedeyeCorrectRectYIQ(const CDIBHandle& source, const CDIBHandle& result, int level, const RECT& rect,
                             int mode, COLORREF color, const Progress& progress = {});
