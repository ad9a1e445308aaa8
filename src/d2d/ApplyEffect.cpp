// An effect for one picture: up to the graphics device, through it and back.
#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "filters/framework/ImageFilter.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/conversion/ConvertDIB.h"

// The device, the wrapper and both bitmaps live for this one call, so neither bitmap is asked for
// with reuse. The answer is empty when a bitmap, the effect or the drawing fails.
CDIBHandle CImageFilter::ApplyD2DEffectToDIB(const CDIBHandle& source, const D2DEffectMaker& makeEffect) {
  ComPtr<ID3D11Device1> device;
  ComPtr<IDXGIDevice> dxgiDevice;
  // The source is tested within the argument because an empty one is only turned away on the next
  // line.
  auto wrapper =
      CreateDirect2DDeviceContextForDepth(device, dxgiDevice, source && source->Is16BitPerChannel());
  if (!wrapper || !source) return {};

  // Greys of 8 bits would go up as a mask.
  bool hasColors = source->GetBitCount() > 8;
  auto bitmap = wrapper->GetD2DBitmapFromDIB(hasColors ? source : ConvertDIBToFormat(source, kFormat24),
                                             false, false, true);
  const D2D1_SIZE_U size = {static_cast<uint32_t>(source->GetWidth()),
                            static_cast<uint32_t>(source->GetHeight())};
  // The target has 8 bits per channel whatever the source's depth, so a picture with 16 comes back
  // with 8.
  auto target =
      wrapper->GetBlankD2DBitmap(size, DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, false);
  if (!bitmap || !target) return {};

  const auto& context = wrapper->GetDeviceContext();
  wrapper->BeginDraw();
  context->SetTarget(target.Get());
  context->Clear();
  ComPtr<ID2D1Effect> effect;
  // An exception must not skip EndDraw, which has to close BeginDraw; the effect then stays empty
  // and nothing is drawn.
  try {
    effect = makeEffect(wrapper, bitmap);
  } catch (...) {
    DebugPrintException(u"ApplyD2DEffectToDIB");
  }
  if (effect) {
    ComPtr<ID2D1Image> output;
    effect->GetOutput(output.Put());
    context->DrawImage(output.Get());
  }
  HRESULT result = wrapper->EndDraw();
  return effect && SUCCEEDED(result) ? wrapper->GetDIBFromD2DBitmap(target) : CDIBHandle();
}
