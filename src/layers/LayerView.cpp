#include "layers/LayerView.h"

bool LayerView::IsDrawable() const {
  constexpr LONG kFarthest = 1 << 28;
  const auto& [left, top, right, bottom] = part;
  auto isNear = [](LONG place) { return place > -kFarthest && place < kFarthest; };
  return size.cx > 0 && size.cy > 0 && isNear(size.cx) && isNear(size.cy) && isNear(left) && isNear(top) &&
         isNear(right) && isNear(bottom) && left < right && top < bottom;
}

LayerArea LayerView::GetArea(SIZE stack) const {
  return {.size = GetPartSize(),
          .corner = {part.left, size.cy - part.bottom},
          .scaleX = static_cast<double>(size.cx) / stack.cx,
          .scaleY = static_cast<double>(size.cy) / stack.cy};
}
