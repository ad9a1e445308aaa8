/*
 * Runs the rules for single pixels along rows in which even and odd columns are kept apart, so
 * that neighbouring cells can be worked on together. CopySampleRow and WidenRow turn pixels into
 * such cells, the green and blend functions fill in colours and differences, the rebuild functions
 * filter the differences, and StorePixels weaves both halves into pixels again. Nothing is kept
 * between calls: the caller owns all rows and shifts the pointers so that one index means the same
 * pixel in each. Rows written must not overlap those still to be read.
 */
#include "develop/detail/BayerTileRows.h"

#include "develop/detail/BayerPasses.h"
#include "develop/detail/BayerRules.h"
#include "develop/detail/Lanes.h"
#include "platform/Wide.h"

WIDE void EstimateGreenRow(const GreenRows& rows, int first, int end) {
  const int32_t* own = rows.own;
  auto [up, down, left, right] = rows.samples;
  auto [up2, down2, left2, right2] = rows.same;
  int32_t *green = rows.green, *difference = rows.difference;
#pragma GCC ivdep
  // With own 200, 180 at all four far cells, 100 and 104 at the sides and 100 and 160 above and
  // below, the row is smoother (44 against 100). Green is 102 + 20 = 122 and the difference -78.
  for (int i = first; i < end; ++i) {
    int value = bayer::EstimateGreen(own[i], {up[i], down[i], left[i], right[i]},
                                     {up2[i], down2[i], left2[i], right2[i]});
    green[i] = value;
    difference[i] = value - own[i];
  }
}

// Unlike EstimateGreenRow it also reads `colors`, the neighbours' values in the cell's own colour,
// which must have been estimated before.
WIDE void RefineGreenRow(const GreenRows& rows, int first, int end) {
  const int32_t* own = rows.own;
  auto [up, down, left, right] = rows.samples;
  auto [upColor, downColor, leftColor, rightColor] = rows.colors;
  auto [up2, down2, left2, right2] = rows.same;
  int32_t *green = rows.green, *difference = rows.difference;
#pragma GCC ivdep
  for (int i = first; i < end; ++i) {
    // The weights can't divide by zero, as the change in each direction counts at least 1.
    int value = bayer::RefineGreen(own[i], {up[i], down[i], left[i], right[i]},
                                   {upColor[i], downColor[i], leftColor[i], rightColor[i]},
                                   {up2[i], down2[i], left2[i], right2[i]});
    green[i] = value;
    difference[i] = value - own[i];
  }
}

WIDE void BlendRow(const CrossRows& pairs, const BlendTarget& target, int first, int end) {
  // The first two rows must be one opposite pair and the last two the other, whatever directions
  // they stand for.
  auto [a1, a2, b1, b2] = pairs;
  auto [green, difference, color] = target;
#pragma GCC ivdep
  for (int i = first; i < end; ++i) {
    // Pairs 10, 12 and 30, 50 lie on different sides of their mean of 25, so the closer pair alone
    // counts: 22 >> 1 = 11. A green of 300 then gives 289.
    int value = bayer::BlendDifferences(a1[i], a2[i], b1[i], b2[i]);
    difference[i] = value;
    // Only the colour is limited to 16 bits; the difference keeps its full value for later steps.
    color[i] = bayer::ToSample(green[i] - value);
  }
}

WIDE void RebuildRow3x3(const RebuildRows& rows, int first, int end) {
  const int32_t* green = rows.green;
  auto [red, newGreen, blue] = rows.colors;
  const DifferenceRows &r = rows.differences[0], &b = rows.differences[1];
  // The middle three of the five rows. `left[i]` is the column before cell i and `left[i + 1]` the
  // one after it, so the left rows are read up to index `end`.
  const int32_t *r0 = r.own[1], *r1 = r.own[2], *r2 = r.own[3], *rl0 = r.left[1], *rl1 = r.left[2],
                *rl2 = r.left[3];
  const int32_t *b0 = b.own[1], *b1 = b.own[2], *b2 = b.own[3], *bl0 = b.left[1], *bl1 = b.left[2],
                *bl2 = b.left[3];
#pragma GCC ivdep
  for (int i = first; i < end; ++i) {
    int filteredRed = bayer::LimitToLines(r1[i], {r0[i], rl1[i], rl0[i], rl0[i + 1]},
                                          {r2[i], rl1[i + 1], rl2[i + 1], rl2[i]});
    int filteredBlue = bayer::LimitToLines(b1[i], {b0[i], bl1[i], bl0[i], bl0[i + 1]},
                                           {b2[i], bl1[i + 1], bl2[i + 1], bl2[i]});
    bayer::Colors colors = bayer::Rebuild(green[i], filteredRed, filteredBlue);
    red[i] = colors.red, newGreen[i] = colors.green, blue[i] = colors.blue;
  }
}

// Finds the medians for kLanes neighbouring cells at once, starting at cell i.
LANES void MedianOf25(const DifferenceRows& rows, int i, int32_t* result) {
  IntLanes values[25], median;
  for (int k = 0; k < 5; ++k) {
    // Five adjacent columns from two halves: a step of one cell is two columns, so own - 1, left,
    // own, left + 1 and own + 1 are the columns -2 to 2.
    const int32_t* places[5] = {rows.own[k] - 1, rows.left[k], rows.own[k], rows.left[k] + 1,
                                rows.own[k] + 1};
#pragma GCC unroll 5
    for (int j = 0; j < 5; ++j) values[5 * k + j] = Load(places[j] + i);
  }
  bayer::TakeMedian(values, median);
  Store(result, median);
}

WIDE void RebuildRow5x5(const RebuildRows& rows, int first, int end) {
  for (int i = first; i < end; i += kLanes) {
    // Whole groups of lanes are stored here first. The last group may hold fewer cells than that,
    // and the inner loop copies only those before `end`.
    int32_t red[kLanes], blue[kLanes];
    MedianOf25(rows.differences[0], i, red);
    MedianOf25(rows.differences[1], i, blue);
    for (int j = 0; j < std::min(kLanes, end - i); ++j) {
      bayer::Colors colors = bayer::Rebuild(rows.green[i + j], red[j], blue[j]);
      rows.colors[0][i + j] = colors.red, rows.colors[1][i + j] = colors.green,
                         rows.colors[2][i + j] = colors.blue;
    }
  }
}

WIDE void CopySampleRow(const uint16_t* pixels, int parity, int color, float factor, uint16_t* samples,
                        int count) {
  // Two pixels have eight words. Parity 1 and colour 2 start at word 6 and go on with 14 and 22,
  // which are columns 1, 3 and 5.
  const uint16_t* from = pixels + 4 * parity + color;
  for (int i = 0; i < count; ++i) samples[i] = static_cast<uint16_t>(Balance(from[8 * i], factor));
}

WIDE void BalanceRow(uint16_t* pixels, int count, const float* factors, bool fourthIsGreen) {
  const float red = factors[0], green = factors[1], blue = factors[2];
  const uint16_t mask = fourthIsGreen ? 0xFFFF : 0;
#pragma GCC ivdep
  for (int i = 0; i < count; ++i) {
    uint16_t* pixel = pixels + 4 * i;
    // Taken before green is scaled below; the other order would store the balanced green. The mask
    // spares a branch in the loop.
    pixel[3] = pixel[1] & mask;
    pixel[0] = static_cast<uint16_t>(Balance(pixel[0], red));
    pixel[1] = static_cast<uint16_t>(Balance(pixel[1], green));
    pixel[2] = static_cast<uint16_t>(Balance(pixel[2], blue));
  }
}

WIDE void WidenRow(const uint16_t* samples, int32_t* cells, int count) {
  // Signed cells of 32 bits let later differences go below zero.
  for (int i = 0; i < count; ++i) cells[i] = samples[i];
}

// Needs firstColumn below endColumn, as an odd first column is stored without a further check.
WIDE void StorePixels(const FinalRow (&halves)[2], int firstColumn, int endColumn, const float* factors,
                      bool keepsFourth, uint16_t* pixels) {
  auto store = [&](int x) {
    const auto& words = halves[x & 1].words;
    uint16_t* pixel = pixels + 4 * x;
    if (!keepsFourth) pixel[3] = words[1][x / 2];
    for (int i = 0; i < 3; ++i) pixel[i] = Balance(words[i][x / 2], factors[i]);
  };
  int x = firstColumn;
  // The loop over pairs writes every fourth word, so pixels that keep theirs go one by one.
  if (keepsFourth) {
    for (; x < endColumn; ++x) store(x);
    return;
  }
  // Pairs start at even columns. For columns 3 to 8, with endColumn 9, column 3 is stored alone,
  // the loop takes i = 2 and 3 for columns 4 to 7, and column 8 follows at the end.
  if (x & 1) store(x++);
  auto [red0, green0, blue0] = halves[0].words;
  auto [red1, green1, blue1] = halves[1].words;
  const float red = factors[0], green = factors[1], blue = factors[2];
  int end = endColumn / 2;
#pragma GCC ivdep
  for (int i = x / 2; i < end; ++i) {
    pixels[8 * i] = static_cast<uint16_t>(Balance(red0[i], red));
    pixels[8 * i + 1] = static_cast<uint16_t>(Balance(green0[i], green));
    pixels[8 * i + 2] = static_cast<uint16_t>(Balance(blue0[i], blue));
    pixels[8 * i + 3] = static_cast<uint16_t>(green0[i]);
    pixels[8 * i + 4] = static_cast<uint16_t>(Balance(red1[i], red));
    pixels[8 * i + 5] = static_cast<uint16_t>(Balance(green1[i], green));
    pixels[8 * i + 6] = static_cast<uint16_t>(Balance(blue1[i], blue));
    pixels[8 * i + 7] = static_cast<uint16_t>(green1[i]);
  }
  if (endColumn & 1) store(endColumn - 1);
}
