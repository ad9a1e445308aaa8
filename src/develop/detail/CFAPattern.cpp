/*
 * Tells which colour a cell of the mosaic has, from a table for the two large patterns and from
 * the bits of the code for others. On this rest the averages for pixels near the edge and the copy
 * that keeps one sample per pixel. Both work on rows in parallel, and both take a sample from the
 * word of its pixel that the colour numbers. The copy has to be made before an interpolation
 * writes to the image.
 */
#include "develop/detail/CFAPattern.h"

#include <algorithm>

#include "imaging/core/ParallelRows.h"

namespace {

// A digit for the colour of each cell, row after row.
constexpr char kSixBySix[] =
    "110112"
    "112110"
    "201021"
    "112110"
    "110112"
    "021201";
constexpr char kSixteenBySixteen[] =
    "2113232032301210"
    "0302013101120332"
    "2332311331212003"
    "0101020220301321"
    "3112010213130130"
    "2003323120203221"
    "2331212121123001"
    "1002300303032123"
    "2331121032302313"
    "1020303201120102"
    "0113322113302132"
    "2320013020123010"
    "1312323202011030"
    "0203100113323221"
    "2132312103020202"
    "0310020321311313";

// The place that stands for one beyond the edge: the nearest in the same cell of the pattern.
int GetInside(int at, int size) {
  // Steps by whole periods, so the colour stays the same: -1 becomes 5, and for a size of 100,
  // places 100 to 105 become 94 to 99, and 106 becomes 94 again. The size must be at least 6 for
  // the result to lie inside.
  constexpr int kPeriod = 6;
  if (at < 0) return (at % kPeriod + kPeriod) % kPeriod;
  return at < size ? at : at - (at - size + kPeriod) / kPeriod * kPeriod;
}

}  // namespace

int cfa_colour_at(uint32_t code, int row, int column) {
  if (code == kCFA6x6) return kSixBySix[(row + 6) % 6 * 6 + (column + 6) % 6] - '0';
  // The table is shifted against the image: cell (0, 0) reads row 8, column 2, which is 3, the
  // second green. The mask also wraps negative places.
  if (code == kCFA16x16) return kSixteenBySixteen[((row - 8) & 15) * 16 + ((column + 2) & 15)] - '0';
  return GetSpelledColor(code, row, column);
}

void fill_border_average(const CFAImage& image, int borderWidth) {
  auto fill = [&](int y, int x) {
    // The second green is summed apart and not used for word 1. A cell of that colour gets all
    // three words from its neighbours.
    int64_t sums[4] = {};
    int counts[4] = {};
    for (int row = std::max(y - 2, 0); row <= std::min(y + 2, image.Height - 1); ++row) {
      for (int column = std::max(x - 2, 0); column <= std::min(x + 2, image.Width - 1); ++column) {
        int color = cfa_colour_at(image.PatternCode, row, column);
        sums[color] += image.At(row, column)[color], ++counts[color];
      }
    }
    int own = cfa_colour_at(image.PatternCode, y, x);
    for (int i = 0; i < 3; ++i)
      if (i != own && counts[i] > 0) image.At(y, x)[i] = static_cast<uint16_t>(sums[i] / counts[i]);
  };
  // Only samples are read, and no sample is written: rows may come in any order.
  ParallelRows({.count = image.Height, .threads = ThreadsForPixels(int64_t{image.Width} * image.Height)},
               [&](int y, int) {
                 bool isWhole = y < borderWidth || y >= image.Height - borderWidth;
                 int right = std::max(borderWidth, image.Width - borderWidth);
                 for (int x = 0; x < image.Width; ++x) {
                   // With a border of 0 this lands on the width itself, which the next test turns
                   // away.
                   if (!isWhole && x == borderWidth) x = right;
                   if (x < image.Width) fill(y, x);
                 }
               });
}

CFASamples::CFASamples(const CFAImage& image, int margin)
    : width(image.Width + 2 * margin),
      m_memory(AllocatePixels(sizeof(uint16_t) * width * (image.Height + 2 * margin))) {
  if (!m_memory) throw std::bad_alloc();
  const int height = image.Height + 2 * margin;
  ParallelRows({.count = height, .threads = ThreadsForPixels(int64_t{width} * height)}, [&](int stored, int) {
    const int y = GetInside(stored - margin, image.Height);
    constexpr int kPeriod = 48;  // of all patterns
    int colors[kPeriod];
    // 48 is the least common multiple of 6 and 16, so one table of colours per row serves every
    // block of columns.
    for (int x = 0; x < kPeriod; ++x) colors[x] = cfa_colour_at(image.PatternCode, y, x);
    const uint16_t* words = image.At(y, 0);
    uint16_t* row = Row(stored) + margin;
    for (int x = 0; x < image.Width; x += kPeriod) {
      int count = std::min(kPeriod, image.Width - x);
      for (int i = 0; i < count; ++i) row[x + i] = words[4 * (x + i) + colors[i]];
    }
    // Runs after the row's own samples are in place, as the margins are copied from them.
    for (int x = 1; x <= margin; ++x) {
      row[-x] = row[GetInside(-x, image.Width)];
      row[image.Width + x - 1] = row[GetInside(image.Width + x - 1, image.Width)];
    }
  });
}
