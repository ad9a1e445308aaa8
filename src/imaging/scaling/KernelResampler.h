// Scales images with a kernel, across and then down, in weights of 16.16 bits.
#pragma once

#include "imaging/core/DIBHandle.h"

class CResampleParams;

// Fills the whole output, which has the source's format or, for a source of indices or 5-5-5 colours, 24
// bits. False when the formats don't fit or the callback stops it.
bool ResampleWithKernel(const CDIBHandle& source, const CDIB& output, const CResampleParams& params);
