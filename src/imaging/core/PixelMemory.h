// Where the pixels of all images come from.
#pragma once

#include <cstddef>
#include <memory>

#include "platform/Types.h"

// A block for pixels: aligned to 16 bytes, not cleared, freed with delete[]. Large ones ask for huge pages,
// since touching fresh memory page by page costs more than most conversions. Null when there is no memory.
BYTE* AllocatePixels(size_t size);

using PixelBlock = std::unique_ptr<BYTE[]>;
