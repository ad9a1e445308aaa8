// The kinds of adjustment that are a few numbers. Hosts set them, most in percent; a new object changes
// nothing where its kind has such values.
#pragma once

#include "filters/framework/params/FieldRules.h"
#include "layers/AdjustmentSettingsOf.h"

struct ExposureFields {
  int Brightness = 0, Contrast = 0;
  bool operator==(const ExposureFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ExposureFields> = std::tuple(Field{u"Brightness", &ExposureFields::Brightness},
                                                           Field{u"Contrast", &ExposureFields::Contrast});
class CAdjustmentLayerExposureSettings
    : public TAdjustmentSettings<CAdjustmentLayerExposureSettings, ExposureFields, LayerType::Exposure,
                                 &CAdjustmentLayerNames::Exposure> {};

struct BlurFields {
  int Radius = 0, Angle = 0;
  int blurType = 0;  // 0: in every direction, 1: along a line
  bool operator==(const BlurFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<BlurFields> = std::tuple(Field{u"Radius", &BlurFields::Radius},
                                                       Field{u"Angle", &BlurFields::Angle},
                                                       Field{u"blurType", &BlurFields::blurType,
                                                             u"BlurType"});
class CAdjustmentLayerBlurSettings
    : public TAdjustmentSettings<CAdjustmentLayerBlurSettings, BlurFields, LayerType::Blur,
                                 &CAdjustmentLayerNames::Blur> {};

struct SaturationFields {
  int Saturation = 100;
  bool operator==(const SaturationFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<SaturationFields> = std::tuple(Field{u"Saturation",
                                                                   &SaturationFields::Saturation});
class CAdjustmentLayerSaturationSettings
    : public TAdjustmentSettings<CAdjustmentLayerSaturationSettings, SaturationFields, LayerType::Saturation,
                                 &CAdjustmentLayerNames::Saturation> {};

struct PosterizeFields {
  int Levels = 0;
  bool operator==(const PosterizeFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<PosterizeFields> = std::tuple(Field{u"Levels", &PosterizeFields::Levels});
class CAdjustmentLayerPosterizeSettings
    : public TAdjustmentSettings<CAdjustmentLayerPosterizeSettings, PosterizeFields, LayerType::Posterize,
                                 &CAdjustmentLayerNames::Posterize> {};

struct InvertFields {
  int Levels = 0;
  bool operator==(const InvertFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<InvertFields> = std::tuple(Field{u"Levels", &InvertFields::Levels, nullptr});
class CAdjustmentLayerInvertSettings
    : public TAdjustmentSettings<CAdjustmentLayerInvertSettings, InvertFields, LayerType::Invert,
                                 &CAdjustmentLayerNames::Invert> {};

struct DirectionalBlurFields {
  int Strength = 0, Angle = 0;
  bool operator==(const DirectionalBlurFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<DirectionalBlurFields> = std::tuple(
    Field{u"Strength", &DirectionalBlurFields::Strength}, Field{u"Angle", &DirectionalBlurFields::Angle});
class CAdjustmentLayerDirectionalBlurSettings
    : public TAdjustmentSettings<CAdjustmentLayerDirectionalBlurSettings, DirectionalBlurFields,
                                 LayerType::DirectionalBlur, &CAdjustmentLayerNames::DirectionalBlur> {};

struct AddSolidColorFields {
  int Red = 0, Green = 0, Blue = 0, Density = 0;
  bool operator==(const AddSolidColorFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<AddSolidColorFields> =
    std::tuple(Field{u"Red", &AddSolidColorFields::Red}, Field{u"Green", &AddSolidColorFields::Green},
               Field{u"Blue", &AddSolidColorFields::Blue}, Field{u"Density", &AddSolidColorFields::Density});
class CAdjustmentLayerAddSolidColorSettings
    : public TAdjustmentSettings<CAdjustmentLayerAddSolidColorSettings, AddSolidColorFields,
                                 LayerType::AddSolidColor, &CAdjustmentLayerNames::AddSolidColor> {};

struct BlackAndWhiteFields {
  int Red = 0, Green = 0, Blue = 0, Brightness = 0;
  bool operator==(const BlackAndWhiteFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<BlackAndWhiteFields> = std::tuple(
    Field{u"Red", &BlackAndWhiteFields::Red}, Field{u"Green", &BlackAndWhiteFields::Green},
    Field{u"Blue", &BlackAndWhiteFields::Blue}, Field{u"Brightness", &BlackAndWhiteFields::Brightness});
class CAdjustmentLayerBlackAndWhiteSettings
    : public TAdjustmentSettings<CAdjustmentLayerBlackAndWhiteSettings, BlackAndWhiteFields,
                                 LayerType::BlackAndWhite, &CAdjustmentLayerNames::BlackAndWhite> {};

struct ThresholdFields {
  int Threshold = 0;
  bool operator==(const ThresholdFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ThresholdFields> = std::tuple(Field{u"Threshold", &ThresholdFields::Threshold});
class CAdjustmentLayerThresholdSettings
    : public TAdjustmentSettings<CAdjustmentLayerThresholdSettings, ThresholdFields, LayerType::Threshold,
                                 &CAdjustmentLayerNames::Threshold> {};

struct HSLFields {
  int Hue = 0, Saturation = 0, Lightness = 0;
  bool operator==(const HSLFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<HSLFields> = std::tuple(Field{u"Hue", &HSLFields::Hue},
                                                      Field{u"Saturation", &HSLFields::Saturation},
                                                      Field{u"Lightness", &HSLFields::Lightness});
class CAdjustmentLayerHSLSettings : public TAdjustmentSettings<CAdjustmentLayerHSLSettings, HSLFields,
                                                               LayerType::HSL, &CAdjustmentLayerNames::HSL> {
};

struct RGBFields {
  int Red = 0, Green = 0, Blue = 0;
  bool operator==(const RGBFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<RGBFields> = std::tuple(Field{u"Red", &RGBFields::Red},
                                                      Field{u"Green", &RGBFields::Green},
                                                      Field{u"Blue", &RGBFields::Blue});
class CAdjustmentLayerRGBSettings : public TAdjustmentSettings<CAdjustmentLayerRGBSettings, RGBFields,
                                                               LayerType::RGB, &CAdjustmentLayerNames::RGB> {
};

struct ClarityFields {
  int Clarity = 0, Orton = 0, SoftLight = 0, TonalWidth = 50, EnhancedEdgeProcessing = 1, Radius = 0;
  bool operator==(const ClarityFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ClarityFields> = std::tuple(
    Field{u"Clarity", &ClarityFields::Clarity}, Field{u"Orton", &ClarityFields::Orton},
    Field{u"SoftLight", &ClarityFields::SoftLight}, Field{u"TonalWidth", &ClarityFields::TonalWidth},
    Field{u"EnhancedEdgeProcessing", &ClarityFields::EnhancedEdgeProcessing},
    Field{u"Radius", &ClarityFields::Radius});
class CAdjustmentLayerClaritySettings
    : public TAdjustmentSettings<CAdjustmentLayerClaritySettings, ClarityFields, LayerType::Clarity,
                                 &CAdjustmentLayerNames::Clarity> {};

struct VignetteFields {
  int Strength = 0, Distance = 0, Shape = 0;
  bool operator==(const VignetteFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<VignetteFields> = std::tuple(Field{u"Strength", &VignetteFields::Strength},
                                                           Field{u"Distance", &VignetteFields::Distance},
                                                           Field{u"Shape", &VignetteFields::Shape});
class CAdjustmentLayerVignetteSettings
    : public TAdjustmentSettings<CAdjustmentLayerVignetteSettings, VignetteFields, LayerType::Vignette,
                                 &CAdjustmentLayerNames::Vignette> {};

struct SharpenFields {
  int Strength = 0, Radius = 0, Threshold = 0, Detail = 0;
  bool operator==(const SharpenFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<SharpenFields> = std::tuple(Field{u"Strength", &SharpenFields::Strength},
                                                          Field{u"Radius", &SharpenFields::Radius},
                                                          Field{u"Threshold", &SharpenFields::Threshold},
                                                          Field{u"Detail", &SharpenFields::Detail});
class CAdjustmentLayerSharpenSettings
    : public TAdjustmentSettings<CAdjustmentLayerSharpenSettings, SharpenFields, LayerType::Sharpen,
                                 &CAdjustmentLayerNames::Sharpen> {};

struct ColorBalanceFields {
  int Hue = 0, Saturation = 0, Lightness = 0;
  bool operator==(const ColorBalanceFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ColorBalanceFields> =
    std::tuple(Field{u"Hue", &ColorBalanceFields::Hue}, Field{u"Saturation", &ColorBalanceFields::Saturation},
               Field{u"Lightness", &ColorBalanceFields::Lightness});
class CAdjustmentLayerColorBalanceSettings
    : public TAdjustmentSettings<CAdjustmentLayerColorBalanceSettings, ColorBalanceFields,
                                 LayerType::ColorBalance, &CAdjustmentLayerNames::ColorBalance> {};

struct VibranceFields {
  int Hue = 0, Saturation = 0, Lightness = 0, Vibrance = 0;
  bool operator==(const VibranceFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<VibranceFields> = std::tuple(Field{u"Hue", &VibranceFields::Hue},
                                                           Field{u"Saturation", &VibranceFields::Saturation},
                                                           Field{u"Lightness", &VibranceFields::Lightness},
                                                           Field{u"Vibrance", &VibranceFields::Vibrance});
class CAdjustmentLayerVibranceSettings
    : public TAdjustmentSettings<CAdjustmentLayerVibranceSettings, VibranceFields, LayerType::Vibrance,
                                 &CAdjustmentLayerNames::Vibrance> {};

struct GradientMapFields {
  int Red = 0, Green = 0, Blue = 0, RedEnd = 0, GreenEnd = 0, BlueEnd = 0;
  bool operator==(const GradientMapFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<GradientMapFields> = std::tuple(
    Field{u"Red", &GradientMapFields::Red}, Field{u"Green", &GradientMapFields::Green},
    Field{u"Blue", &GradientMapFields::Blue}, Field{u"RedEnd", &GradientMapFields::RedEnd},
    Field{u"GreenEnd", &GradientMapFields::GreenEnd}, Field{u"BlueEnd", &GradientMapFields::BlueEnd});
class CAdjustmentLayerGradientMapSettings
    : public TAdjustmentSettings<CAdjustmentLayerGradientMapSettings, GradientMapFields,
                                 LayerType::GradientMap, &CAdjustmentLayerNames::GradientMap> {};

struct SkinTuneFields {
  Real<float> Smoothing, Glow, Radius;
  bool operator==(const SkinTuneFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<SkinTuneFields> = std::tuple(Field{u"Smoothing", &SkinTuneFields::Smoothing},
                                                           Field{u"Glow", &SkinTuneFields::Glow},
                                                           Field{u"Radius", &SkinTuneFields::Radius});
class CAdjustmentLayerSkinTuneSettings
    : public TAdjustmentSettings<CAdjustmentLayerSkinTuneSettings, SkinTuneFields, LayerType::SkinTune,
                                 &CAdjustmentLayerNames::SkinTune> {};

struct WhiteBalanceFields {
  Real<float> TemperatureOffset, TintOffset;
  bool operator==(const WhiteBalanceFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<WhiteBalanceFields> =
    std::tuple(Field{u"TemperatureOffset", &WhiteBalanceFields::TemperatureOffset},
               Field{u"TintOffset", &WhiteBalanceFields::TintOffset});
class CAdjustmentLayerWhiteBalanceSettings
    : public TAdjustmentSettings<CAdjustmentLayerWhiteBalanceSettings, WhiteBalanceFields,
                                 LayerType::WhiteBalance, &CAdjustmentLayerNames::WhiteBalance> {};

struct DehazeFields {
  Real<float> Amount;
  bool operator==(const DehazeFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<DehazeFields> = std::tuple(Field{u"Amount", &DehazeFields::Amount});
class CAdjustmentLayerDehazeSettings
    : public TAdjustmentSettings<CAdjustmentLayerDehazeSettings, DehazeFields, LayerType::Dehaze,
                                 &CAdjustmentLayerNames::Dehaze> {};

struct DenoiseFields {
  Real<float> LumaAmount, ColorAmount;
  bool operator==(const DenoiseFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<DenoiseFields> = std::tuple(Field{u"LumaAmount", &DenoiseFields::LumaAmount},
                                                          Field{u"ColorAmount", &DenoiseFields::ColorAmount});
class CAdjustmentLayerDenoiseSettings
    : public TAdjustmentSettings<CAdjustmentLayerDenoiseSettings, DenoiseFields, LayerType::Denoise,
                                 &CAdjustmentLayerNames::Denoise> {};

struct LevelsFields {
  int BlackPointRGB = 0, WhitePointRGB = 255;
  Real<float> GammaRGB = 1;
  int BlackPointRed = 0, WhitePointRed = 255;
  Real<float> GammaRed = 1;
  int BlackPointGreen = 0, WhitePointGreen = 255;
  Real<float> GammaGreen = 1;
  int BlackPointBlue = 0, WhitePointBlue = 255;
  Real<float> GammaBlue = 1;
  int CurrentChannel = 3;  // that the host shows
  bool operator==(const LevelsFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<LevelsFields> = std::tuple(
    Field{u"BlackPointRGB", &LevelsFields::BlackPointRGB},
    Field{u"WhitePointRGB", &LevelsFields::WhitePointRGB}, Field{u"GammaRGB", &LevelsFields::GammaRGB},
    Field{u"BlackPointRed", &LevelsFields::BlackPointRed},
    Field{u"WhitePointRed", &LevelsFields::WhitePointRed}, Field{u"GammaRed", &LevelsFields::GammaRed},
    Field{u"BlackPointGreen", &LevelsFields::BlackPointGreen},
    Field{u"WhitePointGreen", &LevelsFields::WhitePointGreen},
    Field{u"GammaGreen", &LevelsFields::GammaGreen}, Field{u"BlackPointBlue", &LevelsFields::BlackPointBlue},
    Field{u"WhitePointBlue", &LevelsFields::WhitePointBlue}, Field{u"GammaBlue", &LevelsFields::GammaBlue},
    Field{u"CurrentChannel", &LevelsFields::CurrentChannel, nullptr});
class CAdjustmentLayerLevelsSettings
    : public TAdjustmentSettings<CAdjustmentLayerLevelsSettings, LevelsFields, LayerType::Levels,
                                 &CAdjustmentLayerNames::Levels> {};

struct AdvancedColorFields {
  using Values = std::vector<int>;

  // For each of eight colours around the circle.
  Values Hue = Values(8), Saturation = Values(8), Lightness = Values(8);
  int Vibrance = 0;
  int activeChannel = 0;  // that the host shows
  bool operator==(const AdvancedColorFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<AdvancedColorFields> = std::tuple(
    Field{u"Hue", &AdvancedColorFields::Hue}, Field{u"Saturation", &AdvancedColorFields::Saturation},
    Field{u"Lightness", &AdvancedColorFields::Lightness}, Field{u"Vibrance", &AdvancedColorFields::Vibrance},
    Field{u"activeChannel", &AdvancedColorFields::activeChannel, u"ActiveChannel"});
class CAdjustmentLayerAdvancedColorSettings
    : public TAdjustmentSettings<CAdjustmentLayerAdvancedColorSettings, AdvancedColorFields,
                                 LayerType::AdvancedColor, &CAdjustmentLayerNames::AdvancedColor> {};

struct LCEFields {
  Real<float> Brightening, Darkening;
  RealList LightEqualizerValues = {std::vector<float>(5)};
  bool operator==(const LCEFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<LCEFields> = std::tuple(Field{u"Brightening", &LCEFields::Brightening},
                                                      Field{u"Darkening", &LCEFields::Darkening},
                                                      Field{u"LightEqualizerValues",
                                                            &LCEFields::LightEqualizerValues});
class CAdjustmentLayerLCESettings : public TAdjustmentSettings<CAdjustmentLayerLCESettings, LCEFields,
                                                               LayerType::LCE, &CAdjustmentLayerNames::LCE> {
};

struct LowLightFields {
  RealList ScotopicWhite = {{100, 0, -50}};  // the white of the night, as L*, a* and b*
  NearPoints<std::vector<DoublePoint>> Nodes = {
      {{0, 0.5}, {0.15, 0.5}, {0.4, 0.5}, {0.6, 0.5}, {0.8, 0.5}, {1, 0.5}}};
  RealList Curve = {std::vector<float>(256)};  // how much night there is at each brightness
  bool operator==(const LowLightFields&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<LowLightFields> = std::tuple(Field{u"ScotopicWhite",
                                                                 &LowLightFields::ScotopicWhite, nullptr},
                                                           Field{u"Nodes", &LowLightFields::Nodes, nullptr},
                                                           Field{u"Curve", &LowLightFields::Curve, nullptr});
class CAdjustmentLayerLowLightSettings
    : public TAdjustmentSettings<CAdjustmentLayerLowLightSettings, LowLightFields, LayerType::LowLight,
                                 &CAdjustmentLayerNames::LowLight> {};
