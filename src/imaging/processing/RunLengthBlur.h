// A Gaussian blur that takes runs of equal values in one step: cheap for masks and even areas, whatever the
// radius, and exact in whole numbers.
#pragma once

#include <vector>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/Types.h"

// Into an image of the source's size and kind, which may be the source; the edges go on beyond it. Weights
// have fallen to nearly nothing at the radius. The first takes 24 and 32 bits and greys of 8 bits whose
// pixels are their brightness, the second 64 bits; alpha is blurred like a colour. False for other images and
// when stopped; the callback hears of each column and then of each row.
bool IP_GaussianBlur8(const CDIBHandle& source, const CDIBHandle& result, int radius,
                      const Progress& progress = {});
bool IP_GaussianBlur16(const CDIBHandle& source, const CDIBHandle& result, int radius,
                       const Progress& progress = {});

// Weights of up to 255 in the middle, as far out as they are above 0.
std::vector<int> BuildGaussianKernel255(double sigma);

struct RunLength {
  int remaining;  // from this sample to the last one of the same value
  int value;
};
// One for each of n samples, which lie `step` apart.
void GetRunLengths8(const uint8_t* first, RunLength* runs, int n, int step);
void GetRunLengths16(const uint16_t* first, RunLength* runs, int n, int step);
