// Interpolates a mosaic along its rows and along its columns, and weighs the two by how well each fits:
// linear minimum mean-square-error estimation.
#pragma once

#include "develop/detail/CFAPattern.h"
#include "imaging/core/Progress.h"

// Writes the picture over the mosaic's pixels. False when it was stopped.
bool lmmse_interpolate_bands(const CFAImage& image, const Progress& progress);

// The form for the pattern of six rows and columns.
bool lmmse_interpolate_pattern(const CFAImage& image, const Progress& progress);

// The form for patterns of two rows and two columns, with as many medians of the differences as the image
// asks for. False when there is no memory.
bool lmmse_interpolate(const CFAImage& image);
