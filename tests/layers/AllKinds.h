// Every kind of adjustment, for tests that hold for all of them.
#pragma once

#include "layers/AdjustmentKinds.h"
#include "layers/CurvesSettings.h"
#include "layers/PhotoEffectSettings.h"

template <class Settings>
std::shared_ptr<Settings> MakeSettings(const typename Settings::FieldsRecord& fields) {
  auto settings = std::make_shared<Settings>();
  static_cast<typename Settings::FieldsRecord&>(*settings) = fields;
  return settings;
}

// Calls use(settings) with a new object of each kind, in the order of their numbers.
template <class Use>
void ForAllKinds(const Use& use) {
  auto each = [&]<class... Settings>(std::tuple<Settings...>*) { (use(Settings()), ...); };
  using Kinds = std::tuple<
      CAdjustmentLayerExposureSettings, CAdjustmentLayerBlurSettings, CAdjustmentLayerSaturationSettings,
      CAdjustmentLayerPosterizeSettings, CAdjustmentLayerCurvesSettings, CAdjustmentLayerInvertSettings,
      CAdjustmentLayerDirectionalBlurSettings, CAdjustmentLayerAddSolidColorSettings,
      CAdjustmentLayerBlackAndWhiteSettings, CAdjustmentLayerThresholdSettings, CAdjustmentLayerHSLSettings,
      CAdjustmentLayerRGBSettings, CAdjustmentLayerClaritySettings, CAdjustmentLayerLevelsSettings,
      CAdjustmentLayerVignetteSettings, CAdjustmentLayerSharpenSettings, CAdjustmentLayerColorBalanceSettings,
      CAdjustmentLayerVibranceSettings, CAdjustmentLayerAdvancedColorSettings, CAdjustmentLayerLCESettings,
      CAdjustmentLayerGradientMapSettings, CAdjustmentLayerSkinTuneSettings,
      CAdjustmentLayerPhotoEffectSettings, CAdjustmentLayerWhiteBalanceSettings,
      CAdjustmentLayerDehazeSettings, CAdjustmentLayerDenoiseSettings, CAdjustmentLayerLowLightSettings>;
  each(static_cast<Kinds*>(nullptr));
}
