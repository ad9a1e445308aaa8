// Lets memory run out, and counts what is held. To be included by one file of a test program.
#pragma once

#include <dlfcn.h>

#include <cstdint>
#include <new>

// How many more blocks this thread gets, until it lacks all further ones or only the next.
inline thread_local int t_blocksLeft = INT32_MAX;
inline thread_local bool t_isOneMissing = false;
// Those that it got, without those that it gave back.
inline thread_local int t_blocksHeld = 0;

void* operator new(size_t size) {
  static auto* allocate = reinterpret_cast<void* (*)(size_t)>(dlsym(RTLD_NEXT, "_Znwm"));
  if (t_blocksLeft == 0) {
    if (t_isOneMissing) t_blocksLeft = -1;
    throw std::bad_alloc();
  }
  --t_blocksLeft;
  ++t_blocksHeld;
  return allocate(size);
}

// As the standard library has it; the address sanitizer's own would not be counted.
void* operator new(size_t size, const std::nothrow_t&) noexcept {
  try {
    return operator new(size);
  } catch (const std::bad_alloc&) {
    return nullptr;
  }
}

void operator delete(void* block) noexcept {
  static auto* release = reinterpret_cast<void (*)(void*)>(dlsym(RTLD_NEXT, "_ZdlPv"));
  if (block) --t_blocksHeld;
  release(block);
}
void operator delete(void* block, size_t) noexcept { operator delete(block); }
