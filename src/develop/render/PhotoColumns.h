// Where the photo lies in a straightened picture: between corners that are filled with the background.
#pragma once

#include <vector>

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// Of one row; empty when all of it is background.
struct PhotoColumns {
  int first, end;
};

std::vector<PhotoColumns> FindPhoto(const CDIB& image, COLORREF background);

// A copy in which the photo's borders go on over the background. Empty when memory is short.
CDIBHandle ExtendPhoto(const CDIBHandle& image, const std::vector<PhotoColumns>& photo);
