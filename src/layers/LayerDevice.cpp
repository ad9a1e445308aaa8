#include "layers/LayerDevice.h"

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"

CDIBHandle DrawOnDevice(bool has16Bits, const std::function<ComPtr<ID2D1Bitmap1>(
                                            const std::shared_ptr<CDirect2DContextWrapper>& wrapper)>& draw) {
  ComPtr<ID3D11Device1> device;
  ComPtr<IDXGIDevice> dxgiDevice;
  auto wrapper = CreateDirect2DDeviceContextForDepth(device, dxgiDevice, has16Bits);
  if (!wrapper) return {};
  wrapper->BeginDraw();
  const ComPtr<ID2D1Bitmap1> bitmap = draw(wrapper);
  return SUCCEEDED(wrapper->EndDraw()) ? wrapper->GetDIBFromD2DBitmap(bitmap) : CDIBHandle();
}
