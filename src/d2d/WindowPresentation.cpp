/*
 * Connects a window to a Direct2D context through a swap chain and presents its frames. Setting up
 * makes the device, then the swap chain, then a bitmap over its back buffer, which becomes the
 * context's target. After drawing, UpdateRegionOnScreen presents either the changed part or the
 * whole frame.
 */
#include "d2d/WindowPresentation.h"

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "imaging/processing/Geometry.h"

namespace {

constexpr char kFile[] = "Direct2DUtils";

}  // namespace

std::shared_ptr<CDirect2DContextWrapper> CreateDirect2DDeviceContextForWindow(
    HWND window, ComPtr<ID2D1Bitmap1>& target, ComPtr<IDXGISwapChain1>& swapChain, DXGI_SWAP_EFFECT effect) {
  constexpr D2DPlace kHere = {kFile, "CreateDirect2DDeviceContextForWindow"};
  ComPtr<ID3D11Device1> device;
  ComPtr<IDXGIDevice> dxgiDevice;
  auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
  if (!wrapper) return {};

  // Width and height stay 0, so the buffers take the window's size. Swap effects of the flip model
  // need at least two buffers and no multisampling. The format has to match the one in
  // CreateSwapChainBitmap.
  const DXGI_SWAP_CHAIN_DESC1 description = {.Format = DXGI_FORMAT_B8G8R8A8_UNORM,
                                             .SampleDesc = {1, 0},
                                             .BufferUsage = DXGI_USAGE_RENDER_TARGET_OUTPUT,
                                             .BufferCount = 2,
                                             .Scaling = DXGI_SCALING_STRETCH,
                                             .SwapEffect = effect,
                                             .AlphaMode = DXGI_ALPHA_MODE_UNSPECIFIED};
  ComPtr<IDXGIAdapter> adapter;
  ComPtr<IDXGIFactory2> factory;
  ComPtr<ID3D11Texture2D> buffer;
  // The factory is fetched from the device's own adapter, since a swap chain has to come from the
  // factory behind its device. If a later step fails, `swapChain` may already be filled, so
  // success is told by the returned wrapper alone.
  if (!kHere.Succeeded(dxgiDevice->GetAdapter(adapter.Put())) ||
      !kHere.Succeeded(adapter->GetParent(IDXGIFactory2::kIid, factory.PutVoid())) ||
      !kHere.Succeeded(factory->CreateSwapChainForHwnd(device.Get(), window, &description, nullptr, nullptr,
                                                       swapChain.Put())) ||
      !kHere.Succeeded(swapChain->GetBuffer(0, ID3D11Texture2D::kIid, buffer.PutVoid())) ||
      !CreateSwapChainBitmap(swapChain, wrapper, target))
    return {};
  wrapper->GetDeviceContext()->SetTarget(target.Get());
  return wrapper;
}

bool CreateSwapChainBitmap(const ComPtr<IDXGISwapChain1>& swapChain,
                           const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                           ComPtr<ID2D1Bitmap1>& bitmap) {
  constexpr D2DPlace kHere = {kFile, "CreateSwapChainBitmap"};
  // Emptied first, so that no earlier bitmap remains after a failure.
  bitmap.Reset();
  if (!swapChain || !wrapper || !wrapper->GetDeviceContext()) return false;
  // Direct2D demands CANNOT_DRAW for a swap chain's buffer: it can be drawn on, but not serve as
  // the source of a drawing. At 96 DPI a unit is one pixel.
  constexpr D2D1_BITMAP_PROPERTIES1 kProperties = {
      {DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_ALPHA_MODE_IGNORE},
      96,
      96,
      D2D1_BITMAP_OPTIONS_TARGET | D2D1_BITMAP_OPTIONS_CANNOT_DRAW,
      nullptr};
  ComPtr<IDXGISurface> surface;
  return kHere.Succeeded(swapChain->GetBuffer(0, IDXGISurface::kIid, surface.PutVoid())) &&
         kHere.Succeeded(wrapper->GetDeviceContext()->CreateBitmapFromDxgiSurface(surface.Get(), &kProperties,
                                                                                  bitmap.Put()));
}

HRESULT UpdateRegionOnScreen(const ComPtr<IDXGISwapChain1>& swapChain, const RECT& region, const RECT& bounds,
                             int32_t& isFullPresent) {
  constexpr D2DPlace kHere = {kFile, "UpdateRegionOnScreen"};
  // -1 counts as a failed HRESULT; `isFullPresent` keeps its old value then.
  if (!swapChain) return -1;
  RECT changed = region;
  ClipRectToBounds(&changed, bounds.left, bounds.right, bounds.top, bounds.bottom);
  UINT shown = 0;
  swapChain->GetLastPresentCount(&shown);
  // A partial present builds on the frame before it, so the first one has to be full. `shown`
  // starts at 0, so a failed query also leads to a full present.
  const bool isPart = !IsRectEmpty(&changed) && shown > 0;
  isFullPresent = !isPart;
  // No dirty rectangles means the whole frame. A region from 50 to 300 across, in bounds from 0 to
  // 200, presents 50 to 200.
  const DXGI_PRESENT_PARAMETERS parameters = {isPart ? 1u : 0u, isPart ? &changed : nullptr, nullptr,
                                              nullptr};
  // The interval of 1 ties the present to the next vertical blank.
  HRESULT result = swapChain->Present1(1, 0, &parameters);
  kHere.Succeeded(result);
  return result;
}
