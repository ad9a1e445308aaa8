#include "develop/render/DevelopQueries.h"

#include <algorithm>

#include "develop/render/DevelopRenderRequest.h"
#include "develop/settings/DevelopParams.h"

namespace {

template <class Values>
bool HasNonZero(const Values& values) {
  return std::ranges::any_of(values, [](auto value) { return value != 0; });
}

}  // namespace

int CDevelopParams::IsLightingActive() const {
  if (!Lighting.Active) return 0;
  if (Lighting.Mode == 0)
    return Lighting.Simple.Shadows != 0 || Lighting.Simple.Midtones != 0 || Lighting.Simple.Highlights != 0;
  if (Lighting.Mode == 1)
    return HasNonZero(Lighting.LightEQ.BrighteningEQPoints) || HasNonZero(Lighting.LightEQ.DarkeningEQPoints);
  return Lighting.Mode == 2;
}

int CDevelopParams::IsHighlightRecoveryActive() const {
  return Exposure.Active && Exposure.HighlightRecovery > 0;
}
int CDevelopParams::IsVibranceActive() const { return Exposure.Active && Exposure.Vibrance; }
int CDevelopParams::IsClarityActive() const { return Exposure.Active && Exposure.ClarityStrength != 0; }

// Geometry

int CDevelopParams::IsReshapingActiveIgnoringRawAngle(const DevelopRenderRequest& request) const {
  return (request.rawPath && request.rawInfo.flip) || IsRotate90Active() || IsStraightenActive() ||
         IsPerspectiveActive() || IsLensDistortionActive() || IsCropActive();
}
int CDevelopParams::IsReshapingActive(const DevelopRenderRequest& request) const {
  return (request.rawPath && request.rawInfo.rotation) || IsReshapingActiveIgnoringRawAngle(request);
}
int CDevelopParams::IsGeometryActiveWithoutCA(const DevelopRenderRequest& request) const {
  return IsReshapingActive(request) || IsVignetteActive();
}
int CDevelopParams::IsGeometryActive(const DevelopRenderRequest& request) const {
  return IsGeometryActiveWithoutCA(request) || IsChromaticAberrationActive();
}

int CDevelopParams::IsRotate90Active() const { return Rotation.Active && Rotation.Rotate90; }
int CDevelopParams::IsStraightenActive() const { return Rotation.Active && Rotation.StraightenAngle != 0; }
int CDevelopParams::IsVignetteActive() const { return Vignette.Active && Vignette.Strength; }
int CDevelopParams::IsPerspectiveActive() const {
  return Perspective.Active &&
         (Perspective.Vertical || Perspective.Horizontal || Perspective.TrapezoidH || Perspective.TrapezoidV);
}
int CDevelopParams::IsLensDistortionActive() const {
  return LensDistortion.bActive && (LensDistortion.bIsAutoCorrectionEnabled || LensDistortion.nCorrection);
}
int CDevelopParams::IsCropActive() const {
  return Crop.Active && (Crop.Left != 0 || Crop.Top != 0 || Crop.Right != 1 || Crop.Bottom != 1);
}

int CDevelopParams::IsChromaticAberrationActive() const {
  return IsLensProfileTCAActive() || IsChromaticAberrationGroupActive();
}
int CDevelopParams::IsLensProfileTCAActive() const {
  return LensDistortion.bActive && LensDistortion.bIsAutoCorrectionEnabled &&
         LensDistortion.AutoLensCorrectionParams.m_bDoTCA;
}
int CDevelopParams::IsChromaticAberrationGroupActive() const {
  return IsLateralColorActive() || IsDefringeActive();
}
int CDevelopParams::IsLateralColorActive() const {
  return ChromaticAberration.bActive && (ChromaticAberration.nRedCyan || ChromaticAberration.nBlueYellow);
}
int CDevelopParams::IsDefringeActive() const {
  return ChromaticAberration.bActive && ChromaticAberration.nDefringeStrength;
}

// Detail

namespace {

// The amount counts even while sharpening itself is off, if only local sharpening is on.
int IsSharpening(const CDevelopParams& params, const DevelopRenderRequest& request, LocalProperty property) {
  const LocalAdjustmentGroup* groups[] = {&params.DetailBrushes, &params.DetailGradients,
                                          &params.DetailRadialGradients};
  auto active = [](const LocalAdjustmentGroup* group) { return group->Active != 0; };
  if (!params.Sharpening.Active && !std::ranges::any_of(groups, active)) return 0;
  auto changes = [&](const LocalAdjustmentGroup* group) { return group->HasActiveProperty(property) != 0; };
  return params.Sharpening.Amount || std::ranges::any_of(groups, changes) || request.forcedSharpening;
}

}  // namespace
int CDevelopParams::IsSharpeningActive(const DevelopRenderRequest& request) const {
  return IsSharpening(*this, request, kLocalSharpening);
}
int CDevelopParams::IsSharpnessChangeActive(const DevelopRenderRequest& request) const {
  return IsSharpening(*this, request, kLocalSharpness);
}
int CDevelopParams::IsNoiseReductionActive(const DevelopRenderRequest& request) const {
  return NoiseReduction.Active && (NoiseReduction.Luma != 0 || NoiseReduction.Color != 0 ||
                                   request.denoiseSwitch1 || request.denoiseSwitch2);
}
int CDevelopParams::IsDetailActive(const DevelopRenderRequest& request) const {
  return IsSharpnessChangeActive(request) || IsNoiseReductionActive(request);
}

// Tone and colour

// The curves of a camera aren't asked.
int CDevelopParams::IsToneColorActive(const DevelopRenderRequest& request) const {
  return request.rawPath || Exposure.Active || WhiteBalance.Active || ColorProfile.Active ||
         Lighting.Active || ToneCurves.Active || AdvancedHSL.Active || AdvancedBlackAndWhite.Active ||
         SplitTone.Active || PostCropVignette.Active || SoftFocus.Active || Style.Active ||
         TuningBrushes.HasActiveProperty(kAnyLocalChange) ||
         TuningGradients.HasActiveProperty(kAnyLocalChange) ||
         TuningRadialGradients.HasActiveProperty(kAnyLocalChange);
}

int CDevelopParams::IsColorActive() const {
  const AdvancedHSLSettings& hsl = AdvancedHSL;
  return (Exposure.Active && (Exposure.Treatment == 1 || Exposure.Vibrance || Exposure.Saturation)) ||
         (hsl.Active && (HasNonZero(hsl.SaturationCurve) || HasNonZero(hsl.HueCurve) ||
                         HasNonZero(hsl.BrightnessCurve) || HasNonZero(hsl.SaturationSliders) ||
                         HasNonZero(hsl.BrightnessSliders) || HasNonZero(hsl.HueSliders)));
}

int CDevelopParams::IsToneCurvesActive() const {
  auto changes = [](const CurveNodes& curve) {
    return curve.Gamma != 1 || curve.NodeCount > 2 || curve.NodesX[0] != 0 || curve.NodesY[0] != 0 ||
           curve.NodesX[1] != 1 || curve.NodesY[1] != 1;
  };
  return ToneCurves.Active && std::ranges::any_of(ToneCurves.Curves, changes);
}

int CDevelopParams::IsSplitToneActive() const {
  return SplitTone.Active && (SplitTone.HighlightsSaturation || SplitTone.ShadowsSaturation);
}
int CDevelopParams::IsPostCropVignetteActive() const {
  return PostCropVignette.Active && PostCropVignette.Strength != 0;
}
int CDevelopParams::IsSoftFocusActive() const { return SoftFocus.Active && SoftFocus.Strength != 0; }
int CDevelopParams::IsCrossProcessActive() const { return Style.Active && Style.CrossProcessStrength != 0; }

// Retouch

int CDevelopParams::IsRedEyeActive() const { return RedEye.Active != 0; }
int CDevelopParams::IsCloneHealActive() const { return CloneHeal.Active && !CloneHeal.Strokes.empty(); }

namespace {

// Whether each of the groups is the same in both records.
template <class... Groups>
int AreEqual(const GlobalSettings& a, const GlobalSettings& b, Groups... groups) {
  return ((a.*groups == b.*groups) && ...);
}

}  // namespace

int IsToneEqual(const GlobalSettings& a, const GlobalSettings& b) {
  using S = GlobalSettings;
  return AreEqual(a, b, &S::Exposure, &S::ColorProfile, &S::WhiteBalance, &S::ToneCurves, &S::Lighting,
                  &S::AdvancedHSL, &S::AdvancedBlackAndWhite, &S::SplitTone, &S::PostCropVignette, &S::Style,
                  &S::SoftFocus);
}
int IsDetailEqual(const GlobalSettings& a, const GlobalSettings& b) {
  return AreEqual(a, b, &GlobalSettings::Sharpening, &GlobalSettings::NoiseReduction);
}
int IsGeometryEqualWithoutCA(const GlobalSettings& a, const GlobalSettings& b) {
  using S = GlobalSettings;
  return AreEqual(a, b, &S::Rotation, &S::LensDistortion, &S::Perspective, &S::Crop, &S::Vignette);
}
int IsGeometryEqual(const GlobalSettings& a, const GlobalSettings& b) {
  return AreEqual(a, b, &GlobalSettings::ChromaticAberration) && IsGeometryEqualWithoutCA(a, b);
}
int IsDefringeEqual(const GlobalSettings& a, const GlobalSettings& b) {
  const ChromaticAberrationSettings &p = a.ChromaticAberration, &q = b.ChromaticAberration;
  return p.nDefringeStrength == q.nDefringeStrength && p.nDefringeRadius == q.nDefringeRadius &&
         p.nDefringeColor == q.nDefringeColor && p.bActive == q.bActive;
}
