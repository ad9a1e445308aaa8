// Planes of 8-bit greys that tell how bright the pixels of a picture are.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

// A new one of the picture's size.
CDIBHandle NewLevelPlane(const CDIB& source);

// For 24, 32 and 64 bits; of greys with 16 bits the high bytes. Empty for others, when it is stopped, and
// without memory.
CDIBHandle IP_LuminancePlane(const CDIBHandle& source, const Progress& progress = {});

// The darkest and the brightest channel of colours, those that are wanted. False, and nothing is handed out,
// as above and for greys.
bool IP_ChannelMinMaxPlanes(const CDIBHandle& source, CDIBHandle* min, CDIBHandle* max,
                            const Progress& progress = {});
