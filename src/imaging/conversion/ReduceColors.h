// Makes images with few colours.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/gdi/BitmapHeaders.h"

enum ReduceColorsMethod : int {
  kColorsNearest = 0,   // of a regular grid
  kColorsPattern = 1,   // of the grid, or of 5 bits per channel, dithered in a fixed pattern
  kColorsDiffused = 2,  // of the grid or a given palette, dithered by passing errors on
  kColorsFitted = 3,    // those that suit the image best, dithered likewise
};

// To 8 bits with 2 to 256 colours, or to 16 bits with `colors` 0. Empty when that is impossible: only the
// diffused method takes a palette, and a grid needs 8 colours.
CDIBHandle ReduceColorsDIB(const CDIBHandle& source, int method, int bits, int colors,
                           const RGBQUAD* palette = nullptr);

// The image with no more colours than the screen shows: itself, unless the screen has 8 or 16 bits.
CDIBHandle ReduceColorsForScreen(const CDIBHandle& source, bool useReducer);
