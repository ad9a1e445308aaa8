// Draws an image on a device of its own.
#pragma once

#include <functional>
#include <memory>

#include "imaging/core/DIBHandle.h"
#include "platform/graphics/Direct2D.h"

class CDirect2DContextWrapper;

struct LayerDrawing {
  SIZE size;
  bool has16Bits;
  bool isDivisible;  // what is larger than the device's bitmaps may be made of parts
  std::function<platform::ComPtr<ID2D1Bitmap1>(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                                               const RECT& part)>
      draw;
};

// Empty when there is no device, or the drawing fails.
CDIBHandle DrawOnDevice(const LayerDrawing& drawing);
