// How a sensor's colours lie, and the mosaic that interpolations work on.
#pragma once

#include <cstdint>

// The colours of cells, and the word of a 64-bit pixel that holds the sample.
enum CFAColor : int { kCFARed = 0, kCFAGreen = 1, kCFABlue = 2, kCFASecondGreen = 3 };

// Codes name a pattern. Most of them spell it out: two bits for each cell of 8 rows and 2 columns, from the
// lowest row in memory on. These two don't:
constexpr uint32_t kCFA16x16 = 1;
constexpr uint32_t kCFA6x6 = 9;

// The colour that a code spells out for a cell.
constexpr int GetSpelledColor(uint32_t code, int row, int column) {
  return code >> ((row & 7) * 2 + (column & 1)) * 2 & 3;
}

// The codes of the four patterns of two rows and two columns, each green on a diagonal of its own.
constexpr bool IsTwoByTwo(uint32_t code) {
  return code == 0x94949494 || code == 0x61616161 || code == 0x49494949 || code == 0x16161616;
}
