// What BayerPasses makes of a whole mosaic, byte for byte, at many times the speed: for the patterns of two
// rows and two columns.
#pragma once

#include "develop/detail/BayerPasses.h"

// False when it was stopped; the image is then half done.
bool DemosaicInTiles(const CDIB& image, const CDemosaikParams& params, const BayerPlan& plan);
