// How strongly each pixel of a row is blended: as much as the masks let through, times an opacity.
#pragma once

#include "platform/Types.h"

template <class Channel>  // BYTE or WORD
struct RowOpacity {
  const Channel *first, *second;  // null without a mask
  int opacity;
  bool isGrey;  // greys are rounded, of colours the rest is cut off

  // For `count` pixels from the given one on. The answer is `buffer`, or the mask that says the same.
  const Channel* Find(int start, int count, Channel* buffer) const;
};
