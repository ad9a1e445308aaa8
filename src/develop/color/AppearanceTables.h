// Fills colour tables with what settings make of each colour, by the way it looks.
#pragma once

#include "develop/color/AdvancedColorProcessorParams.h"
#include "develop/color/ColorLUT.h"

// Amounts for all hues from those of eight bands, with soft steps between them. It begins with the first
// band, 32 degrees after the hue 0 of the appearance model.
std::array<float, 256> BuildHueBandCurve(const AdvancedColorFields::Bands& amounts);

// `table` takes red, green and blue. That with slices, where there is one, takes before them a further change
// of saturation: its three nodes stand for -1, 0 and 1.
void FillColorLUTs(const AdvancedColorFields& settings, CColorLUT& table, CColorLUT* slices);
