// Effects of several steps on an uploaded photograph of 24 megapixels, with all threads, until the result is
// back. The first two peers have one thread.
#include <opencv2/photo.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "bench/Photo.h"
#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "d2d/effects/Denoise.h"
#include "d2d/effects/LCE.h"
#include "d2d/effects/LocalToneMap.h"
#include "develop/color/WhiteBalanceTintTemp.h"
#include "imaging/conversion/ConvertDIB.h"

namespace {

constexpr D2D1_VECTOR_2F kSize = {bench::kPhotoWidth, bench::kPhotoHeight};

struct Setting {
  uint32_t index;
  float value;
};

void CompareEffect(CDirect2DContextWrapper& wrapper, const CDIBHandle& photo, const char* name,
                   const GUID& id, std::initializer_list<Setting> settings, uint32_t sizeIndex,
                   const std::function<void()>& theirs) {
  auto source = wrapper.GetD2DBitmapFromDIB(photo, false, false, true);
  auto target = wrapper.GetBlankD2DBitmap({bench::kPhotoWidth, bench::kPhotoHeight},
                                          DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, false);
  ComPtr<ID2D1Effect> effect;
  ComPtr<ID2D1Image> output;
  if (wrapper.GetDeviceContext()->CreateEffect(id, effect.Put()) != S_OK) return void(std::puts("NO EFFECT"));
  for (const Setting& setting : settings) effect->SetValue(setting.index, setting.value);
  effect->SetValue(sizeIndex, kSize);
  effect->SetInput(0, source.Get());
  effect->GetOutput(output.Put());
  CDIBHandle result;
  auto ours = [&] {
    wrapper.BeginDraw();
    wrapper.GetDeviceContext()->SetTarget(target.Get());
    wrapper.GetDeviceContext()->Clear();
    wrapper.GetDeviceContext()->DrawImage(output.Get());
    const bool isDrawn = wrapper.EndDraw() == S_OK;
    result = wrapper.GetDIBFromD2DBitmap(target);
    return isDrawn;
  };
  bench::Compare({.name = name,
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = ours,
                  .peer = "OpenCV",
                  .theirs = theirs,
                  .difference = ours() ? "" : "NOTHING WAS DRAWN"});
}

void CompareWhiteBalance(const CDIBHandle& photo) {
  CWhiteBalanceTintTempParams params;
  params.m_fTemperature = 0.3f, params.m_fTint = 0.1f, params.m_fStrength = 1;
  float red, green, blue;
  CWhiteBalanceTintTemp::GetChannelFactors(0.3f, 0.1f, red, green, blue);
  CDIBHandle result;
  cv::Mat from = bench::MatOver(photo), to;
  bench::UseThreads(1);
  bench::Compare({.name = "white balance, 32 bits, 1 thread",
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = [&] { result = CWhiteBalanceTintTemp().Run(photo, &params); },
                  .peer = "OpenCV",
                  .theirs = [&] { cv::multiply(from, cv::Scalar(1 / blue, 1 / green, 1 / red, 1), to); }});
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  CreateD2DFactory();
  {
    ID2D1Factory1* factory = GetD2DFactory()->factory.Get();
    for (auto* registerEffect :
         {CD2DEffectLCE::Register, CD2DEffectLocalToneMap::Register, CD2DEffectDenoise::Register})
      registerEffect(factory);
    const CDIBHandle colors = bench::LoadPhoto(), photo = ConvertDIBToFormat(colors, kFormat32);
    const cv::Mat from = bench::MatOver(colors);
    cv::Mat to;
    ComPtr<ID3D11Device1> device;
    ComPtr<IDXGIDevice> dxgiDevice;
    auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
    constexpr uint32_t kNone = 99;
    CompareEffect(*wrapper, photo, "local contrast", CD2DEffectLCE::kInfo.id, {{0, 0.6f}}, 7,
                  [&] { cv::detailEnhance(from, to); });
    CompareEffect(*wrapper, photo, "tone map, radius 64, four levels", CD2DEffectLocalToneMap::kInfo.id,
                  {{0, 64}}, kNone, [&] { cv::edgePreservingFilter(from, to); });
    CompareEffect(*wrapper, photo, "denoise, both amounts 0.5", CD2DEffectDenoise::kInfo.id,
                  {{0, 0.5f}, {1, 0.5f}}, 2, [&] { cv::fastNlMeansDenoisingColored(from, to); });
    CompareWhiteBalance(photo);
  }
  ReleaseD2DFactory();
  CDIBFactory::Shutdown();
}
