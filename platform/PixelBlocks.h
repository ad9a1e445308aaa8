// Memory for pictures. A fresh block costs several times the work that is done on it, since the system clears
// and maps every page of it, so a few freed ones are kept ready.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

namespace platform {

// A block of new[], not cleared; null when there is no memory.
uint8_t* NewPixels(size_t size);

// Frees a block of new[], wherever it was made.
void DeletePixels(uint8_t* block);

// What `allocate` answers; when that is null, once more without the blocks that are kept ready. Large blocks
// get huge pages, which cost less to touch.
void* AllocateLarge(size_t size, const std::function<void*()>& allocate);

}  // namespace platform
