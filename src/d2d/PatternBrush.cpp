/*
 * Makes a repeating bitmap brush from a small tile, which is either computed or loaded from the
 * resources. Both public functions end in MakeBrush and differ only in which generation of the
 * Direct2D bitmap interface they use. The tile has to have 32 bits a pixel, since the upload names
 * a fixed BGRA format.
 */
#include "d2d/PatternBrush.h"

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "foundation/text/ResourceStrings.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/processing/AlphaChannel.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/LoadImages.h"

namespace {

CDIBHandle LoadHostPattern() {
  constexpr int kHostPattern = 8832;
  auto bitmap = static_cast<HBITMAP>(
      LoadImageW(g_hResourceModule, MAKEINTRESOURCEW(kHostPattern), IMAGE_BITMAP, 0, 0, LR_CREATEDIBSECTION));
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  if (!bitmap || !factory) return {};
  CDIBHandle pattern = factory->CreateFromHBITMAP(bitmap);
  // The bitmap is deleted here only when no image was made from it.
  if (!pattern) DeleteObject(bitmap);
  return pattern && pattern->GetPixelFormat() != kFormat32 ? ConvertDIBToFormat(pattern, kFormat32) : pattern;
}

// Properties tells the form of CreateBitmap.
template <class Properties, class Bitmap>
void MakeBrush(const ComPtr<ID2D1DeviceContext>& context, ComPtr<ID2D1BitmapBrush>& brush, int32_t kind) {
  constexpr D2DPlace kHere = {"Direct2DUtils", "CreateD2DPatternBrush"};
  // A brush that exists is kept even if `kind` differs, so the caller has to empty it to change
  // the pattern.
  if (!context || brush) return;
  const CDIBHandle tile = kind == 0   ? CreateCheckerboardDIB(32, 100, 200)
                          : kind == 1 ? LoadHostPattern()
                                      : CDIBHandle();
  // Any kind besides 0 and 1 ends here and leaves the brush empty, without a report.
  if (!tile) return;
  constexpr Properties kProperties = {{DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_ALPHA_MODE_PREMULTIPLIED}};
  ComPtr<Bitmap> bitmap;
  // The brush holds its own reference to the bitmap, so the local one may go at the end.
  if (!kHere.Succeeded(context->CreateBitmap(
          {static_cast<uint32_t>(tile->GetWidth()), static_cast<uint32_t>(tile->GetHeight())},
          tile->GetRow(0), static_cast<uint32_t>(tile->GetStride()), &kProperties, bitmap.Put())) ||
      !kHere.Succeeded(context->CreateBitmapBrush(bitmap.Get(), brush.Put())))
    return;
  // By default a brush clamps, which would smear the tile's edge pixels over the area outside it.
  brush->SetExtendModeX(D2D1_EXTEND_MODE_WRAP);
  brush->SetExtendModeY(D2D1_EXTEND_MODE_WRAP);
}

}  // namespace

void CreateD2DPatternBrush(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                           ComPtr<ID2D1BitmapBrush>& brush, int32_t kind) {
  if (wrapper) MakeBrush<D2D1_BITMAP_PROPERTIES1, ID2D1Bitmap1>(wrapper->GetDeviceContext(), brush, kind);
}

void CreateD2DPatternBrushForDeviceContext(const ComPtr<ID2D1DeviceContext>& context,
                                           ComPtr<ID2D1BitmapBrush>& brush, int32_t kind) {
  MakeBrush<D2D1_BITMAP_PROPERTIES, ID2D1Bitmap>(context, brush, kind);
}
