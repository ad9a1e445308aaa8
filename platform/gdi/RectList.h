// Sets of pixels, kept as rectangles that don't overlap.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/Types.h"

namespace platform {

using RectList = std::vector<RECT>;

constexpr bool IsEmpty(const RECT& r) { return r.left >= r.right || r.top >= r.bottom; }

// What both cover; may be empty.
constexpr RECT Common(const RECT& a, const RECT& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

// The smallest rectangle that holds both; an empty one counts for nothing.
constexpr RECT Around(const RECT& a, const RECT& b) {
  if (IsEmpty(a)) return b;
  if (IsEmpty(b)) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

RectList Without(const RectList& area, const RECT& hole);
RectList Within(const RectList& area, const RECT& limits);
// NULLREGION, SIMPLEREGION or COMPLEXREGION.
int KindOf(const RectList& area);

}  // namespace platform
