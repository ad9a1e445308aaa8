// Reading what a module handed out before it is copied: where there is no memory, the fault comes here.
#pragma once

#include <cstddef>

// The sanitizers would stop such reads; a guard survives them.
__attribute__((noinline, no_sanitize("address", "undefined"))) inline void TouchMemory(const void* memory,
                                                                                       size_t size) {
  constexpr size_t kPage = 4096;
  auto* bytes = static_cast<const volatile char*>(memory);
  [[maybe_unused]] char byte;
  for (size_t at = 0; at < size; at += kPage) byte = bytes[at];
  if (size > 0) byte = bytes[size - 1];
}
