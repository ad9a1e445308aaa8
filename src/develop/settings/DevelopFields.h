// The stored form of the settings: the fields of each group in the order of a document, and the groups with
// their flags and the beginning of their ids.
#pragma once

#include <string>
#include <tuple>

#include "develop/settings/DevelopEnableMask.h"
#include "develop/settings/DevelopSettings.h"
#include "foundation/Fields.h"
#include "platform/text/Unicode.h"

// "[5]", as entries and strokes are numbered.
inline std::u16string Numbered(size_t index) { return platform::Utf16('[' + std::to_string(index) + ']'); }

// A list of which only the first `count` values are stored.
template <class Record, class List>
struct ListField {
  // Ties a list to the member that tells its length. Two lists may name the same count, as the x
  // and y values of a curve do: with a count of 3, the first three values of each are stored.
  const char16_t* name;
  List Record::*value;
  int Record::*count;
};
// Lets the tables leave out the template arguments. Record is deduced from both pointers, so a
// list and a count from different records don't compile.
template <class Record, class List>
ListField(const char16_t*, List Record::*, int Record::*) -> ListField<Record, List>;

// The stored name is the member's own spelling, so renaming a member also changes the document and
// older ones no longer match. To rename one safely, write out a Field with the old name, as some
// entries below do. RECORD may be an alias, because only NAME becomes text.
#define FIELD(RECORD, NAME) \
  Field { u"" #NAME, &RECORD::NAME }

// These names lack the group: the prefix in kSettingsGroups completes them, which makes
// "WhiteBalance.Temperature" of the fourth entry. Active and Version are stored like any other
// field.
template <>
inline constexpr auto kFields<WhiteBalanceSettings> = std::tuple(FIELD(WhiteBalanceSettings, Active),
                                                                 FIELD(WhiteBalanceSettings, Version),
                                                                 FIELD(WhiteBalanceSettings, AsShot),
                                                                 FIELD(WhiteBalanceSettings, Temperature),
                                                                 FIELD(WhiteBalanceSettings, Tint),
                                                                 FIELD(WhiteBalanceSettings, Strength));

// A function rather than a plain initializer, so that the alias HSL can shorten the entries. It
// runs at compile time to give kFields its value.
constexpr auto ListHslFields() {
  using HSL = AdvancedHSLSettings;
  // Two of the three counts are stored with a leading "i", which the members lack; they are
  // therefore written out instead of using FIELD. All three counts stand before the lists that
  // depend on them, and each serves both the X and the Y list of its curve.
  return std::tuple(FIELD(HSL, Active), FIELD(HSL, Version), FIELD(HSL, Mode), FIELD(HSL, SaturationCurve),
                    FIELD(HSL, BrightnessCurve), FIELD(HSL, HueCurve), FIELD(HSL, SaturationSliders),
                    FIELD(HSL, BrightnessSliders), FIELD(HSL, HueSliders), FIELD(HSL, NumSaturationNodes),
                    Field{u"iNumBrightnessNodes", &HSL::NumBrightnessNodes},
                    Field{u"iNumHueNodes", &HSL::NumHueNodes},
                    ListField{u"SaturationNodesX", &HSL::SaturationNodesX, &HSL::NumSaturationNodes},
                    ListField{u"SaturationNodesY", &HSL::SaturationNodesY, &HSL::NumSaturationNodes},
                    ListField{u"BrightnessNodesX", &HSL::BrightnessNodesX, &HSL::NumBrightnessNodes},
                    ListField{u"BrightnessNodesY", &HSL::BrightnessNodesY, &HSL::NumBrightnessNodes},
                    ListField{u"HueNodesX", &HSL::HueNodesX, &HSL::NumHueNodes},
                    ListField{u"HueNodesY", &HSL::HueNodesY, &HSL::NumHueNodes},
                    FIELD(HSL, VerticalSaturation), FIELD(HSL, VerticalBrightness), FIELD(HSL, VerticalHue));
}
template <>
inline constexpr auto kFields<AdvancedHSLSettings> = ListHslFields();

// The band values are given as one Field without a count, unlike the node lists of AdvancedHSL, so
// no number of used entries is stored with them.
template <>
inline constexpr auto kFields<AdvancedBlackAndWhiteSettings> = std::tuple(
    FIELD(AdvancedBlackAndWhiteSettings, Active), FIELD(AdvancedBlackAndWhiteSettings, Version),
    FIELD(AdvancedBlackAndWhiteSettings, BrightnessBandValues),
    FIELD(AdvancedBlackAndWhiteSettings, TintAmount), FIELD(AdvancedBlackAndWhiteSettings, TintHue));

template <>
inline constexpr auto kFields<ColorProfileSettings> = std::tuple(FIELD(ColorProfileSettings, Active),
                                                                 FIELD(ColorProfileSettings, Version),
                                                                 FIELD(ColorProfileSettings, ProfileName));

// Fields of the four curves come one by one, each for all channels, but the nodes of a channel stay together.
// Calls use(name of the channel, field, curve).
template <class Curves, class Use>
void AllCurveFields(Curves& curves, const Use& use) {
  // Runs parallel to the curves: the index of a curve picks its name. The curves must therefore
  // come in the order all channels, red, green, blue, and there may be no more than four.
  constexpr const char16_t* kChannels[] = {u"RGB", u"R", u"G", u"B"};
  // Goes through the channels outside and the fields inside. One field in a call thus gives RGB,
  // R, G, B in turn, while two in a call stay together for a channel before the next one begins.
  auto each = [&](const auto&... fields) {
    for (size_t i = 0; i < curves.size(); ++i) (use(kChannels[i], fields, curves[i]), ...);
  };
  // The counts of all channels come before any nodes, so whoever goes through the fields in this
  // order meets a list's length before the list.
  each(FIELD(CurveNodes, NodeCount));
  // Both lists go into a single call on purpose: the order is NodesX and NodesY of RGB, then both
  // of R, and so on. Two separate calls would give the NodesX of all channels first and so change
  // the order of the document.
  each(ListField{u"NodesX", &CurveNodes::NodesX, &CurveNodes::NodeCount},
       ListField{u"NodesY", &CurveNodes::NodesY, &CurveNodes::NodeCount});
  each(FIELD(CurveNodes, Gamma));
  each(FIELD(CurveNodes, BlackPoint));
  each(FIELD(CurveNodes, WhitePoint));
}

// Has neither Active nor Version, since it is only a part of LightingSettings, whose entry
// "Simple." leads its ids: "Lighting.Simple.Shadows".
template <>
inline constexpr auto kFields<SimpleLighting> = std::tuple(FIELD(SimpleLighting, Shadows),
                                                           FIELD(SimpleLighting, Midtones),
                                                           FIELD(SimpleLighting, Highlights));
// One count rules both lists, so brightening and darkening always store equally many points.
template <>
inline constexpr auto kFields<LightEqualizer> = std::tuple(
    FIELD(LightEqualizer, Brightening), FIELD(LightEqualizer, Darkening), FIELD(LightEqualizer, NumEQPoints),
    ListField{u"BrighteningEQPoints", &LightEqualizer::BrighteningEQPoints, &LightEqualizer::NumEQPoints},
    ListField{u"DarkeningEQPoints", &LightEqualizer::DarkeningEQPoints, &LightEqualizer::NumEQPoints},
    FIELD(LightEqualizer, IsAutoBrightenCurve), FIELD(LightEqualizer, IsAutoDarkenCurve));
// The two IsAuto names occur in LightEqualizer as well; only the beginnings "Advanced." and
// "LightEQ." keep their ids apart.
template <>
inline constexpr auto kFields<AdvancedLighting> = std::tuple(FIELD(AdvancedLighting, IsAutoBrightenCurve),
                                                             FIELD(AdvancedLighting, IsAutoDarkenCurve),
                                                             FIELD(AdvancedLighting, BrighteningComp),
                                                             FIELD(AdvancedLighting, DarkeningComp),
                                                             FIELD(AdvancedLighting, BrighteningAmp),
                                                             FIELD(AdvancedLighting, DarkeningAmp));
// The stored curves follow when there are any.
template <>
inline constexpr auto kFields<LightingSettings> = std::tuple(
    FIELD(LightingSettings, Active), FIELD(LightingSettings, Version), FIELD(LightingSettings, Mode),
    Field{u"Simple.", &LightingSettings::Simple}, Field{u"LightEQ.", &LightingSettings::LightEQ},
    Field{u"Advanced.", &LightingSettings::Advanced});

template <>
inline constexpr auto kFields<SplitToneSettings> = std::tuple(FIELD(SplitToneSettings, Active),
                                                              FIELD(SplitToneSettings, Version),
                                                              FIELD(SplitToneSettings, HighlightsHue),
                                                              FIELD(SplitToneSettings, HighlightsSaturation),
                                                              FIELD(SplitToneSettings, ShadowsHue),
                                                              FIELD(SplitToneSettings, ShadowsSaturation),
                                                              FIELD(SplitToneSettings, Balance));

template <>
inline constexpr auto kFields<SharpeningSettings> = std::tuple(
    FIELD(SharpeningSettings, Active), FIELD(SharpeningSettings, Version), FIELD(SharpeningSettings, Amount),
    FIELD(SharpeningSettings, Radius), FIELD(SharpeningSettings, Threshold),
    FIELD(SharpeningSettings, MaskAmount), FIELD(SharpeningSettings, Detail));

template <>
inline constexpr auto kFields<NoiseReductionSettings> =
    std::tuple(FIELD(NoiseReductionSettings, Active), FIELD(NoiseReductionSettings, Version),
               FIELD(NoiseReductionSettings, Luma), FIELD(NoiseReductionSettings, LumaStrength),
               FIELD(NoiseReductionSettings, Color));

// The members here carry type letters, and FIELD takes them over: the id is
// "ChromaticAberration.bActive", where most groups have a plain "Active". Evening out the names
// would break the match with stored documents.
template <>
inline constexpr auto kFields<ChromaticAberrationSettings> = std::tuple(
    FIELD(ChromaticAberrationSettings, bActive), FIELD(ChromaticAberrationSettings, Version),
    FIELD(ChromaticAberrationSettings, nRedCyan), FIELD(ChromaticAberrationSettings, nBlueYellow),
    FIELD(ChromaticAberrationSettings, nDefringeStrength),
    FIELD(ChromaticAberrationSettings, nDefringeRadius), FIELD(ChromaticAberrationSettings, nDefringeColor));

// The first name lacks the "m_" that the others have. That is part of the stored form, too, and
// has to stay as long as documents with it are to be read.
constexpr auto ListLensFields() {
  using Lens = AutoLensCorrectionParams;
  return std::tuple(FIELD(Lens, strCameraMaker), FIELD(Lens, m_strCameraModel), FIELD(Lens, m_strLensMaker),
                    FIELD(Lens, m_strLensModel), FIELD(Lens, m_dFocalLength), FIELD(Lens, m_dAperture),
                    FIELD(Lens, m_dFocalDistance), FIELD(Lens, m_dScale), FIELD(Lens, m_eDistModel),
                    FIELD(Lens, m_dDistortionTerms), FIELD(Lens, m_bDoTCA), FIELD(Lens, m_eTCAModel),
                    FIELD(Lens, m_dTCATerms));
}
template <>
inline constexpr auto kFields<AutoLensCorrectionParams> = ListLensFields();
// The last entry is a record of its own with the fields of ListLensFields. It is written out
// because its name must end in a dot, which FIELD can't add; the ids then run
// "LensDistortion.AutoLensCorrectionParams.m_dScale".
template <>
inline constexpr auto kFields<LensDistortionSettings> = std::tuple(
    FIELD(LensDistortionSettings, bActive), FIELD(LensDistortionSettings, Version),
    FIELD(LensDistortionSettings, nCorrection), FIELD(LensDistortionSettings, bLegacyScaleCalculation),
    FIELD(LensDistortionSettings, bIsAutoCorrectionEnabled),
    Field{u"AutoLensCorrectionParams.", &LensDistortionSettings::AutoLensCorrectionParams});

// Rotation is one of the four groups that DevelopEnableMask::SetGeometry selects, with lens
// distortion, perspective and crop.
template <>
inline constexpr auto kFields<RotationSettings> = std::tuple(FIELD(RotationSettings, Active),
                                                             FIELD(RotationSettings, Version),
                                                             FIELD(RotationSettings, Rotate90),
                                                             FIELD(RotationSettings, StraightenAngle));

template <>
inline constexpr auto kFields<PerspectiveSettings> = std::tuple(FIELD(PerspectiveSettings, Active),
                                                                FIELD(PerspectiveSettings, Version),
                                                                FIELD(PerspectiveSettings, Vertical),
                                                                FIELD(PerspectiveSettings, Horizontal),
                                                                FIELD(PerspectiveSettings, TrapezoidH),
                                                                FIELD(PerspectiveSettings, TrapezoidV));

template <>
inline constexpr auto kFields<VignetteSettings> = std::tuple(FIELD(VignetteSettings, Active),
                                                             FIELD(VignetteSettings, Version),
                                                             FIELD(VignetteSettings, Radius),
                                                             FIELD(VignetteSettings, Strength));

// Strength stands before Radius here and after it in VignetteSettings. Both groups share these
// names, but differ in flag and prefix, so their values don't mix.
template <>
inline constexpr auto kFields<PostCropVignetteSettings> =
    std::tuple(FIELD(PostCropVignetteSettings, Active), FIELD(PostCropVignetteSettings, Version),
               FIELD(PostCropVignetteSettings, Strength), FIELD(PostCropVignetteSettings, Radius),
               FIELD(PostCropVignetteSettings, Feathering), FIELD(PostCropVignetteSettings, Roundness));

template <>
inline constexpr auto kFields<SoftFocusSettings> = std::tuple(FIELD(SoftFocusSettings, Active),
                                                              FIELD(SoftFocusSettings, Version),
                                                              FIELD(SoftFocusSettings, Strength),
                                                              FIELD(SoftFocusSettings, Brightness),
                                                              FIELD(SoftFocusSettings, Contrast),
                                                              FIELD(SoftFocusSettings, TonalWidth));

// The version is stored under an older name of the group.
template <>
inline constexpr auto kFields<StyleSettings> = std::tuple(
    Field{u"Style.Active", &StyleSettings::Active}, Field{u"CrossProcess.Version", &StyleSettings::Version},
    Field{u"Style.CrossProcessStrength", &StyleSettings::CrossProcessStrength});

// The size in pixels after cropping isn't among these fields; CCommandXmlText keeps it as two
// parameters of its own.
template <>
inline constexpr auto kFields<CropSettings> =
    std::tuple(FIELD(CropSettings, Active), FIELD(CropSettings, Version), FIELD(CropSettings, Automatic),
               FIELD(CropSettings, Left), FIELD(CropSettings, Top), FIELD(CropSettings, Right),
               FIELD(CropSettings, Bottom), FIELD(CropSettings, ProportionConstrained),
               FIELD(CropSettings, ProportionConstrainedOriginal), FIELD(CropSettings, ProportionNum),
               FIELD(CropSettings, ProportionDen), FIELD(CropSettings, ProportionOrientation));

#undef FIELD

// One by one under flags of their own.
template <class Value>
struct ExposureField {
  // Each value has its own flag, so a document can hold the contrast without the saturation, while
  // the other groups are taken or left as a whole.
  DevelopFlag flag;
  // The full id, with "Exposure." already in it; no prefix may be put before it.
  const char16_t* id;
  // The type of the value is a template parameter, so members of different types can stand in one
  // tuple.
  Value ExposureSettings::*value;
};
template <class Value>
ExposureField(DevelopFlag, const char16_t*, Value ExposureSettings::*) -> ExposureField<Value>;

// The order of the document, not that of the flags: FillLight comes before Contrast here and after
// it in DevelopFlag. The id of the last one ends in "ClarityStrength", though its flag says only
// clarity.
inline constexpr auto kExposureFields =
    std::tuple(ExposureField{kTreatmentFlag, u"Exposure.Treatment", &ExposureSettings::Treatment},
               ExposureField{kExposureFlag, u"Exposure.Exposure", &ExposureSettings::Exposure},
               ExposureField{kHighlightRecoveryFlag, u"Exposure.HighlightRecovery",
                             &ExposureSettings::HighlightRecovery},
               ExposureField{kFillLightFlag, u"Exposure.FillLight", &ExposureSettings::FillLight},
               ExposureField{kContrastFlag, u"Exposure.Contrast", &ExposureSettings::Contrast},
               ExposureField{kSaturationFlag, u"Exposure.Saturation", &ExposureSettings::Saturation},
               ExposureField{kVibranceFlag, u"Exposure.Vibrance", &ExposureSettings::Vibrance},
               ExposureField{kClarityFlag, u"Exposure.ClarityStrength", &ExposureSettings::ClarityStrength});

// Calls use once for each entry, from first to last. The entries may differ in type, so use has to
// be a generic callable, such as a lambda with an auto parameter.
template <class Use>
void AllExposureFields(const Use& use) {
  std::apply([&](const auto&... field) { (use(field), ...); }, kExposureFields);
}
// True as soon as one of the eight values is wanted: a mask with nothing but kClarityFlag is
// enough. Exposure has no flag for the group as a whole, so this stands in for one.
inline bool HasExposure(const DevelopEnableMask& mask) {
  bool any = false;
  AllExposureFields([&](const auto& field) { any |= mask[field.flag] != 0; });
  return any;
}

// What the entries of a local group store, which goes by its kinds.
template <class Use>
void AllLocalFields(const LocalAdjustmentGroup& group, const Use& use) {
  using Values = LocalAdjustmentValues;
  // Depends on the tool alone and comes before the choice by mask kind. A radial gradient with
  // detail masks thus has Feathering and Sharpness, one with other masks Feathering and the five
  // tuning values, and a brush no Feathering at all.
  if (group.ToolKind == kRadialGradientTool) use(u"Feathering", &Values::Feathering);
  // The kinds exclude each other: a detail group doesn't store its exposure or clarity, and a
  // tuning group doesn't store its sharpness, even if the shared LocalAdjustmentValues holds
  // numbers there.
  if (group.MaskKind == kDetailMasks) {
    use(u"Sharpness", &Values::Sharpness);
  } else {
    use(u"Exposure", &Values::Exposure);
    use(u"Saturation", &Values::Saturation);
    use(u"Contrast", &Values::Contrast);
    use(u"FillLight", &Values::FillLight);
    use(u"Clarity", &Values::Clarity);
  }
}

// Joins what is needed to handle a group without naming it: whether it is wanted, how its ids
// begin and where it lies in its owner. The type of the settings stays known, so that code called
// with an entry can choose kFields or a treatment of its own by it.
template <class Settings, class Owner>
struct SettingsGroup {
  DevelopFlag flag;
  // Put directly before the field names, so it brings its own dot. It is empty where the fields
  // already have full ids.
  const char16_t* prefix;
  Settings Owner::*settings;
};
template <class Settings, class Owner>
SettingsGroup(DevelopFlag, const char16_t*, Settings Owner::*) -> SettingsGroup<Settings, Owner>;

// All groups but exposure, which comes first.
inline constexpr auto kSettingsGroups = [] {
  using S = DevelopSettings;
  // These 27 groups and the eight exposure values cover all 35 flags. A new flag needs an entry in
  // one of the two lists, or neither AllGroups nor AllExposureFields reaches it. The order is
  // independent of DevelopFlag: ColorProfile follows the curves here and precedes them there.
  // Style has no prefix because its version is stored under "CrossProcess." and the rest under
  // "Style.".
  return std::tuple(
      SettingsGroup{kWhiteBalanceFlag, u"WhiteBalance.", &S::WhiteBalance},
      SettingsGroup{kToneCurvesFlag, u"ToneCurves.", &S::ToneCurves},
      SettingsGroup{kBrightnessContrastCurvesFlag, u"BrightnessContrastCurves.",
                    &S::BrightnessContrastCurves},
      SettingsGroup{kColorProfileFlag, u"ColorProfile.", &S::ColorProfile},
      SettingsGroup{kAdvancedHSLFlag, u"AdvancedHSL.", &S::AdvancedHSL},
      SettingsGroup{kAdvancedBlackAndWhiteFlag, u"AdvancedBlackAndWhite.", &S::AdvancedBlackAndWhite},
      SettingsGroup{kLightingFlag, u"Lighting.", &S::Lighting},
      SettingsGroup{kSplitToneFlag, u"SplitTone.", &S::SplitTone},
      SettingsGroup{kSharpeningFlag, u"Sharpening.", &S::Sharpening},
      SettingsGroup{kNoiseReductionFlag, u"NoiseReduction.", &S::NoiseReduction},
      SettingsGroup{kChromaticAberrationFlag, u"ChromaticAberration.", &S::ChromaticAberration},
      SettingsGroup{kLensDistortionFlag, u"LensDistortion.", &S::LensDistortion},
      SettingsGroup{kRotationFlag, u"Rotation.", &S::Rotation},
      SettingsGroup{kPerspectiveFlag, u"Perspective.", &S::Perspective},
      SettingsGroup{kVignetteFlag, u"Vignette.", &S::Vignette},
      SettingsGroup{kPostCropVignetteFlag, u"PostCropVignette.", &S::PostCropVignette},
      SettingsGroup{kSoftFocusFlag, u"SoftFocus.", &S::SoftFocus}, SettingsGroup{kStyleFlag, u"", &S::Style},
      SettingsGroup{kCropFlag, u"Crop.", &S::Crop}, SettingsGroup{kRedEyeFlag, u"RedEye.", &S::RedEye},
      SettingsGroup{kTuningBrushesFlag, u"TuningBrushes.", &S::TuningBrushes},
      SettingsGroup{kCloneHealFlag, u"CloneHeal.", &S::CloneHeal},
      SettingsGroup{kTuningGradientsFlag, u"TuningGradients.", &S::TuningGradients},
      SettingsGroup{kTuningRadialGradientsFlag, u"TuningRadialGradients.", &S::TuningRadialGradients},
      SettingsGroup{kDetailBrushesFlag, u"DetailBrushes.", &S::DetailBrushes},
      SettingsGroup{kDetailGradientsFlag, u"DetailGradients.", &S::DetailGradients},
      SettingsGroup{kDetailRadialGradientsFlag, u"DetailRadialGradients.", &S::DetailRadialGradients});
}();

// Doesn't reach exposure, so whoever handles a whole document must call AllExposureFields as well.
// Here, too, use meets a different type for each kind of settings and must be generic.
template <class Use>
void AllGroups(const Use& use) {
  // The fold over the comma operator keeps the order of the tuple, and with it that of the
  // document.
  std::apply([&](const auto&... group) { (use(group), ...); }, kSettingsGroups);
}
