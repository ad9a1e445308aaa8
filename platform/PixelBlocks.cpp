#include "platform/PixelBlocks.h"

#include <malloc.h>
#include <sys/mman.h>

#include <atomic>
#include <new>
#include <utility>

namespace platform {
namespace {

constexpr size_t kHugePage = size_t{2} << 20;
constexpr size_t kLarge = 2 * kHugePage;
constexpr size_t kTooLargeForMalloc = size_t{32} << 20;  // smaller blocks it keeps itself, and without advice

// The address sanitizer (clang runs it for the fuzzers) must see who reads a picture that is gone.
#if defined(__SANITIZE_ADDRESS__) || defined(__clang__)
constexpr bool kKeeps = false;
#else
constexpr bool kKeeps = true;
#endif

// Whoever looks at a block takes it out, so that no lock is held across a fork. Never destroyed: images may
// go while the process ends.
std::atomic<uint8_t*> g_ready[4];
std::atomic<unsigned> g_oldest = 0;

// The whole huge pages inside a block; other advice would split them.
int Advise(void* block, size_t size, int advice) {
  auto first = (reinterpret_cast<uintptr_t>(block) + kHugePage - 1) & ~(kHugePage - 1);
  auto end = (reinterpret_cast<uintptr_t>(block) + size) & ~(kHugePage - 1);
  return first < end ? madvise(reinterpret_cast<void*>(first), end - first, advice) : 0;
}

void Keep(uint8_t* block) {
  for (auto& place : g_ready) {
    uint8_t* none = nullptr;
    if (place.compare_exchange_strong(none, block)) return;
  }
  delete[] g_ready[g_oldest++ % std::size(g_ready)].exchange(block);
}

uint8_t* TakeReady(size_t size) {
  for (auto& place : g_ready) {
    uint8_t* block = place.load(std::memory_order_relaxed) ? place.exchange(nullptr) : nullptr;
    if (!block) continue;
    size_t room = malloc_usable_size(block);
    if (room >= size && room - size <= size / 4) return block;
    Keep(block);
  }
  return nullptr;
}

bool GiveBackReady() {
  bool any = false;
  for (auto& place : g_ready) {
    uint8_t* block = place.exchange(nullptr);
    any = any || block;
    delete[] block;
  }
  return any;
}

}  // namespace

uint8_t* NewPixels(size_t size) {
  if (uint8_t* ready = size >= kTooLargeForMalloc ? TakeReady(size) : nullptr) return ready;
  return static_cast<uint8_t*>(AllocateLarge(size, [size] { return new (std::nothrow) uint8_t[size]; }));
}

void DeletePixels(uint8_t* block) {
  // Until it is used again the kernel may take the memory, should it run short.
  size_t room = kKeeps && block ? malloc_usable_size(block) : 0;
  if (room >= kTooLargeForMalloc && Advise(block, room, MADV_FREE) == 0) return Keep(block);
  delete[] block;
}

void* AllocateLarge(size_t size, const std::function<void*()>& allocate) {
  void* block = allocate();
  if (!block && GiveBackReady()) block = allocate();
  if (block && size >= kLarge) Advise(block, size, MADV_HUGEPAGE);
  return block;
}

}  // namespace platform
