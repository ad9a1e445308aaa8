// Windows that show what the graphics device draws.
#pragma once

#include <memory>

#include "platform/graphics/SwapChain.h"

class CDirect2DContextWrapper;
using platform::ComPtr;

// A wrapper that draws into the window's buffer, `target`; `swapChain` shows that. Null when it fails.
std::shared_ptr<CDirect2DContextWrapper> CreateDirect2DDeviceContextForWindow(
    HWND window, ComPtr<ID2D1Bitmap1>& target, ComPtr<IDXGISwapChain1>& swapChain, DXGI_SWAP_EFFECT effect);

// The buffer as a bitmap to draw on; whether that worked.
bool CreateSwapChainBitmap(const ComPtr<IDXGISwapChain1>& swapChain,
                           const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                           ComPtr<ID2D1Bitmap1>& bitmap);

// Shows the part of the region that lies inside the bounds. The first time, and when nothing is left,
// everything is shown, which `isFullPresent` tells.
HRESULT UpdateRegionOnScreen(const ComPtr<IDXGISwapChain1>& swapChain, const RECT& region, const RECT& bounds,
                             int32_t& isFullPresent);
