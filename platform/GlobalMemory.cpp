/*
 * Hands out global memory blocks, either fixed, where the handle is the address itself, or
 * movable, where the handle is separate and the address may change. A table finds each block by
 * its current address, and its lock guards the blocks' fields as well. Content comes from the
 * pixel allocator or the C heap, depending on whether it was to be cleared, and must go back the
 * same way. The heap calls at the end are plain malloc and stay outside the table.
 */
#include "platform/GlobalMemory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <unordered_map>

#include "platform/Handles.h"
#include "platform/PixelBlocks.h"

namespace {

struct Block : platform::Object {
  ~Block() override { Free(); }
  void Free() {
    if (isForPixels)
      platform::DeletePixels(static_cast<uint8_t*>(data));
    else
      std::free(data);
  }
  // Answers where the content is now; null, with nothing changed, when memory is short.
  void* Resize(size_t room) {
    // When realloc fails, the old content stays valid, as the caller expects.
    if (!isForPixels) return platform::AllocateLarge(room, [&] { return std::realloc(data, room); });
    uint8_t* pixels = platform::NewPixels(room);
    if (!pixels) return nullptr;
    // Copies what fits both: going from 10 bytes to 20 copies 10, going from 20 to 10 copies 10.
    std::memcpy(pixels, data, std::min(room, size));
    // On success the old memory is gone, so the caller must replace `data` and the table's key at
    // once.
    Free();
    return pixels;
  }

  void* data = nullptr;
  bool isForPixels = false;  // what nobody wants cleared is mostly filled with a picture
  // The size that was asked for. It may be 0, though at least one byte is allocated then.
  size_t size = 0;
  int locks = 0;
  HGLOBAL handle = nullptr;
};

// Every block by its address. Never destroyed: modules free their blocks while the process ends.
struct BlockTable {
  std::mutex lock;
  std::unordered_map<const void*, std::shared_ptr<Block>> blocks;
};

BlockTable& Table() {
  static auto* table = new BlockTable;
  return *table;
}

// Call with the table locked.
std::shared_ptr<Block> BlockAt(const void* address) {
  auto found = Table().blocks.find(address);
  return found == Table().blocks.end() ? nullptr : found->second;
}

// Call with the table locked.
std::shared_ptr<Block> BlockOf(HGLOBAL memory) {
  // Only a fixed block has its address as its handle. The address of a movable one fails this test
  // and is then looked up as a handle.
  if (auto block = BlockAt(memory); block && block->handle == memory) return block;
  return platform::FromHandle<Block>(memory);
}

}  // namespace

HGLOBAL GlobalAlloc(UINT flags, size_t bytes) {
  auto block = std::make_shared<Block>();
  size_t room = std::max<size_t>(bytes, 1);
  block->isForPixels = !(flags & GMEM_ZEROINIT);
  block->data = block->isForPixels ? platform::NewPixels(room)
                                   : platform::AllocateLarge(room, [room] { return std::calloc(room, 1); });
  if (!block->data) return platform::Fail<HGLOBAL>(ERROR_NOT_ENOUGH_MEMORY, nullptr);
  block->size = bytes;
  block->handle = flags & GMEM_MOVEABLE ? platform::NewHandle<HGLOBAL>(block) : block->data;
  std::lock_guard guard(Table().lock);
  Table().blocks[block->data] = block;
  return block->handle;
}

HGLOBAL GlobalFree(HGLOBAL memory) {
  if (!memory) return nullptr;
  std::lock_guard guard(Table().lock);
  auto block = BlockOf(memory);
  if (!block) return memory;
  // `block` still holds a reference, so its fields can be read after this. The memory goes when
  // the last reference does.
  Table().blocks.erase(block->data);
  if (block->handle != block->data) platform::TakeObject(memory);
  return nullptr;
}

void* GlobalLock(HGLOBAL memory) {
  std::lock_guard guard(Table().lock);
  auto block = BlockOf(memory);
  if (!block) return nullptr;
  ++block->locks;
  return block->data;
}

BOOL GlobalUnlock(HGLOBAL memory) {
  std::lock_guard guard(Table().lock);
  auto block = BlockOf(memory);
  if (!block) return FALSE;
  if (block->locks > 0) --block->locks;
  if (block->handle == block->data) return TRUE;
  // The last unlock of a movable block answers FALSE with ERROR_SUCCESS, which callers must not
  // take for a failure. A fixed block answers TRUE above, whatever its count.
  return block->locks > 0 ? TRUE : platform::Fail(ERROR_SUCCESS, FALSE);
}

size_t GlobalSize(HGLOBAL memory) {
  std::lock_guard guard(Table().lock);
  auto block = BlockOf(memory);
  return block ? block->size : 0;
}

HGLOBAL GlobalReAlloc(HGLOBAL memory, size_t bytes, UINT flags) {
  std::lock_guard guard(Table().lock);
  auto block = BlockOf(memory);
  if (!block) return nullptr;
  bool fixed = block->handle == block->data;
  // Without the flag, a fixed or locked block stays put and the call fails, even to shrink it,
  // because somebody may hold its address. With the flag it may move even then.
  bool mayMove = flags & GMEM_MOVEABLE || (!fixed && block->locks == 0);
  size_t room = std::max<size_t>(bytes, 1);
  void* data = mayMove ? block->Resize(room) : nullptr;
  if (!data) return platform::Fail<HGLOBAL>(ERROR_NOT_ENOUGH_MEMORY, nullptr);
  // Clears only what was added: from 10 bytes to 20, that is bytes 10 to 19.
  if (flags & GMEM_ZEROINIT && bytes > block->size)
    std::memset(static_cast<BYTE*>(data) + block->size, 0, bytes - block->size);
  // Erase before insert: if the content stayed at the same address, the other order would remove
  // the new entry.
  Table().blocks.erase(block->data);
  Table().blocks[data] = block;
  block->data = data;
  block->size = bytes;
  // The handle of a fixed block is its address, so the caller must go on with the answer, not the
  // old handle.
  if (fixed) block->handle = data;
  return block->handle;
}

// Just a value that isn't null; the calls below ignore it, and nothing may read through it.
HANDLE GetProcessHeap() { return reinterpret_cast<HANDLE>(uintptr_t{1}); }
// These blocks aren't in the table, so they must be freed with HeapFree, not GlobalFree.
void* HeapAlloc(HANDLE, DWORD, size_t bytes) { return std::malloc(bytes); }
BOOL HeapFree(HANDLE, DWORD, void* block) {
  std::free(block);
  return TRUE;
}
