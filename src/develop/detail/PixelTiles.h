// Works on a picture in tiles, so that what the steps of a work exchange stays near the processor.
#pragma once

#include <functional>

#include "imaging/core/Progress.h"

// Pixels of an image, rows in memory order.
struct PixelRange {
  int top, bottom, left, right;
  PixelRange Inset(int by) const { return {top + by, bottom - by, left + by, right - by}; }
};

struct TileLoop {
  PixelRange range;        // without pixels there is nothing to do
  int width, height;       // of a tile
  size_t memory;           // bytes that a thread has for its tiles; they begin as 0
  const char* noMemory;    // said on the standard error stream when there is none
  Progress progress = {};  // hears of the per cents of finished tiles
};

// Calls work(tile, memory) for all tiles, on all threads. False when it was stopped or failed.
bool ForTiles(const TileLoop& loop, const std::function<void(const PixelRange& tile, void* memory)>& work);
