// Masks, which are 8-bit images from 0 (black) to 255 (white), and what an image's alpha channel amounts to.
#pragma once

#include <cstring>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/Types.h"

// White at `from` and before, fading towards `to`, black behind it; y counts rows in memory. Empty when both
// points are one, and when stopped.
CDIBHandle CreateGradientMaskDIB(SIZE size, POINT from, POINT to, const Progress& progress = {});

// Sets the target, of 8 bits as well, to 80 wherever an edge of what the mask selects runs.
bool MarkMaskEdges(const CDIBHandle& mask, const CDIBHandle& target);

// Brightens a 24-bit image where the mask is above 98, and darkens it where it is below.
bool AddMaskToDIB(const CDIBHandle& image, const CDIBHandle& mask);

// Whether every pixel is; images without alpha are neither.
bool IsAlphaOpaque(const CDIBHandle& image);
bool IsAlphaTransparent(const CDIBHandle& image);

inline bool PixelsEqual24(const uint8_t* a, const uint8_t* b) { return std::memcmp(a, b, 3) == 0; }
inline bool PixelsEqual32(const uint8_t* a, const uint8_t* b) { return std::memcmp(a, b, 4) == 0; }
inline bool PixelsEqual64(const WORD* a, const WORD* b) { return std::memcmp(a, b, 8) == 0; }
