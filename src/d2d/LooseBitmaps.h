// Bitmaps of images without a context wrapper and its pool, and how many of them the device has room for.
#pragma once

#include <memory>

#include "imaging/core/DIBHandle.h"
#include "platform/graphics/Direct2D.h"
#include "platform/graphics/ImagingFactory.h"

class CDirect2DContextWrapper;
using platform::ComPtr;

// Null when it fails.
ComPtr<ID2D1Bitmap> GetD2DBitmapFromDIBUncached(const ComPtr<ID2D1DeviceContext>& context,
                                                const CDIBHandle& image);

// The caller releases the bitmap. Null for an image that doesn't hold 32 bits a pixel in one block.
IWICBitmap* CreateWICBitmapFromDIB(const CDIBHandle& image);

// Makes bitmaps until the device is full, at most 400, and tells the debugger how many there were.
void ProbeTextureMemory(D2D1_SIZE_U size, DXGI_FORMAT format,
                        const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                        const ComPtr<ID3D11DeviceContext>& deviceContext);
