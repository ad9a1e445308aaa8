// Brings a picture with 64 bits into the light in which strokes are healed, and back.
#pragma once

#include "imaging/core/DIBHandle.h"

// Each channel times its gain, then to the power of gamma, of the full range; a new picture. Empty for other
// depths.
CDIBHandle IP_ApplyChannelGainGamma64(const CDIBHandle& source, const double gains[4], double gamma);

// In place, the power first: with 1 / gain and 1 / gamma it takes the other one back. 0 for other depths.
int IP_ApplyChannelGainGamma64InPlace(const CDIBHandle& image, const double gains[4], double gamma);
