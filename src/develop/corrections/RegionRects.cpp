#include "develop/corrections/RegionRects.h"

#include <algorithm>

#include "imaging/core/SaturateToInt.h"

namespace {

RECT Move(const RECT& rect, double x, double y) {
  return {SaturateToInt(rect.left + x), SaturateToInt(rect.top + y), SaturateToInt(rect.right + x),
          SaturateToInt(rect.bottom + y)};
}

}  // namespace

bool ClipOffsetRectToImage(const RECT& source, POINT to, POINT from, SIZE image, POINT& cut, RECT& result) {
  result = Move(source, double{1} * to.x - from.x, double{1} * to.y - from.y);
  int right = image.cx - 1, bottom = image.cy - 1;
  if (result.bottom < 1 || result.top >= bottom || result.right < 1 || result.left >= right) return false;
  if (result.left < 0) cut.x = -std::max(result.left, -INT32_MAX);
  if (result.top < 0) cut.y = -std::max(result.top, -INT32_MAX);
  result = {std::max(result.left, 0), std::max(result.top, 0), std::min(result.right, right),
            std::min(result.bottom, bottom)};
  return true;
}

RECT MakeRectRelative(const RECT& outer, const RECT& rect) {
  return Move(rect, -double{1} * outer.left, -double{1} * outer.top);
}
