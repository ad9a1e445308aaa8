/*
 * Turns images into Direct2D or WIC bitmaps directly, and measures how many textures fit into
 * memory. The Direct2D path converts an image step by step until its format and layout suit one
 * upload, while the WIC path takes only images that already suit. The probe stands apart: it fills
 * the device with blank bitmaps and then lets them go.
 */
#include "d2d/LooseBitmaps.h"

#include <vector>

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/processing/AlphaChannel.h"

ComPtr<ID2D1Bitmap> GetD2DBitmapFromDIBUncached(const ComPtr<ID2D1DeviceContext>& context,
                                                const CDIBHandle& image) {
  constexpr D2DPlace kHere = {"Direct2DUtils", "GetD2DBitmapFromDIB"};
  if (!context || !image) return {};
  // Opaque images skip this step because multiplying by full alpha changes nothing. Each
  // conversion can come back empty, so the following steps test `source` before they use it.
  CDIBHandle source = image->HasAlpha() && !IsAlphaOpaque(image) ? PremultiplyAlpha(image) : image;
  if (source && source->GetPixelFormat() == kFormatGrey16) source = ConvertDIBGrey16ToGrey8(source);
  if (source && !IsPixelFormatD2DCompatible(source->GetPixelFormat()))
    source = ConvertDIBToAlphaFormat(source);
  if (source) source = MakeDIBContiguous(source);  // last, since what is converted may come in strips, too
  if (!source) return {};

  const D2D1_BITMAP_PROPERTIES properties = {
      {GetDXGIFormatForPixelFormat(source->GetPixelFormat()), D2D1_ALPHA_MODE_PREMULTIPLIED}};
  ComPtr<ID2D1Bitmap> bitmap;
  // A failure is only reported here; the caller sees it by the empty bitmap.
  kHere.Succeeded(context->CreateBitmap(
      {static_cast<uint32_t>(source->GetWidth()), static_cast<uint32_t>(source->GetHeight())},
      source->GetRow(0), static_cast<uint32_t>(source->GetStride()), &properties, bitmap.Put()));
  return bitmap;
}

// COM has to be initialised on the calling thread. The pixels are labelled as premultiplied BGRA
// without being converted, so the image has to hold them that way.
IWICBitmap* CreateWICBitmapFromDIB(const CDIBHandle& image) {
  if (!image || image->GetBitCount() != 32 || image->IsStriped()) return nullptr;
  ComPtr<IWICImagingFactory> factory;
  ComPtr<IWICBitmap> bitmap;
  if (FAILED(CoCreateInstance(CLSID_WICImagingFactory, nullptr, CLSCTX_INPROC_SERVER,
                              IWICImagingFactory::kIid, factory.PutVoid())) ||
      FAILED(factory->CreateBitmapFromMemory(
          static_cast<UINT>(image->GetWidth()), static_cast<UINT>(image->GetHeight()),
          GUID_WICPixelFormat32bppPBGRA, static_cast<UINT>(image->GetStride()),
          static_cast<UINT>(image->GetImageSize()), image->GetRow(0), bitmap.Put())))
    return nullptr;
  return bitmap.Detach();
}

void ProbeTextureMemory(D2D1_SIZE_U size, DXGI_FORMAT format,
                        const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                        const ComPtr<ID3D11DeviceContext>& deviceContext) {
  if (!wrapper || !wrapper->GetDeviceContext() || !deviceContext) return;
  constexpr size_t kMost = 400;
  const D2D1_BITMAP_PROPERTIES1 properties = {{format, D2D1_ALPHA_MODE_PREMULTIPLIED}};
  std::vector<ComPtr<ID2D1Bitmap1>> bitmaps;
  HRESULT result = S_OK;
  // The vector keeps every bitmap alive, so each round needs new memory. When all 400 fit, nothing
  // is printed.
  while (bitmaps.size() < kMost) {
    ComPtr<ID2D1Bitmap1> bitmap;
    result = wrapper->GetDeviceContext()->CreateBitmap(size, nullptr, 0, &properties, bitmap.Put());
    if (FAILED(result)) break;
    bitmaps.push_back(std::move(bitmap));
  }
  if (result == E_OUTOFMEMORY) {
    DebugPrintf(u"Allocated %d Textures of size  %dx%d  with BPS = %d before running out of memory\n",
                static_cast<int>(bitmaps.size()), size.width, size.height,
                format == DXGI_FORMAT_R16G16B16A16_UNORM ? 16 : 8);
  } else if (FAILED(result)) {
    DebugPrintf(u"Encountered an error when allocating textures unrelated to memory\n");
  }
  // The order matters: Direct3D 11 may put off destroying released resources, so the bitmaps go
  // first, ClearState unbinds what the pipeline still holds, and Flush carries the destruction
  // out. The caller's pipeline state is lost by this.
  bitmaps.clear();
  deviceContext->ClearState();
  deviceContext->Flush();
}
