// What of a stack of layers is shown, and how large.
#pragma once

#include "layers/LayerArea.h"

// The whole stack is scaled to a size, and a part of that is shown.
struct LayerView {
  SIZE size;
  RECT part;
  bool fullDepth = false;  // 16 bits per channel also where nothing needs them

  bool operator==(const LayerView&) const = default;
  bool IsWhole() const { return part == RECT{0, 0, size.cx, size.cy}; }
  // Whether there is something to draw, and its places can be counted on.
  bool IsDrawable() const;
  SIZE GetPartSize() const { return {part.right - part.left, part.bottom - part.top}; }
  LayerArea GetArea(SIZE stack) const;  // the part, of a stack that has this size in full
};
