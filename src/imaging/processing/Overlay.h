// A logo or a texture blended onto an image.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

struct OverlayParams {
  uint32_t opacity = 100;       // per cent; more counts as 100
  uint32_t tile = 0;            // repeated over the whole image, from its lower left corner on
  uint32_t useKey = 0;          // the key colour is transparent
  uint32_t keyFromOverlay = 0;  // it is first taken from the overlay's upper left corner
  uint32_t keyRed = 0, keyGreen = 0, keyBlue = 0;  // greys are compared with the blue
  int32_t x = 0, y = 0;  // of the overlay's lower left corner in the image, counted from that corner as well
};

// Of 24 bits, or of 8 bits where the base is grey. Empty when the callback stops it.
CDIBHandle DrawOverlayDIB(const CDIBHandle& base, const CDIBHandle& overlay, OverlayParams& params,
                          const Progress& progress = {});

// The same into an image at least as large as the source. All three are greys of 8 bits whose pixels are
// their brightness, or have 24 bits; false for others. The callback hears of each row before it is drawn.
bool IP_DrawOverlayImage(const CDIBHandle& result, const CDIBHandle& source, const CDIBHandle& overlay,
                         OverlayParams& params, const Progress& progress = {});
