// How much a vignette changes each pixel of a picture: nothing in the middle, most in the corners.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

struct VignetteGainsShape {
  SIZE size = {};
  int radius = 0;         // in per cents of the diagonal: how far it reaches from the corners
  int amount = 0;         // what the corners get
  bool hasWords = false;  // 16 bits for each pixel, else 8
  bool operator==(const VignetteGainsShape&) const = default;
};

// A grey picture whose last row goes through the middle; the rows behind it are those before it. With 8 bits
// neighbouring values are strewn into each other, so that no rings are seen. Empty when memory is short.
CDIBHandle MakeVignetteGains(const VignetteGainsShape& shape);

// The row of that picture for one of the whole image.
inline int GetVignetteRow(int height, int row) {
  int middle = height / 2;
  return middle - (row > middle ? row - middle : middle - row);
}
