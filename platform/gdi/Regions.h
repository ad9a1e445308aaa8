// Areas of any shape, as sets of pixels.
#pragma once

#include "platform/gdi/DeviceContexts.h"

// DeleteObject ends it.
HRGN CreateRectRgn(int left, int top, int right, int bottom);

inline constexpr int RGN_DIFF = 4;
// Makes the target what the first area has and the second lacks; the only way of combining them. The target
// may be one of the two. Answers whether that is nothing, one rectangle or more.
int CombineRgn(HRGN target, HRGN first, HRGN second, int how);
