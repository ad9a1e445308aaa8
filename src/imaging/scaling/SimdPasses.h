// The two passes of the separable resampling, for images whose sizes and formats have been looked at. Both
// are false when stopped, and hand out each row once it is done.
#pragma once

#include "imaging/core/ParallelRows.h"

class CDIB;

// Fills the whole output.
bool SimdResamplePass24(const CDIB& source, const CDIB& output, float sharpness, const Progress& progress);
bool SimdResamplePass64(const CDIB& source, const CDIB& output, float sharpness, const Progress& progress);

// Goes over the edges of an output that was enlarged both ways. Its rows are done from the last to the first.
bool SimdEnlargeRefine24(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive,
                         const Progress& progress);
bool SimdEnlargeRefine64(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive,
                         const Progress& progress);
