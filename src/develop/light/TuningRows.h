// The tuning stage's loop over the rows of a picture.
#pragma once

#include "develop/light/TuningMasks.h"
#include "develop/light/VignetteShape.h"
#include "imaging/core/Progress.h"

struct TuningJob {
  const CDIB& source;
  const CDIB& output;                          // may be the source
  const DevelopTuningPartIIIFields& settings;  // all numbers are finite
  RECT area;           // inside the picture, counted from the top: the rest becomes a copy
  CDIBHandle blurred;  // for clarity and soft focus
  const TuningMasks& masks;
  VignetteShape vignette;
  int64_t vignetteX;  // the place of the picture's lowest row and first column, from the vignette's centre
  double vignetteY;
};

// For 24 and 64 bits and greys of 8 and 16. False when it is stopped.
bool TuneRows(const TuningJob& job, const Progress& progress);
