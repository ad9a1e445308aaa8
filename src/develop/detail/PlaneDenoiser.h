// Takes the noise out of a picture of greys on up to four levels, from coarse to fine.
#pragma once

#include "develop/detail/NLMLevelPass.h"

struct PlaneDenoising {
  NLMSettings level;  // of the finest level; coarser ones are worked on far less
  double median = 0;  // how much of the hybrid medians is mixed in beforehand, up to 1
};

// The plane itself when there is nothing to do, else a new image; empty when it fails or is stopped.
CDIBHandle NLMDenoisePlane(const CDIBHandle& plane, const PlaneDenoising& settings,
                           const Progress& progress = {});

// Leaves nothing but detail around mid grey, that of the finest level and that of the others so many times as
// strong. False when it fails or is stopped; it needs 3 pixels on each side.
bool ShowFinestDetail(const CDIBHandle& image, int coarser, int finest, const Progress& progress = {});
