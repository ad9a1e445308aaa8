// Makes 24-bit pixels of a row in any format: the high bytes of 16-bit channels, and no alpha.
#pragma once

#include "imaging/core/PixelFormat.h"

// `colors` holds one for each index that a pixel can name. An unknown format leaves the target.
void ExpandRowTo24(DIBPixelFormat format, const RGBQUAD* colors, const BYTE* row, int width, BYTE* target);
