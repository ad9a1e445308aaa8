// Interpolates a mosaic along its rows and along its columns, and takes at each pixel the one in which the
// neighbours are more alike: adaptive homogeneity-directed demosaicing.
#pragma once

#include "develop/detail/CFAPattern.h"

// Writes the picture over the mosaic's pixels. False when there is no memory, and for the pattern of sixteen
// rows.
bool ahd_interpolate_bands(const CFAImage& image);
