// Rectangles of whole pixels that pictures cover.
#pragma once

#include "platform/graphics/Direct2D.h"

namespace platform {

inline D2D1_SIZE_U SizeOf(const RECT& r) {
  return {static_cast<uint32_t>(r.right - r.left), static_cast<uint32_t>(r.bottom - r.top)};
}

inline RECT Moved(const RECT& r, LONG x, LONG y) {
  return {r.left + x, r.top + y, r.right + x, r.bottom + y};
}

// The smallest one that holds both; empty ones don't count.
RECT Joined(const RECT& a, const RECT& b);

RECT Common(const RECT& a, const RECT& b);

// What of the frame must be there for whoever reads this area: outside the frame its nearest pixels count.
RECT Nearest(const RECT& area, const RECT& frame);

// The pixels that a rectangle touches. What the arithmetic adds to whole numbers touches none, and sides that
// are wild or no number end where pictures do.
RECT RoundOutward(const D2D1_RECT_F& rect);

}  // namespace platform
