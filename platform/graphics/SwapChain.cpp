/*
 * Keeps a window's picture in one texture of the device and brings it to the window through GDI.
 * GetBuffer wraps the texture as a surface, GetTexture unwraps it again for drawing, and Present1
 * reads the pixels back and paints them. All wrappers share the same texture, so what was drawn
 * stays from one presentation to the next. The texture keeps the size it got at the start,
 * whatever the window does later.
 */
#include "platform/graphics/SwapChain.h"

#include <algorithm>

#include "platform/ComObject.h"
#include "platform/classlib/GdiObjects.h"
#include "platform/gdi/Blits.h"
#include "platform/graphics/Frames.h"
#include "platform/graphics/GlDevice.h"
#include "platform/graphics/GraphicsBitmap.h"
#include "platform/window/Windows.h"

namespace platform {
namespace {

// Holds its own reference to the texture, which therefore lives on while a caller still has the
// surface.
class Buffer : public ComObject<IDXGISurface, ID3D11Texture2D> {
 public:
  explicit Buffer(TextureRef texture) : m_texture(std::move(texture)) {}
  const TextureRef& GetTexture() const { return m_texture; }

 private:
  TextureRef m_texture;
};

// The device is held by reference only and must outlive the swap chain.
class SwapChain : public ComObject<IDXGISwapChain1> {
 public:
  SwapChain(GlDevice& device, HWND window, D2D1_SIZE_U size)
      : m_device(device), m_window(window), m_buffer(device.NewTexture(size, TexelKind::Bgra8)) {
    // Presenting before anything is drawn thus shows plain zeros.
    device.Clear(*m_buffer, {});
  }

  HRESULT GetBuffer(UINT index, const GUID& iid, void** surface) override {
    *surface = nullptr;
    if (index) return DXGI_ERROR_INVALID_CALL;
    // Each call makes a new wrapper. The temporary pointer lets go of it at the end of the
    // statement, so it survives only if QueryInterface gave the caller a reference.
    return ComPtr<Buffer>(new Buffer(m_buffer))->QueryInterface(iid, surface);
  }
  HRESULT GetLastPresentCount(UINT* count) override {
    *count = m_count;
    return S_OK;
  }

  HRESULT Present1(UINT, UINT, const DXGI_PRESENT_PARAMETERS* parameters) override {
    const RECT all = m_buffer->GetRect();
    std::span<const RECT> changed(&all, 1);
    if (parameters && parameters->DirtyRectsCount)
      changed = {parameters->pDirtyRects, parameters->DirtyRectsCount};
    // All rectangles are checked before the first is shown, so a bad one leaves the window as it
    // was. In a buffer 100 wide, one from 90 to 110 has only 90 to 100 in common with it and is
    // refused.
    for (const RECT& r : changed)
      if (IsRectEmpty(&r) || Common(r, all) != r) return DXGI_ERROR_INVALID_CALL;
    RECT client;
    const CClientDC context(m_window);
    if (!context || !GetClientRect(m_window, &client)) return DXGI_ERROR_INVALID_CALL;
    HRESULT result = Answer([&] {
      // Both rectangles start at 0, 0, so this compares sizes. When stretching, changed parts
      // can't be shown alone, as their edges may fall between pixels: from 100 to 150, pixel 33
      // would start at 49.5.
      if (client != all) return Show(context, all, client);
      for (const RECT& r : changed) Show(context, r, r);
    });
    if (SUCCEEDED(result)) ++m_count;
    return result;
  }

 private:
  void Show(HDC context, const RECT& part, const RECT& place) {
    const auto width = part.right - part.left, height = part.bottom - part.top;
    // Pixels of 4 bytes fill rows to the multiple of 4 that GDI expects, so no padding is needed:
    // 10 x 5 pixels take rows of 40 bytes, 200 in all.
    const size_t pitch = size_t{4} * SizeOf(part).width;
    const std::unique_ptr<BYTE[]> pixels(new BYTE[pitch * SizeOf(part).height]);
    m_device.Read(*m_buffer, part, pixels.get(), pitch);
    const BITMAPINFO info = {{.biSize = sizeof(BITMAPINFOHEADER),
                              .biWidth = width,
                              .biHeight = -height,  // the first row is the uppermost
                              .biPlanes = 1,
                              .biBitCount = 32}};
    if (SizeOf(place) == SizeOf(part)) {
      SetDIBitsToDevice(context, place.left, place.top, SizeOf(part).width, SizeOf(part).height, 0, 0, 0,
                        SizeOf(part).height, pixels.get(), &info, DIB_RGB_COLORS);
    } else {
      StretchDIBits(context, place.left, place.top, place.right - place.left, place.bottom - place.top, 0, 0,
                    width, height, pixels.get(), &info, DIB_RGB_COLORS, SRCCOPY);
    }
  }

  GlDevice& m_device;
  HWND m_window;
  TextureRef m_buffer;
  // Counts only the presentations that succeeded.
  UINT m_count = 0;
};

}  // namespace

ComPtr<IDXGISwapChain1> NewSwapChain(GlDevice& device, HWND window,
                                     const DXGI_SWAP_CHAIN_DESC1& description) {
  RECT client;
  // No other format will do, since Show hands the bytes to GDI unconverted.
  if (description.Format != DXGI_FORMAT_B8G8R8A8_UNORM || !window || !GetClientRect(window, &client))
    throw GraphicsError{DXGI_ERROR_INVALID_CALL};
  // A window may have no client area yet.
  auto side = [](UINT asked, LONG own) { return asked ? asked : static_cast<UINT>(std::max<LONG>(own, 1)); };
  // With 0 asked, a client area 300 wide gives 300, and an empty one gives 1.
  const D2D1_SIZE_U size = {side(description.Width, client.right), side(description.Height, client.bottom)};
  return ComPtr<IDXGISwapChain1>(new SwapChain(device, window, size));
}

// Null and surfaces of other classes both fail the cast and give null.
std::shared_ptr<Texture> GetTexture(IDXGISurface* surface) {
  auto* buffer = dynamic_cast<Buffer*>(surface);
  return buffer ? buffer->GetTexture() : nullptr;
}

}  // namespace platform
