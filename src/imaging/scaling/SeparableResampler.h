// Scales photos with a crispness that the caller chooses. Enlarged edges are then gone over once more, along
// and across, so that they come out neither in steps nor blurred.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/Types.h"

// Fills the whole output. Both images have 24 or both have 64 bits, different sizes, and no side below 8
// pixels; the sharpness lies between 0 and 1.5. False otherwise, and when stopped. With `hueAdaptive` the
// tones of skin are left softer.
bool ResampleSeparableSIMD(const CDIB& source, const CDIB& output, double sharpness, bool hueAdaptive,
                           const Progress& progress = {});

// The same for images of 24 bits, into a new one.
enum ResampleSIMDResult : int { kResampleSIMDDone = 0, kResampleSIMDNoMemory = 1, kResampleSIMDRefused = 2 };
ResampleSIMDResult ResampleDIBSIMD(CDIBHandle* result, const CDIBHandle& source, SIZE size, double sharpness,
                                   bool hueAdaptive, const Progress& progress = {});
