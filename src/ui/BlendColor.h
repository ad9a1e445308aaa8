// Colours between two others.
#pragma once

#include "platform/Types.h"

// `weight` is how much of the first colour there is, from 0 to 1.
COLORREF BlendColor(COLORREF a, COLORREF b, double weight);
