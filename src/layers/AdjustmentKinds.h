// The kinds of adjustment that are a few numbers. Hosts set them, most in percent; a new object changes
// nothing where its kind has such values.
#pragma once

#include "filters/framework/params/FieldRules.h"
#include "layers/AdjustmentSettingsOf.h"

struct ExposureAdjustment {
  int Brightness = 0, Contrast = 0;
  bool operator==(const ExposureAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ExposureAdjustment> = std::tuple(
    Field{u"Brightness", &ExposureAdjustment::Brightness}, Field{u"Contrast", &ExposureAdjustment::Contrast});
class CAdjustmentLayerExposureSettings
    : public TAdjustmentSettings<CAdjustmentLayerExposureSettings, ExposureAdjustment, LayerType::Exposure,
                                 &CAdjustmentLayerNames::Exposure> {};

struct BlurAdjustment {
  int Radius = 0, Angle = 0;
  int blurType = 0;  // 0: in every direction, 1: along a line
  bool operator==(const BlurAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<BlurAdjustment> = std::tuple(Field{u"Radius", &BlurAdjustment::Radius},
                                                           Field{u"Angle", &BlurAdjustment::Angle},
                                                           Field{u"blurType", &BlurAdjustment::blurType,
                                                                 u"BlurType"});
class CAdjustmentLayerBlurSettings
    : public TAdjustmentSettings<CAdjustmentLayerBlurSettings, BlurAdjustment, LayerType::Blur,
                                 &CAdjustmentLayerNames::Blur> {};

struct SaturationAdjustment {
  int Saturation = 100;
  bool operator==(const SaturationAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<SaturationAdjustment> = std::tuple(Field{u"Saturation",
                                                                       &SaturationAdjustment::Saturation});
class CAdjustmentLayerSaturationSettings
    : public TAdjustmentSettings<CAdjustmentLayerSaturationSettings, SaturationAdjustment,
                                 LayerType::Saturation, &CAdjustmentLayerNames::Saturation> {};

struct PosterizeAdjustment {
  int Levels = 0;
  bool operator==(const PosterizeAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<PosterizeAdjustment> = std::tuple(Field{u"Levels",
                                                                      &PosterizeAdjustment::Levels});
class CAdjustmentLayerPosterizeSettings
    : public TAdjustmentSettings<CAdjustmentLayerPosterizeSettings, PosterizeAdjustment, LayerType::Posterize,
                                 &CAdjustmentLayerNames::Posterize> {};

struct InvertAdjustment {
  int Levels = 0;
  bool operator==(const InvertAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<InvertAdjustment> = std::tuple(Field{u"Levels", &InvertAdjustment::Levels,
                                                                   nullptr});
class CAdjustmentLayerInvertSettings
    : public TAdjustmentSettings<CAdjustmentLayerInvertSettings, InvertAdjustment, LayerType::Invert,
                                 &CAdjustmentLayerNames::Invert> {};

struct DirectionalBlurAdjustment {
  int Strength = 0, Angle = 0;
  bool operator==(const DirectionalBlurAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<DirectionalBlurAdjustment> =
    std::tuple(Field{u"Strength", &DirectionalBlurAdjustment::Strength},
               Field{u"Angle", &DirectionalBlurAdjustment::Angle});
class CAdjustmentLayerDirectionalBlurSettings
    : public TAdjustmentSettings<CAdjustmentLayerDirectionalBlurSettings, DirectionalBlurAdjustment,
                                 LayerType::DirectionalBlur, &CAdjustmentLayerNames::DirectionalBlur> {};

struct AddSolidColorAdjustment {
  int Red = 0, Green = 0, Blue = 0, Density = 0;
  bool operator==(const AddSolidColorAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<AddSolidColorAdjustment> = std::tuple(
    Field{u"Red", &AddSolidColorAdjustment::Red}, Field{u"Green", &AddSolidColorAdjustment::Green},
    Field{u"Blue", &AddSolidColorAdjustment::Blue}, Field{u"Density", &AddSolidColorAdjustment::Density});
class CAdjustmentLayerAddSolidColorSettings
    : public TAdjustmentSettings<CAdjustmentLayerAddSolidColorSettings, AddSolidColorAdjustment,
                                 LayerType::AddSolidColor, &CAdjustmentLayerNames::AddSolidColor> {};

struct BlackAndWhiteAdjustment {
  int Red = 0, Green = 0, Blue = 0, Brightness = 0;
  bool operator==(const BlackAndWhiteAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<BlackAndWhiteAdjustment> =
    std::tuple(Field{u"Red", &BlackAndWhiteAdjustment::Red}, Field{u"Green", &BlackAndWhiteAdjustment::Green},
               Field{u"Blue", &BlackAndWhiteAdjustment::Blue},
               Field{u"Brightness", &BlackAndWhiteAdjustment::Brightness});
class CAdjustmentLayerBlackAndWhiteSettings
    : public TAdjustmentSettings<CAdjustmentLayerBlackAndWhiteSettings, BlackAndWhiteAdjustment,
                                 LayerType::BlackAndWhite, &CAdjustmentLayerNames::BlackAndWhite> {};

struct ThresholdAdjustment {
  int Threshold = 0;
  bool operator==(const ThresholdAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ThresholdAdjustment> = std::tuple(Field{u"Threshold",
                                                                      &ThresholdAdjustment::Threshold});
class CAdjustmentLayerThresholdSettings
    : public TAdjustmentSettings<CAdjustmentLayerThresholdSettings, ThresholdAdjustment, LayerType::Threshold,
                                 &CAdjustmentLayerNames::Threshold> {};

struct HSLAdjustment {
  int Hue = 0, Saturation = 0, Lightness = 0;
  bool operator==(const HSLAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<HSLAdjustment> = std::tuple(Field{u"Hue", &HSLAdjustment::Hue},
                                                          Field{u"Saturation", &HSLAdjustment::Saturation},
                                                          Field{u"Lightness", &HSLAdjustment::Lightness});
class CAdjustmentLayerHSLSettings : public TAdjustmentSettings<CAdjustmentLayerHSLSettings, HSLAdjustment,
                                                               LayerType::HSL, &CAdjustmentLayerNames::HSL> {
};

struct RGBAdjustment {
  int Red = 0, Green = 0, Blue = 0;
  bool operator==(const RGBAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<RGBAdjustment> = std::tuple(Field{u"Red", &RGBAdjustment::Red},
                                                          Field{u"Green", &RGBAdjustment::Green},
                                                          Field{u"Blue", &RGBAdjustment::Blue});
class CAdjustmentLayerRGBSettings : public TAdjustmentSettings<CAdjustmentLayerRGBSettings, RGBAdjustment,
                                                               LayerType::RGB, &CAdjustmentLayerNames::RGB> {
};

struct ClarityAdjustment {
  int Clarity = 0, Orton = 0, SoftLight = 0, TonalWidth = 50, EnhancedEdgeProcessing = 1, Radius = 0;
  bool operator==(const ClarityAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ClarityAdjustment> = std::tuple(
    Field{u"Clarity", &ClarityAdjustment::Clarity}, Field{u"Orton", &ClarityAdjustment::Orton},
    Field{u"SoftLight", &ClarityAdjustment::SoftLight}, Field{u"TonalWidth", &ClarityAdjustment::TonalWidth},
    Field{u"EnhancedEdgeProcessing", &ClarityAdjustment::EnhancedEdgeProcessing},
    Field{u"Radius", &ClarityAdjustment::Radius});
class CAdjustmentLayerClaritySettings
    : public TAdjustmentSettings<CAdjustmentLayerClaritySettings, ClarityAdjustment, LayerType::Clarity,
                                 &CAdjustmentLayerNames::Clarity> {};

struct VignetteAdjustment {
  int Strength = 0, Distance = 0, Shape = 0;
  bool operator==(const VignetteAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<VignetteAdjustment> = std::tuple(
    Field{u"Strength", &VignetteAdjustment::Strength}, Field{u"Distance", &VignetteAdjustment::Distance},
    Field{u"Shape", &VignetteAdjustment::Shape});
class CAdjustmentLayerVignetteSettings
    : public TAdjustmentSettings<CAdjustmentLayerVignetteSettings, VignetteAdjustment, LayerType::Vignette,
                                 &CAdjustmentLayerNames::Vignette> {};

struct SharpenAdjustment {
  int Strength = 0, Radius = 0, Threshold = 0, Detail = 0;
  bool operator==(const SharpenAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<SharpenAdjustment> = std::tuple(
    Field{u"Strength", &SharpenAdjustment::Strength}, Field{u"Radius", &SharpenAdjustment::Radius},
    Field{u"Threshold", &SharpenAdjustment::Threshold}, Field{u"Detail", &SharpenAdjustment::Detail});
class CAdjustmentLayerSharpenSettings
    : public TAdjustmentSettings<CAdjustmentLayerSharpenSettings, SharpenAdjustment, LayerType::Sharpen,
                                 &CAdjustmentLayerNames::Sharpen> {};

struct ColorBalanceAdjustment {
  int Hue = 0, Saturation = 0, Lightness = 0;
  bool operator==(const ColorBalanceAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<ColorBalanceAdjustment> = std::tuple(
    Field{u"Hue", &ColorBalanceAdjustment::Hue}, Field{u"Saturation", &ColorBalanceAdjustment::Saturation},
    Field{u"Lightness", &ColorBalanceAdjustment::Lightness});
class CAdjustmentLayerColorBalanceSettings
    : public TAdjustmentSettings<CAdjustmentLayerColorBalanceSettings, ColorBalanceAdjustment,
                                 LayerType::ColorBalance, &CAdjustmentLayerNames::ColorBalance> {};

struct VibranceAdjustment {
  int Hue = 0, Saturation = 0, Lightness = 0, Vibrance = 0;
  bool operator==(const VibranceAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<VibranceAdjustment> = std::tuple(
    Field{u"Hue", &VibranceAdjustment::Hue}, Field{u"Saturation", &VibranceAdjustment::Saturation},
    Field{u"Lightness", &VibranceAdjustment::Lightness}, Field{u"Vibrance", &VibranceAdjustment::Vibrance});
class CAdjustmentLayerVibranceSettings
    : public TAdjustmentSettings<CAdjustmentLayerVibranceSettings, VibranceAdjustment, LayerType::Vibrance,
                                 &CAdjustmentLayerNames::Vibrance> {};

struct GradientMapAdjustment {
  int Red = 0, Green = 0, Blue = 0, RedEnd = 0, GreenEnd = 0, BlueEnd = 0;
  bool operator==(const GradientMapAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<GradientMapAdjustment> = std::tuple(
    Field{u"Red", &GradientMapAdjustment::Red}, Field{u"Green", &GradientMapAdjustment::Green},
    Field{u"Blue", &GradientMapAdjustment::Blue}, Field{u"RedEnd", &GradientMapAdjustment::RedEnd},
    Field{u"GreenEnd", &GradientMapAdjustment::GreenEnd}, Field{u"BlueEnd", &GradientMapAdjustment::BlueEnd});
class CAdjustmentLayerGradientMapSettings
    : public TAdjustmentSettings<CAdjustmentLayerGradientMapSettings, GradientMapAdjustment,
                                 LayerType::GradientMap, &CAdjustmentLayerNames::GradientMap> {};

struct SkinTuneAdjustment {
  Real<float> Smoothing, Glow, Radius;
  bool operator==(const SkinTuneAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<SkinTuneAdjustment> = std::tuple(Field{u"Smoothing",
                                                                     &SkinTuneAdjustment::Smoothing},
                                                               Field{u"Glow", &SkinTuneAdjustment::Glow},
                                                               Field{u"Radius", &SkinTuneAdjustment::Radius});
class CAdjustmentLayerSkinTuneSettings
    : public TAdjustmentSettings<CAdjustmentLayerSkinTuneSettings, SkinTuneAdjustment, LayerType::SkinTune,
                                 &CAdjustmentLayerNames::SkinTune> {};

struct WhiteBalanceAdjustment {
  Real<float> TemperatureOffset, TintOffset;
  bool operator==(const WhiteBalanceAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<WhiteBalanceAdjustment> =
    std::tuple(Field{u"TemperatureOffset", &WhiteBalanceAdjustment::TemperatureOffset},
               Field{u"TintOffset", &WhiteBalanceAdjustment::TintOffset});
class CAdjustmentLayerWhiteBalanceSettings
    : public TAdjustmentSettings<CAdjustmentLayerWhiteBalanceSettings, WhiteBalanceAdjustment,
                                 LayerType::WhiteBalance, &CAdjustmentLayerNames::WhiteBalance> {};

struct DehazeAdjustment {
  Real<float> Amount;
  bool operator==(const DehazeAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<DehazeAdjustment> = std::tuple(Field{u"Amount", &DehazeAdjustment::Amount});
class CAdjustmentLayerDehazeSettings
    : public TAdjustmentSettings<CAdjustmentLayerDehazeSettings, DehazeAdjustment, LayerType::Dehaze,
                                 &CAdjustmentLayerNames::Dehaze> {};

struct DenoiseAdjustment {
  Real<float> LumaAmount, ColorAmount;
  bool operator==(const DenoiseAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<DenoiseAdjustment> =
    std::tuple(Field{u"LumaAmount", &DenoiseAdjustment::LumaAmount},
               Field{u"ColorAmount", &DenoiseAdjustment::ColorAmount});
class CAdjustmentLayerDenoiseSettings
    : public TAdjustmentSettings<CAdjustmentLayerDenoiseSettings, DenoiseAdjustment, LayerType::Denoise,
                                 &CAdjustmentLayerNames::Denoise> {};

struct LevelsAdjustment {
  int BlackPointRGB = 0, WhitePointRGB = 255;
  Real<float> GammaRGB = 1;
  int BlackPointRed = 0, WhitePointRed = 255;
  Real<float> GammaRed = 1;
  int BlackPointGreen = 0, WhitePointGreen = 255;
  Real<float> GammaGreen = 1;
  int BlackPointBlue = 0, WhitePointBlue = 255;
  Real<float> GammaBlue = 1;
  int CurrentChannel = 3;  // that the host shows
  bool operator==(const LevelsAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<LevelsAdjustment> =
    std::tuple(Field{u"BlackPointRGB", &LevelsAdjustment::BlackPointRGB},
               Field{u"WhitePointRGB", &LevelsAdjustment::WhitePointRGB},
               Field{u"GammaRGB", &LevelsAdjustment::GammaRGB},
               Field{u"BlackPointRed", &LevelsAdjustment::BlackPointRed},
               Field{u"WhitePointRed", &LevelsAdjustment::WhitePointRed},
               Field{u"GammaRed", &LevelsAdjustment::GammaRed},
               Field{u"BlackPointGreen", &LevelsAdjustment::BlackPointGreen},
               Field{u"WhitePointGreen", &LevelsAdjustment::WhitePointGreen},
               Field{u"GammaGreen", &LevelsAdjustment::GammaGreen},
               Field{u"BlackPointBlue", &LevelsAdjustment::BlackPointBlue},
               Field{u"WhitePointBlue", &LevelsAdjustment::WhitePointBlue},
               Field{u"GammaBlue", &LevelsAdjustment::GammaBlue},
               Field{u"CurrentChannel", &LevelsAdjustment::CurrentChannel, nullptr});
class CAdjustmentLayerLevelsSettings
    : public TAdjustmentSettings<CAdjustmentLayerLevelsSettings, LevelsAdjustment, LayerType::Levels,
                                 &CAdjustmentLayerNames::Levels> {};

struct AdvancedColorAdjustment {
  using Values = std::vector<int>;

  // For each of eight colours around the circle.
  Values Hue = Values(8), Saturation = Values(8), Lightness = Values(8);
  int Vibrance = 0;
  int activeChannel = 0;  // that the host shows
  bool operator==(const AdvancedColorAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<AdvancedColorAdjustment> = std::tuple(
    Field{u"Hue", &AdvancedColorAdjustment::Hue}, Field{u"Saturation", &AdvancedColorAdjustment::Saturation},
    Field{u"Lightness", &AdvancedColorAdjustment::Lightness},
    Field{u"Vibrance", &AdvancedColorAdjustment::Vibrance},
    Field{u"activeChannel", &AdvancedColorAdjustment::activeChannel, u"ActiveChannel"});
class CAdjustmentLayerAdvancedColorSettings
    : public TAdjustmentSettings<CAdjustmentLayerAdvancedColorSettings, AdvancedColorAdjustment,
                                 LayerType::AdvancedColor, &CAdjustmentLayerNames::AdvancedColor> {};

struct LCEAdjustment {
  Real<float> Brightening, Darkening;
  RealList LightEqualizerValues = {std::vector<float>(5)};
  bool operator==(const LCEAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<LCEAdjustment> = std::tuple(Field{u"Brightening", &LCEAdjustment::Brightening},
                                                          Field{u"Darkening", &LCEAdjustment::Darkening},
                                                          Field{u"LightEqualizerValues",
                                                                &LCEAdjustment::LightEqualizerValues});
class CAdjustmentLayerLCESettings : public TAdjustmentSettings<CAdjustmentLayerLCESettings, LCEAdjustment,
                                                               LayerType::LCE, &CAdjustmentLayerNames::LCE> {
};

struct LowLightAdjustment {
  RealList ScotopicWhite = {{100, 0, -50}};  // the white of the night, as L*, a* and b*
  NearPoints<std::vector<DoublePoint>> Nodes = {
      {{0, 0.5}, {0.15, 0.5}, {0.4, 0.5}, {0.6, 0.5}, {0.8, 0.5}, {1, 0.5}}};
  RealList Curve = {std::vector<float>(256)};  // how much night there is at each brightness
  bool operator==(const LowLightAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<LowLightAdjustment> =
    std::tuple(Field{u"ScotopicWhite", &LowLightAdjustment::ScotopicWhite, nullptr},
               Field{u"Nodes", &LowLightAdjustment::Nodes, nullptr},
               Field{u"Curve", &LowLightAdjustment::Curve, nullptr});
class CAdjustmentLayerLowLightSettings
    : public TAdjustmentSettings<CAdjustmentLayerLowLightSettings, LowLightAdjustment, LayerType::LowLight,
                                 &CAdjustmentLayerNames::LowLight> {};
