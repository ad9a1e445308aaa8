// How a sensor's colours lie, and the mosaic that interpolations work on.
#pragma once

#include <cstddef>
#include <cstdint>

#include "imaging/core/PixelMemory.h"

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

// The colour of a cell of any pattern; row and column may be down to -6.
int cfa_colour_at(uint32_t code, int row, int column);

// Pixels of four words, row after row without a gap. Interpolations write the first three.
struct CFAImage {
  int32_t Height, Width;
  uint16_t* Pixels;
  uint32_t PatternCode;
  int32_t MedianPasses = 0;  // of the form for two rows and two columns

  uint16_t* At(int row, int column) const { return Pixels + (size_t(row) * Width + column) * 4; }
};

// Gives the pixels that lie so near the edge the averages of the samples around them.
void fill_border_average(const CFAImage& image, int borderWidth);

// The samples alone, as they are before an interpolation writes.
class CFASamples {
 public:
  // With a margin the 6 x 6 pattern goes on beyond the edges, with the samples of its outermost period. Then
  // row and column 0 lie that far outside.
  explicit CFASamples(const CFAImage& image, int margin = 0);
  uint16_t* Row(int y) const { return reinterpret_cast<uint16_t*>(m_memory.get()) + size_t(y) * width; }
  const int width;

 private:
  PixelBlock m_memory;
};
