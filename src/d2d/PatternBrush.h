// What lies behind transparent pictures.
#pragma once

#include <memory>

#include "platform/graphics/Direct2D.h"

class CDirect2DContextWrapper;
using platform::ComPtr;

// Kind 0 is a checkerboard, 1 the host's own pattern; both repeat. A brush that is there already stays, and
// without a pattern there is none.
void CreateD2DPatternBrush(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                           ComPtr<ID2D1BitmapBrush>& brush, int32_t kind);
void CreateD2DPatternBrushForDeviceContext(const ComPtr<ID2D1DeviceContext>& context,
                                           ComPtr<ID2D1BitmapBrush>& brush, int32_t kind);
