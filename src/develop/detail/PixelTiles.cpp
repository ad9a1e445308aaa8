/*
 * Cuts a range into tiles, numbered row by row, and shares them among threads that each keep one
 * block of memory for all their tiles.
 */
#include "develop/detail/PixelTiles.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/PixelMemory.h"

bool ForTiles(const TileLoop& loop, const std::function<void(const PixelRange& tile, void* memory)>& work) {
  const PixelRange& range = loop.range;
  const int width = range.right - range.left, height = range.bottom - range.top;
  if (width <= 0 || height <= 0) return true;
  const int across = (width + loop.width - 1) / loop.width, down = (height + loop.height - 1) / loop.height;
  RowLoop tiles = {.count = across * down,
                   .threads = std::min(ThreadsForPixels(int64_t{width} * height), across * down)};
  if (loop.progress.callback) {
    tiles.report = [&](int, int finished) {
      return loop.progress.ReportShare(finished, across * down, PerCents::kNearest);
    };
  }
  // Rounded up to a multiple of 64 bytes, 100 to 128 for example, which keeps the blocks of two
  // threads from sharing a cache line.
  const size_t memoryOfThread = (loop.memory + 63) / 64 * 64;
  PixelBlock memory(AllocatePixels(memoryOfThread * tiles.threads));
  if (!memory) {
    std::fputs(loop.noMemory, stderr);
    return false;
  }
  // Cleared once, not before each tile: work finds there what the same thread's previous tile left
  // behind.
  std::memset(memory.get(), 0, memoryOfThread * tiles.threads);
  return ParallelRows(tiles, [&](int tile, int thread) {
    int top = range.top + tile / across * loop.height, left = range.left + tile % across * loop.width;
    work({top, std::min(top + loop.height, range.bottom), left, std::min(left + loop.width, range.right)},
         memory.get() + memoryOfThread * thread);
  });
}
