// Draws an image on a device of its own.
#pragma once

#include <functional>
#include <memory>

#include "imaging/core/DIBHandle.h"
#include "platform/graphics/Direct2D.h"

class CDirect2DContextWrapper;

// Empty when there is no device, or the drawing fails.
CDIBHandle DrawOnDevice(bool has16Bits, const std::function<platform::ComPtr<ID2D1Bitmap1>(
                                            const std::shared_ptr<CDirect2DContextWrapper>& wrapper)>& draw);
