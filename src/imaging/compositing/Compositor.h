// Lays one picture onto another, through masks, with an opacity and a blend mode.
//
// A mask has the size of its picture and the depth of its channels: greys of 8 bits, or of 16. 0 hides a
// pixel.
#pragma once

#include "imaging/compositing/BlendModes.h"
#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

struct CompositeParams {
  AlphaHandling alphaHandling = AlphaHandling::KeepAlpha;
  int32_t x = 0, y = 0;  // where the source's upper left corner goes, y counted from the top
  BlendMode blendMode = BlendMode::Normal;
  uint32_t opacity = 100;               // per cent; more counts as 100
  const RECT* clip = nullptr;           // in the destination, counted from the top; null: all of it
  const int32_t* modeWeight = nullptr;  // for OverlayScreenMix at 24 bits
};

// In place, between pictures of the same depth. Colour tables and 5-5-5 pixels are copied whole. False when
// sizes or depths don't suit, when it would have to mix what can't be mixed, or when the callback stopped it.
bool CompositeImages(const CDIBHandle& destination, const CDIBHandle& destinationMask,
                     const CDIBHandle& source, const CDIBHandle& sourceMask, const CompositeParams& params,
                     const Progress& progress = {});

// The source first gets the destination's format and colours; the callback hears of that only.
bool CompositeWithMask(const CDIBHandle& destination, const CDIBHandle& destinationMask,
                       const CDIBHandle& source, const CDIBHandle& sourceMask, const CompositeParams& params,
                       const Progress& progress = {});

// The same on a copy, and masks of 8 bits serve for 16 as well. Empty when it failed.
CDIBHandle CompositeToNewImage(const CDIBHandle& destination, const CDIBHandle& destinationMask,
                               const CDIBHandle& source, const CDIBHandle& sourceMask,
                               const CompositeParams& params, const Progress& progress = {});

// A copy of the destination with the source's pixels from the rectangle's left and top on.
CDIBHandle PasteToNewImage(const CDIBHandle& destination, const CDIBHandle& source, const RECT& place);
