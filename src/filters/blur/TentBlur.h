// Smooths with a tent, whose weights fall evenly from the middle to both sides. Running sums make it cost the
// same whatever its width.
#pragma once

#include "imaging/core/Progress.h"

class CDIB;

struct TentBlur {
  float radius = 0;               // finite, from 0
  bool wholeWeights = false;      // the tent ends at a whole pixel, and the sums are exact
  bool renormalizeEdges = false;  // weights beyond the edge are left out; else the edge's pixels go on there
  bool roundGreys = false;        // else their values are cut off
};

// Fills the output, an image of the source's shape: down the columns first, then along the rows. False when
// it is stopped, and for images of other formats than 24 and 64 bits and greys of 8 and 16.
bool BlurWithTent(const CDIB& source, const CDIB& output, const TentBlur& blur, const Progress& progress);
