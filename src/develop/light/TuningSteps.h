// What the tuning stage does to neighbouring pixels, one channel after the other, the same for every depth.
// `full` is the largest sample, 255 or 65535. Greys may lie beyond it between the steps.
#pragma once

#include <vector>

// The most pixels that are worked on at a time.
inline constexpr int kTuningBlock = 512;

struct TuningRange {
  int least, most;
};

// The brightness of colours, in the scale of their samples.
void GetTuningLuma(const int* red, const int* green, const int* blue, double* luma, int count);

// Makes the difference from the blurred picture stronger: by its size, from the table, times the weight.
void AddClarity(int* samples, const int* blurred, const double* weights, const double* details,
                TuningRange range, int count);

// Mixes the samples with the blurred ones, lightens them by these and deepens their contrast.
struct SoftFocusAmounts {
  double mix, screen, hardLight;  // times the weight of each pixel
};
void SoftenFocus(int* samples, const int* blurred, const double* weights, const SoftFocusAmounts& amounts,
                 int full, int count);

// A matrix over linear light, between two curves that have an entry for every sample.
struct TuningColors {
  std::vector<int> decoding, encoding;
  double rows[3][3];
};
void ConvertColors(int* red, int* green, int* blue, const TuningColors& colors, int count);

// Draws the samples towards a target by a share from 0 to 1.
void DrawTowards(int target, int* samples, const double* shares, int full, int count);
