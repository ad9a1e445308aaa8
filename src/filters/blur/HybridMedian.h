// Medians that keep lines and corners: what differs from its neighbours in a row, a column and both diagonals
// gives way to them.
#pragma once

#include "imaging/core/Progress.h"

class CDIB;

// The hybrid median of one sample: the middle one of itself and two others, which are the medians of itself
// with those of its column and row, and with those of its diagonals. Each of these is the median of five,
// two to either side; the edges go on beyond the picture. `rows` points at the sample's own row: rows[-1]
// is the one before it in memory.
uint8_t HybridMedianPixel8(const uint8_t* const* rows, int x, int y, SIZE size);
WORD HybridMedianPixel16(const WORD* const* rows, int x, int y, SIZE size);

// The same for neighbouring samples, with those that stand `near` and `far` to either side, in rows from
// `far` before to `far` behind. All are read from -far to count - 1 + far.
template <class Sample>
struct HybridMedianRows {
  const Sample* rows[5];
  int near, far;
};
void WriteHybridMedians(const HybridMedianRows<uint8_t>& from, uint8_t* to, int count);
void WriteHybridMedians(const HybridMedianRows<WORD>& from, WORD* to, int count);

// Fills the target, another grey image of the source's shape, with a mixture of the source (0) and its hybrid
// medians (1). False for other images, and when stopped.
bool HybridMedianBlend(const CDIB& source, const CDIB& target, double strength,
                       const Progress& progress = {});
