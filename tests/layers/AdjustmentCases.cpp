#include "tests/layers/AdjustmentCases.h"

#include <cmath>

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "imaging/core/DIB.h"
#include "layers/LayerComposition.h"

namespace {

// Two sets of one kind.
template <class Settings>
AdjustmentCase Case(const char* name, const typename Settings::FieldsRecord& weak,
                    const typename Settings::FieldsRecord& strong) {
  return {name, MakeSettings<Settings>(weak), MakeSettings<Settings>(strong)};
}

// A curve through 0 and 1; with a strength of 1 it leaves neither light nor shade.
CurvesAdjustment MakeCurves(float strength) {
  CurvesAdjustment fields;
  for (float& value : fields.Red) value += strength * 0.15f * std::sin(value * 6.2832f);
  for (float& value : fields.Blue) value -= strength * 0.15f * std::sin(value * 6.2832f);
  return fields;
}

LowLightAdjustment MakeNight(float strength) {
  LowLightAdjustment fields;
  for (float& value : fields.Curve) value = strength;
  return fields;
}

}  // namespace

std::vector<AdjustmentCase> MakeAdjustmentCases() {
  const std::vector<int> warm = {30, 30, 0, 0, 0, 0, 0, 30}, all(8, 60), none(8);
  return {
      Case<CAdjustmentLayerExposureSettings>("exposure", {20, 10}, {-60, 50}),
      Case<CAdjustmentLayerBlurSettings>("blur", {2}, {15, 30, 1}),
      Case<CAdjustmentLayerSaturationSettings>("saturation", {130}, {0}),
      Case<CAdjustmentLayerPosterizeSettings>("posterize", {8}, {3}),
      Case<CAdjustmentLayerCurvesSettings>("curves", MakeCurves(0.4f), MakeCurves(1.5f)),
      Case<CAdjustmentLayerInvertSettings>("invert", {}, {}),
      Case<CAdjustmentLayerDirectionalBlurSettings>("directional blur", {3, 20}, {25, 120}),
      Case<CAdjustmentLayerAddSolidColorSettings>("add colour", {255, 128, 0, 15}, {0, 128, 255, 70}),
      Case<CAdjustmentLayerBlackAndWhiteSettings>("black and white", {30, 59, 11, 0}, {0, 0, 100, 20}),
      Case<CAdjustmentLayerThresholdSettings>("threshold", {30}, {60}),
      Case<CAdjustmentLayerHSLSettings>("HSL", {5, 10, 5}, {50, 40, -20}),
      Case<CAdjustmentLayerRGBSettings>("RGB", {8, 0, -8}, {60, 0, -60}),
      Case<CAdjustmentLayerClaritySettings>("clarity", {.Clarity = 40, .Radius = 50},
                                            {.Clarity = 100, .Orton = 60, .SoftLight = 40, .Radius = 100}),
      Case<CAdjustmentLayerLevelsSettings>("levels", {.BlackPointRGB = 10, .GammaRGB = 1.2f},
                                           {.BlackPointRGB = 60, .WhitePointRGB = 190, .GammaBlue = 2.5f}),
      Case<CAdjustmentLayerVignetteSettings>("vignette", {-40, 50, 50}, {100, 20, 0}),
      Case<CAdjustmentLayerSharpenSettings>("sharpen", {40, 3, 2, 25}, {100, 20, 0, 100}),
      Case<CAdjustmentLayerColorBalanceSettings>("colour balance", {5, 10, 0}, {50, 30, 0}),
      Case<CAdjustmentLayerVibranceSettings>("vibrance", {.Vibrance = 40}, {.Vibrance = -100}),
      Case<CAdjustmentLayerAdvancedColorSettings>("advanced colour", {.Hue = warm, .Vibrance = 20},
                                                  {.Hue = all, .Saturation = all, .Lightness = none}),
      Case<CAdjustmentLayerLCESettings>("local contrast", {.Brightening = 0.4f},
                                        {.Brightening = 1, .Darkening = 1}),
      Case<CAdjustmentLayerGradientMapSettings>("gradient map", {20, 10, 40, 255, 250, 230},
                                                {0, 0, 120, 255, 200, 0}),
      Case<CAdjustmentLayerSkinTuneSettings>("skin", {0.4f, 0.2f, 0.3f}, {1, 1, 1}),
      Case<CAdjustmentLayerPhotoEffectSettings>("look", {0}, {0}),
      Case<CAdjustmentLayerWhiteBalanceSettings>("white balance", {0.2f, 0.05f}, {-1, 0.5f}),
      Case<CAdjustmentLayerDehazeSettings>("dehaze", {0.3f}, {1}),
      Case<CAdjustmentLayerDenoiseSettings>("denoise", {0.3f, 0.3f}, {1, 1}),
      Case<CAdjustmentLayerLowLightSettings>("low light", MakeNight(0.4f), MakeNight(1)),
  };
}

CDIBHandle Adjust(const CDIBHandle& photo, const CAdjustmentLayerSettings& settings, const CDIBHandle& mask) {
  ComPtr<ID3D11Device1> device;
  ComPtr<IDXGIDevice> dxgiDevice;
  const auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
  if (!wrapper) return {};
  const LayerEffectParams params = {1, photo->GetSize()};
  const auto chain = settings.GetAdjustmentEffect(wrapper, &params);
  if (!chain) return {};
  const auto ground = wrapper->GetD2DBitmapFromDIB(photo, false, false, true),
             veil = mask ? wrapper->GetD2DBitmapFromDIB(mask, false, true, true) : ComPtr<ID2D1Bitmap1>();
  wrapper->BeginDraw();
  const auto result = CompositeLayerD2D(wrapper, 1, 0, ground, {}, veil, chain, {1, 0, 0, 1, 0, 0}, true,
                                        true, D2D1_BITMAP_OPTIONS_TARGET);
  return SUCCEEDED(wrapper->EndDraw()) ? wrapper->GetDIBFromD2DBitmap(result) : CDIBHandle();
}
