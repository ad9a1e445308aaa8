// What noise removal does to the levels of a pyramid, besides hybrid medians: greys of 8 and 16 bits.
#pragma once

#include "imaging/core/Progress.h"

class CDIB;

enum class Shrink {
  kToCenter = 0,     // small details fade by the strength
  kByThreshold = 1,  // all details lose the threshold
  kBySquares = 2,    // small details become their square by the threshold, which meets the others there
};

// Lessens the details of a band, told around 127 or 32767, in place. The threshold counts in 8-bit levels;
// the strength goes from 0, where nothing happens, to 1.
void ShrinkBandPass(const CDIB& level, double threshold, double strength, Shrink mode);

struct RangeWeighting {
  double blend = 1;         // how much of the mean is mixed in
  double rangeWidth = 0;    // of the full range; who differs by half of that counts half
  double spatialWidth = 0;  // above 0, what is further off counts less as well
  int radius = 0;           // of the round window
  bool countsCenter = true;
};

// Fills the target, another image of the source's shape, with means of those neighbours that look alike. The
// window ends at the edges. False for images of other formats, and when stopped.
bool RangeWeightedMean(const CDIB& source, const CDIB& target, const RangeWeighting& weighting,
                       const Progress& progress = {});
