// Showing in a window what the graphics device has drawn.
#pragma once

#include <memory>

#include "platform/graphics/Direct2D.h"

inline constexpr HRESULT DXGI_ERROR_INVALID_CALL = static_cast<HRESULT>(0x887A0001);

struct DXGI_SAMPLE_DESC {
  UINT Count, Quality;
};
inline constexpr UINT DXGI_USAGE_RENDER_TARGET_OUTPUT = 0x20;
enum DXGI_SCALING : UINT { DXGI_SCALING_STRETCH = 0 };  // when the window has another size by then
enum DXGI_SWAP_EFFECT : UINT { DXGI_SWAP_EFFECT_DISCARD = 0, DXGI_SWAP_EFFECT_SEQUENTIAL = 1 };
enum DXGI_ALPHA_MODE : UINT { DXGI_ALPHA_MODE_UNSPECIFIED = 0 };
struct DXGI_SWAP_CHAIN_DESC1 {
  UINT Width, Height;  // 0 for the window's
  DXGI_FORMAT Format;
  BOOL Stereo;
  DXGI_SAMPLE_DESC SampleDesc;
  UINT BufferUsage, BufferCount;
  DXGI_SCALING Scaling;
  DXGI_SWAP_EFFECT SwapEffect;  // whatever is set, the buffer keeps what has been drawn
  DXGI_ALPHA_MODE AlphaMode;
  UINT Flags;
};

struct DXGI_PRESENT_PARAMETERS {
  UINT DirtyRectsCount;  // none: all is shown
  RECT* pDirtyRects;
  RECT* pScrollRect;  // callers scroll nothing, so both are null
  POINT* pScrollOffset;
};

// A window's buffer for drawing; its row 0 is the window's uppermost.
struct IDXGISwapChain1 : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x07}};
  // An IDXGISurface or ID3D11Texture2D. There is only number 0.
  virtual HRESULT GetBuffer(UINT index, const GUID& iid, void** surface) = 0;
  virtual HRESULT GetLastPresentCount(UINT* count) = 0;
  // Copies the buffer, or what has changed, to the window. Whoever paints the window later covers it, so
  // windows present in answer to WM_PAINT. Fails when the window is gone.
  virtual HRESULT Present1(UINT syncInterval, UINT flags, const DXGI_PRESENT_PARAMETERS* parameters) = 0;
};

struct DXGI_SWAP_CHAIN_FULLSCREEN_DESC;
struct IDXGIOutput;
struct IDXGIFactory2 : IDXGIFactory1 {
  using Base = IDXGIFactory1;
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x08}};
  virtual HRESULT CreateSwapChainForHwnd(IUnknown* device, HWND window,
                                         const DXGI_SWAP_CHAIN_DESC1* description,
                                         const DXGI_SWAP_CHAIN_FULLSCREEN_DESC* fullScreen,
                                         IDXGIOutput* output, IDXGISwapChain1** swapChain) = 0;
};

namespace platform {

class GlDevice;
class Texture;

ComPtr<IDXGISwapChain1> NewSwapChain(GlDevice& device, HWND window, const DXGI_SWAP_CHAIN_DESC1& description);

// What a swap chain's buffer is drawn on as; null for anything else.
std::shared_ptr<Texture> GetTexture(IDXGISurface* surface);

}  // namespace platform
