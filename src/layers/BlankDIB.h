// Images for layers that have none yet.
#pragma once

#include <cstring>

#include "imaging/core/DIBFactory.h"

// All bytes alike: 0 is black, and transparent, and 255 white. Empty without memory.
inline CDIBHandle NewBlankDIB(const DIBShape& shape, uint8_t bytes = 0) {
  CDIBHandle dib = NewDIB(shape);
  for (int y = 0; dib && y < dib->GetHeight(); ++y)
    std::memset(dib->GetRow(y), bytes, static_cast<size_t>(dib->GetStride()));
  return dib;
}
