/*
 * Holds pictures in plain memory behind the imaging interfaces. The factory checks the caller's
 * layout and copies the bytes, stride included, into a MemoryBitmap; CopyPixels later copies a
 * rectangle out into rows of the caller's own stride. Pixels are four bytes throughout, the one
 * format that the factory accepts.
 */
#include "platform/graphics/ImagingFactory.h"

#include <cstring>
#include <vector>

#include "platform/ComObject.h"
#include "platform/graphics/GraphicsBitmap.h"

namespace platform {
namespace {

struct Pixels {
  UINT width, height, stride;
  std::vector<BYTE> bytes;
};

class MemoryBitmap : public ComObject<IWICBitmap> {
 public:
  explicit MemoryBitmap(Pixels pixels) : m_pixels(std::move(pixels)) {}

  HRESULT GetSize(UINT* width, UINT* height) override {
    *width = m_pixels.width;
    *height = m_pixels.height;
    return S_OK;
  }
  HRESULT CopyPixels(const WICRect* part, UINT stride, UINT size, BYTE* pixels) override {
    const auto width = static_cast<int>(m_pixels.width), height = static_cast<int>(m_pixels.height);
    const WICRect r = part ? *part : WICRect{0, 0, width, height};
    // Subtracting keeps X + Width from overflowing. With X beyond the width the difference is
    // negative, and a positive Width is refused.
    if (r.X < 0 || r.Y < 0 || r.Width <= 0 || r.Height <= 0 || r.Width > width - r.X ||
        r.Height > height - r.Y)
      return E_INVALIDARG;
    const size_t row = size_t{4} * static_cast<size_t>(r.Width), rows = static_cast<size_t>(r.Height);
    // The last row needs only its pixels, not a full stride: 10 by 3 pixels with a stride of 64
    // need 2 * 64 + 40 = 168 bytes.
    if (!pixels || stride < row || size < stride * (rows - 1) + row) return E_INVALIDARG;
    const BYTE* from = m_pixels.bytes.data() + size_t{m_pixels.stride} * static_cast<size_t>(r.Y) +
                       4 * static_cast<size_t>(r.X);
    for (size_t y = 0; y < rows; ++y) std::memcpy(pixels + stride * y, from + m_pixels.stride * y, row);
    return S_OK;
  }

 private:
  Pixels m_pixels;
};

class ImagingFactory : public ComObject<IWICImagingFactory> {
 public:
  HRESULT CreateBitmapFromMemory(UINT width, UINT height, const GUID& format, UINT stride, UINT size,
                                 const BYTE* pixels, IWICBitmap** bitmap) override {
    *bitmap = nullptr;
    // Dividing the stride avoids an overflow of 4 * width, and size_t widens the product below.
    if (!pixels || !width || !height || format != GUID_WICPixelFormat32bppPBGRA || width > stride / 4 ||
        size < size_t{stride} * (height - 1) + size_t{4} * width)
      return E_INVALIDARG;
    // When memory runs out, Answer returns E_OUTOFMEMORY and *bitmap stays null.
    return Answer([&] { *bitmap = new MemoryBitmap({width, height, stride, {pixels, pixels + size}}); });
  }
};

}  // namespace

IUnknown* NewImagingFactory() { return new ImagingFactory; }

}  // namespace platform
