#include "imaging/core/PixelMemory.h"

#include <sys/mman.h>

#include <new>

static constexpr size_t kHugePage = size_t{2} << 20;

static_assert(__STDCPP_DEFAULT_NEW_ALIGNMENT__ >= 16, "rows of 32-bit pixels start at 16 bytes");

BYTE* AllocatePixels(size_t size) {
  auto* block = new (std::nothrow) BYTE[size];
  if (block && size >= 2 * kHugePage) {
    auto first = (reinterpret_cast<uintptr_t>(block) + kHugePage - 1) & ~(kHugePage - 1);
    auto end = (reinterpret_cast<uintptr_t>(block) + size) & ~(kHugePage - 1);
    // Where the kernel offers none, nothing changes.
    if (first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
  }
  return block;
}
