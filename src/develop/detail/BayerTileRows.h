// The rules of BayerRules for whole half rows: all pointers count cells of one parity of columns.
#pragma once

#include <cstdint>

struct CrossRows {
  const int32_t *up, *down, *left, *right;
};

struct GreenRows {
  const int32_t* own;
  CrossRows samples, colors, same;
  int32_t *green, *difference;
};
void EstimateGreenRow(const GreenRows& rows, int first, int end);
void RefineGreenRow(const GreenRows& rows, int first, int end);

// A colour from green and what BlendDifferences makes of two opposite pairs.
struct BlendTarget {
  const int32_t* green;
  int32_t *difference, *color;
};
void BlendRow(const CrossRows& pairs, const BlendTarget& target, int first, int end);

// The differences of five rows, at the cells themselves and at those to their left.
struct DifferenceRows {
  const int32_t *own[5], *left[5];
};
struct RebuildRows {
  const int32_t* green;
  DifferenceRows differences[2];
  int32_t* colors[3];
};
void RebuildRow3x3(const RebuildRows& rows, int first, int end);
void RebuildRow5x5(const RebuildRows& rows, int first, int end);  // up to 7 cells further

// The samples of every other pixel, balanced.
void CopySampleRow(const uint16_t* pixels, int parity, int color, float factor, uint16_t* samples, int count);
// Multiplies all words of whole pixels by their factors. The fourth word becomes the green before that, or 0.
void BalanceRow(uint16_t* pixels, int count, const float* factors, bool fourthIsGreen);
void WidenRow(const uint16_t* samples, int32_t* cells, int count);

// Colours of even and of odd columns become pixels again. The fourth word is the green before the factors,
// or stays.
struct FinalRow {
  const int32_t* words[3];
};
void StorePixels(const FinalRow (&halves)[2], int firstColumn, int endColumn, const float* factors,
                 bool keepsFourth, uint16_t* pixels);
