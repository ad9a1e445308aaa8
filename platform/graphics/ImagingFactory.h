// Bitmaps of the imaging components, which hosts read.
#pragma once

#include "platform/Com.h"

inline constexpr GUID CLSID_WICImagingFactory{
    0x6A0F41C7, 0x52BE, 0x4D19, {0x83, 0x7C, 0x2B, 0xE1, 0x90, 0x5D, 0x14, 0x01}};
// Bytes of blue, green, red and alpha, colours premultiplied.
inline constexpr GUID GUID_WICPixelFormat32bppPBGRA{
    0x6A0F41C7, 0x52BE, 0x4D19, {0x83, 0x7C, 0x2B, 0xE1, 0x90, 0x5D, 0x14, 0x02}};

struct WICRect {
  int X, Y, Width, Height;
};
struct IWICBitmap : IUnknown {
  static constexpr GUID kIid{0x6A0F41C7, 0x52BE, 0x4D19, {0x83, 0x7C, 0x2B, 0xE1, 0x90, 0x5D, 0x14, 0x03}};
  virtual HRESULT GetSize(UINT* width, UINT* height) = 0;
  // No rectangle stands for the whole bitmap.
  virtual HRESULT CopyPixels(const WICRect* part, UINT stride, UINT size, BYTE* pixels) = 0;
};

struct IWICImagingFactory : IUnknown {
  static constexpr GUID kIid{0x6A0F41C7, 0x52BE, 0x4D19, {0x83, 0x7C, 0x2B, 0xE1, 0x90, 0x5D, 0x14, 0x04}};
  // The pixels are copied.
  virtual HRESULT CreateBitmapFromMemory(UINT width, UINT height, const GUID& format, UINT stride, UINT size,
                                         const BYTE* pixels, IWICBitmap** bitmap) = 0;
};

namespace platform {
IUnknown* NewImagingFactory();
}
