// The fast way to another size: reductions look at no more than 64 pixels for one of the result.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// The result has 24 bits, with these exceptions: 8-bit greys that shrink in both directions stay so unless
// `color` is set, images with alpha keep it, and what grows in both directions keeps its greys and its depth.
// Empty on failure.
CDIBHandle ScaleDIBFast(const CDIBHandle& source, SIZE size, bool color);
