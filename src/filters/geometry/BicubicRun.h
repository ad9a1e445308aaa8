// Many bicubic samples at once, the same to the last bit as one after the other.
#pragma once

#include "imaging/processing/SampleKernels.h"

struct SampleRun;

// Takes places from the first on, as many as it can, and answers how many that were; none where the
// processor can't. All have the sixteen pixels around them inside the picture (IsWellInside).
int SampleBicubicRun(const SampleSource<Bgr24>& source, const double* x, const double* y, int count,
                     Rounding rounding, Bgr24* out);
int SampleBicubicRun(const SampleSource<Bgra32>& source, const double* x, const double* y, int count,
                     Rounding rounding, Bgra32* out);
int SampleBicubicRun(const SampleSource<Rgba64>& source, const double* x, const double* y, int count,
                     Rounding rounding, Rgba64* out);

// The same from the run's pixel `first` on, where each colour has a place of its own; sums are rounded down.
int SampleBicubicRunApart(const SampleSource<Bgr24>& source, const SampleRun& run, int first, Bgr24* out);
int SampleBicubicRunApart(const SampleSource<Rgba64>& source, const SampleRun& run, int first, Rgba64* out);
