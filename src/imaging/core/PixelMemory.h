// Where the pixels of all images come from, and where they go.
#pragma once

#include <cstddef>
#include <memory>

#include "platform/PixelBlocks.h"
#include "platform/Types.h"

// A block for pixels: aligned to 16 bytes and not cleared. Null when there is no memory. It is one of new[],
// and may be freed with delete[] as well.
inline uint8_t* AllocatePixels(size_t size) {
  static_assert(__STDCPP_DEFAULT_NEW_ALIGNMENT__ >= 16, "rows of 32-bit pixels start at 16 bytes");
  return platform::NewPixels(size);
}

struct PixelsDeleter {
  void operator()(uint8_t* block) const { platform::DeletePixels(block); }
};
using PixelBlock = std::unique_ptr<uint8_t[], PixelsDeleter>;
