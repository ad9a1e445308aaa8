// Greys can stand in a table in any order, but only values can be mixed.
#pragma once

#include "imaging/core/DIBHandle.h"

// An 8-bit grey image whose pixels are their greys: the source itself, or a copy when its table says
// otherwise. Empty without memory.
CDIBHandle MakeGreysDirect(const CDIBHandle& source);
