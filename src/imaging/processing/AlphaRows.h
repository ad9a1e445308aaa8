// Colours times their alpha and back, over one row of pixels with four channels of which alpha is the last.
#pragma once

#include "platform/Types.h"

void PremultiplyRow(const uint8_t* from, uint8_t* to, int width);
void PremultiplyRow(const WORD* from, WORD* to, int width);

// Colours above their alpha can't have come from premultiplying: they become the maximum.
void UnpremultiplyRow(const uint8_t* from, uint8_t* to, int width);
void UnpremultiplyRow(const WORD* from, WORD* to, int width);

// Over a background of blue, green and red, into pixels of three channels.
void FlattenRow(const uint8_t* from, uint8_t* to, int width, const float background[3]);
