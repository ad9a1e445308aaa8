/*
 * Decides when two groups of settings count as equal. The comparisons leave out values that
 * another field of the same group overrides, and let node positions and stored curves differ as
 * far as Close evens them out. Switches, versions and counts are compared exactly and come first,
 * so that a later test may go by the left side's switch or count alone.
 */
#include "develop/settings/DevelopSettings.h"

#include <algorithm>
#include <tuple>

namespace {

// Only the first `count` nodes are part of a curve.
bool AreClose(const std::array<double, 256>& a, const std::array<double, 256>& b, int count = 256) {
  auto close = [](double x, double y) { return Close(x) == Close(y); };
  // A count outside the array is brought into it: -1 compares nothing and so finds the curves
  // equal, 300 compares all 256 values.
  return std::equal(a.begin(), a.begin() + std::clamp<int>(count, 0, a.size()), b.begin(), close);
}

}  // namespace

bool WhiteBalanceSettings::operator==(const WhiteBalanceSettings& other) const {
  // As shot, temperature and tint don't matter. Asking one side is enough, since AsShot has just
  // been found equal.
  return Active == other.Active && Version == other.Version && AsShot == other.AsShot &&
         Strength == other.Strength && (AsShot || (Temperature == other.Temperature && Tint == other.Tint));
}

bool AdvancedHSLSettings::operator==(const AdvancedHSLSettings& other) const {
  auto exact = [](const AdvancedHSLSettings& s) {
    return std::tie(s.Active, s.Version, s.VerticalHue, s.VerticalSaturation, s.VerticalBrightness,
                    s.SaturationSliders, s.BrightnessSliders, s.HueSliders, s.NumSaturationNodes,
                    s.NumBrightnessNodes, s.NumHueNodes);
  };
  // A mode of -1 matches every other, so equality doesn't carry over: 0 equals -1 and -1 equals 1,
  // but 0 doesn't equal 1.
  return exact(*this) == exact(other) && (Mode == other.Mode || Mode == -1 || other.Mode == -1) &&
         AreClose(SaturationNodesX, other.SaturationNodesX, NumSaturationNodes) &&
         AreClose(SaturationNodesY, other.SaturationNodesY, NumSaturationNodes) &&
         AreClose(BrightnessNodesX, other.BrightnessNodesX, NumBrightnessNodes) &&
         AreClose(BrightnessNodesY, other.BrightnessNodesY, NumBrightnessNodes) &&
         AreClose(HueNodesX, other.HueNodesX, NumHueNodes) &&
         AreClose(HueNodesY, other.HueNodesY, NumHueNodes);
}

bool CurveNodes::operator==(const CurveNodes& other) const {
  // The node counts must agree before the nodes are compared, as only the left one is passed on.
  return NodeCount == other.NodeCount && BlackPoint == other.BlackPoint && Gamma == other.Gamma &&
         WhitePoint == other.WhitePoint && AreClose(NodesX, other.NodesX, NodeCount) &&
         AreClose(NodesY, other.NodesY, NodeCount);
}

bool ToneCurveSettings::operator==(const ToneCurveSettings& other) const {
  return Active == other.Active && Version == other.Version && Curves == other.Curves;
}

bool LightingSettings::operator==(const LightingSettings& other) const {
  if (Active != other.Active || Version != other.Version || ResponseCurves != other.ResponseCurves)
    return false;
  // A difference in StoredCurves is let through only when the right side's mode is -1, so it
  // matters which operand stands on the right.
  if (StoredCurves != other.StoredCurves && other.Mode != -1) return false;
  // The left side chooses what is compared: with 1 the two curves and not the simple amounts,
  // otherwise the other way round.
  if (StoredCurves == 1) {
    return AreClose(BrighteningCurve, other.BrighteningCurve) &&
           AreClose(DarkeningCurve, other.DarkeningCurve);
  }
  return Simple.Shadows == other.Simple.Shadows && Simple.Midtones == other.Simple.Midtones &&
         Simple.Highlights == other.Simple.Highlights;
}

bool NoiseReductionSettings::operator==(const NoiseReductionSettings& other) const {
  return Active == other.Active && Version == other.Version && Luma == other.Luma &&
         LumaStrength == other.LumaStrength && Color == other.Color;
}

bool LensDistortionSettings::operator==(const LensDistortionSettings& other) const {
  return bActive == other.bActive && Version == other.Version && nCorrection == other.nCorrection &&
         bLegacyScaleCalculation == other.bLegacyScaleCalculation &&
         bIsAutoCorrectionEnabled == other.bIsAutoCorrectionEnabled &&
         (!bIsAutoCorrectionEnabled || AutoLensCorrectionParams == other.AutoLensCorrectionParams);
}

bool CropSettings::operator==(const CropSettings& other) const {
  auto always = [](const CropSettings& s) {
    return std::tie(s.Active, s.Version, s.Automatic, s.Left, s.Top, s.Right, s.Bottom,
                    s.ProportionConstrained, s.ProportionConstrainedOriginal, s.ProportionOrientation);
  };
  return always(*this) == always(other) &&
         (ProportionConstrainedOriginal ||
          (ProportionNum == other.ProportionNum && ProportionDen == other.ProportionDen));
}
