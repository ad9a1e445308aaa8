// Softens each pixel of a picture by a box of its own size: along the rows first, then along the columns.
// Running sums make a box cost the same whatever its size.
#pragma once

#include <functional>
#include <span>

#include "imaging/core/DIB.h"
#include "imaging/core/Progress.h"

// What a pixel becomes, seen along a row or a column.
struct PixelBox {
  static constexpr int kNeighbours = -1;

  int radius = 0;   // the mean of so many pixels on either side and its own; 0: the pixel stays
  float share = 0;  // how much of that is taken from the box that is smaller by a pixel on either side; with
                    // kNeighbours, from the mean of the next two, and the rest from the pixel itself
};

struct BoxPasses {
  const CDIB& input;
  const CDIB& output;  // of the input's format; may be the input itself
  int x = 0, y = 0;    // of the output's first pixel, in the input; rows count in memory order
  int firstColumn = 0, endColumn, rows;  // the output's pixels that are worked on; boxes end at their borders
  int reach;                             // the largest radius, at least 1
  // The boxes of neighbouring pixels in a row of the output, from x on.
  std::function<void(int y, int x, std::span<PixelBox> boxes)> rowBoxes, columnBoxes;
};

// For 24 and 64 bits and greys of 8 and 16; those of 16 bits are at most 65,535 pixels long. The rows and the
// columns of the area that are done are reported behind `done` of `total`. False when it is stopped.
bool SoftenByBoxes(const BoxPasses& passes, const Progress& progress, int done, int total);
