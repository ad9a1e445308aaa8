// All that can be set for the development of one picture. A new record changes nothing. `==` tells whether
// two records develop alike; what only says how a setting came about makes no difference.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "develop/settings/LocalAdjustmentGroup.h"
#include "filters/framework/params/DetailParams.h"
#include "filters/framework/params/FieldRules.h"
#include "filters/framework/params/LensFunModWrapper.h"
#include "foundation/Real.h"

// Names of the fields are those of the stored settings. `Active` switches a group on, `Version` tells which
// version of the settings wrote it.
struct ExposureSettings {
  // Version takes part in the defaulted comparison just as Active does, so two groups that differ
  // in nothing but Version are unequal.
  int Active = 0, Version = 9;
  int Treatment = 0;       // 1: black and white
  Close<double> Exposure;  // in EV
  Close<double> HighlightRecovery, FillLight;
  int Contrast = 0;
  int BlackLevel = 0, WhiteLevel = 255;
  int Saturation = 0, Vibrance = 0;
  Close<double> ClarityStrength;
  bool operator==(const ExposureSettings&) const = default;
};

// The reader of the oldest settings fills Temperature and Tint only when AsShot is 0. Otherwise
// the values given here stay, and they say nothing about the picture.
struct WhiteBalanceSettings {
  int Active = 0, Version = 9;
  int AsShot = 1;  // the camera's own; temperature and tint don't count then
  int Temperature = 4990, Tint = 0;
  int Strength = 100;
  bool operator==(const WhiteBalanceSettings& other) const;
};

struct AdvancedHSLSettings {
  // The node arrays have this fixed size, and a count beside them tells how many leading places
  // hold nodes. The writer clamps a count to the array before it uses it.
  static constexpr int kMaxNodes = 256;
  using Curve = std::array<int, 256>;
  using Sliders = std::array<int, 8>;
  using Nodes = std::array<double, kMaxNodes>;

  int Active = 0, Version = 9;
  int Mode = -1;  // not set
  Curve SaturationCurve = {}, HueCurve = {}, BrightnessCurve = {};
  Sliders SaturationSliders = {}, BrightnessSliders = {}, HueSliders = {};
  int NumSaturationNodes = 2, NumBrightnessNodes = 2, NumHueNodes = 2;
  // Two nodes at (0, 0.5) and (1, 0.5) make a flat line at half height. The other 254 places are 0
  // and lie beyond the count of 2, so they are no nodes.
  Nodes SaturationNodesX = {0, 1}, SaturationNodesY = {0.5, 0.5};
  Nodes BrightnessNodesX = {0, 1}, BrightnessNodesY = {0.5, 0.5};
  Nodes HueNodesX = {0, 1}, HueNodesY = {0.5, 0.5};
  int VerticalSaturation = 0, VerticalBrightness = 0, VerticalHue = 0;
  bool operator==(const AdvancedHSLSettings& other) const;
};

struct AdvancedBlackAndWhiteSettings {
  int Active = 0, Version = 9;
  std::array<int, 8> BrightnessBandValues = {};
  int TintAmount = 0, TintHue = 0;
  bool operator==(const AdvancedBlackAndWhiteSettings&) const = default;
};

struct ColorProfileSettings {
  int Active = 0, Version = 9;
  std::u16string ProfileName;  // the file's
  bool operator==(const ColorProfileSettings&) const = default;
};

struct CurveNodes {
  static constexpr int kMaxNodes = 256;

  int NodeCount = 2;
  // The two default nodes, (0, 0) and (1, 1), form the straight line that maps each level to
  // itself. Whoever stores fewer nodes than before leaves the old ones behind NodeCount, so
  // nothing past the count may be read as a node.
  std::array<double, kMaxNodes> NodesX = {0, 1}, NodesY = {0, 1};
  int BlackPoint = 0;
  Close<double> Gamma = 1;
  int WhitePoint = 255;
  bool operator==(const CurveNodes& other) const;
};
// Only the nodes are taken away. BlackPoint, Gamma and WhitePoint aren't named here and so keep 0,
// 1 and 255.
inline constexpr CurveNodes kNoNodes = {.NodeCount = 0, .NodesX = {}, .NodesY = {}};

struct ToneCurveSettings {
  int Active = 0, Version = 9;
  int UseLegacyCameraCurve = 0;
  // The place in the array is the channel. The readers of old settings pair the places 0 to 3 with
  // their channel names, so another order would swap the colours.
  std::array<CurveNodes, 4> Curves;  // all channels, red, green, blue
  bool operator==(const ToneCurveSettings& other) const;
};

// This part and the next two have no comparison of their own, so LightingSettings can't have a
// defaulted one: it would be deleted. Its operator has to be written out and must be extended by
// hand when a field is added.
struct SimpleLighting {
  Close<double> Shadows, Midtones, Highlights;
};
struct LightEqualizer {
  using Points = std::array<double, 16>;

  double Brightening = 0, Darkening = 0;
  int NumEQPoints = 0;
  Points BrighteningEQPoints = {}, DarkeningEQPoints = {};
  int IsAutoBrightenCurve = 1, IsAutoDarkenCurve = 1;
};
struct AdvancedLighting {
  double BrighteningComp = 0, DarkeningComp = 0;
  double BrighteningAmp = 1, DarkeningAmp = 1;
  int IsAutoBrightenCurve = 1, IsAutoDarkenCurve = 1;
};

struct LightingSettings {
  using Response = std::array<double, 256>;
  // The lambda runs at compile time and fills all 256 places. Plain braces with a single 1 would
  // set only the first place and leave the others 0. The reader of the oldest settings also
  // compares with this value to see whether a curve was given.
  static constexpr Response kNoResponse = [] {
    Response response = {};
    for (double& value : response) value = 1;
    return response;
  }();

  int Active = 0, Version = 9;
  // The reader of the oldest settings puts 2 here when it finds a response curve, together with
  // the flags in Advanced.
  int Mode = -1;         // which of the three parts below holds; -1: not set
  // At 0 the writer leaves both curves out of the document altogether.
  int StoredCurves = 1;  // the two curves hold the response to light
  Response BrighteningCurve = kNoResponse, DarkeningCurve = kNoResponse;
  int ResponseCurves = 0;  // they come from settings of the oldest kind
  SimpleLighting Simple;
  LightEqualizer LightEQ;
  AdvancedLighting Advanced;
  bool operator==(const LightingSettings& other) const;
};

struct SharpeningSettings {
  int Active = 0, Version = 9;
  int Amount = 0, Radius = 2, Threshold = 0, MaskAmount = 0, Detail = 50;
  bool operator==(const SharpeningSettings&) const = default;
};

struct NoiseReductionSettings {
  int Active = 0, Version = 9;
  Close<double> Luma, LumaStrength = 1, Color;
  PyramidNoiseRemovalFields Pyramid;
  bool operator==(const NoiseReductionSettings& other) const;
};

struct ChromaticAberrationSettings {
  int bActive = 0, Version = 9;
  int nRedCyan = 0, nBlueYellow = 0;
  int nDefringeStrength = 0, nDefringeRadius = 1, nDefringeColor = 50;
  bool operator==(const ChromaticAberrationSettings&) const = default;
};

// The last field bears the name of its own type. The leading :: makes the type be looked up
// outside the record, where that field can't hide it.
struct LensDistortionSettings {
  int bActive = 0, Version = 9;
  int nCorrection = 0;
  int bLegacyScaleCalculation = 0;
  int bIsAutoCorrectionEnabled = 0;
  ::AutoLensCorrectionParams AutoLensCorrectionParams;
  bool operator==(const LensDistortionSettings& other) const;
};

struct RotationSettings {
  int Active = 0, Version = 9;
  // The oldest settings give degrees instead: 90 becomes 1, 180 becomes 2 and 270 becomes -1,
  // which is the same position reached by the shorter way.
  int Rotate90 = 0;  // quarter turns, -1 to 2
  Close<double> StraightenAngle;
  bool operator==(const RotationSettings&) const = default;
};

struct PerspectiveSettings {
  int Active = 0, Version = 9;
  int Vertical = 0, Horizontal = 0, TrapezoidH = 0, TrapezoidV = 0;
  bool operator==(const PerspectiveSettings&) const = default;
};

struct VignetteSettings {
  int Active = 0, Version = 9;
  int Radius = 50, Strength = 0;
  bool operator==(const VignetteSettings&) const = default;
};

struct CropSettings {
  int Active = 0, Version = 9;
  int Automatic = 1;
  // The default edges 0, 0, 1 and 1 keep the whole picture. As shares they hold for a preview of
  // any size.
  Close<double> Left = 0, Top = 0, Right = 1, Bottom = 1;  // shares of the width and the height
  int ProportionConstrained = 1;
  int ProportionConstrainedOriginal = 1;  // to the picture's own; the two numbers don't count then
  int ProportionOrientation = 2;
  int ProportionNum = 0, ProportionDen = 0;

  // All but the proportion's numerator.
  static void SetDefaults(CropSettings& crop) { crop = {.ProportionNum = crop.ProportionNum}; }
  bool operator==(const CropSettings& other) const;
};

// The three lists have a value for each eye.
struct RedEyeSettings {
  // This list decides how many eyes there are. The writer gives an eye 0 where one of the other
  // two lists is too short, and ignores what they have beyond the positions.
  NearPoints<std::vector<DoublePoint>> EyePositions;
  std::vector<Real<double>> EyeSizes, EyeDarkeningAmounts;
  int Active = 0, Version = 9;
  bool operator==(const RedEyeSettings&) const = default;
};

struct CloneHealSettings {
  int Active = 0, Version = 9;
  std::vector<std::u16string> Strokes;

  // The stroke that is being drawn, where a preview keeps it.
  CDIBHandle LiveStrokeImage;
  // These three describe a stroke in progress. They are left out of the comparison, so drawing
  // doesn't make a preview's record differ before the stroke is added to Strokes.
  RECT LiveStrokeRect = {};
  POINT LiveStrokeA = {}, LiveStrokeB = {};

  // Besides the live stroke, Version is left out as well. Strokes are compared as text and in
  // order, so the same strokes in another order are a difference.
  bool operator==(const CloneHealSettings& other) const {
    return Active == other.Active && Strokes == other.Strokes;
  }
};

struct SplitToneSettings {
  int ShadowsHue = 0, ShadowsSaturation = 0, HighlightsHue = 0, HighlightsSaturation = 0;
  int Balance = 0;
  int Version = 9, Active = 0;
  bool operator==(const SplitToneSettings&) const = default;
};

struct PostCropVignetteSettings {
  int Active = 0, Version = 9;
  Close<double> Strength, Radius = 0.5, Feathering = 0.5, Roundness;
  bool operator==(const PostCropVignetteSettings&) const = default;
};

struct SoftFocusSettings {
  int Active = 0, Version = 9;
  Close<double> Strength, Brightness, Contrast, TonalWidth = 0.5;
  bool operator==(const SoftFocusSettings&) const = default;
};

struct StyleSettings {
  int Active = 0, Version = 9;
  Close<double> CrossProcessStrength;
  bool operator==(const StyleSettings&) const = default;
};

// What holds for the whole picture.
struct GlobalSettings {
  int Platform = 1;  // that wrote the settings: 0 "Mac", 1 "Windows"
  ExposureSettings Exposure;
  WhiteBalanceSettings WhiteBalance;
  ColorProfileSettings ColorProfile;
  ToneCurveSettings ToneCurves;
  // The same type as ToneCurves, but it starts without nodes, while ToneCurves starts with the
  // straight line. A count of 0 thus tells that no such curve was given. Settings of the oldest
  // kind may have their tone curves moved here.
  ToneCurveSettings BrightnessContrastCurves = {.Curves = {kNoNodes, kNoNodes, kNoNodes, kNoNodes}};
  LightingSettings Lighting;
  SharpeningSettings Sharpening;
  NoiseReductionSettings NoiseReduction;
  ChromaticAberrationSettings ChromaticAberration;
  LensDistortionSettings LensDistortion;
  RotationSettings Rotation;
  PerspectiveSettings Perspective;
  VignetteSettings Vignette;
  CropSettings Crop;
  AdvancedHSLSettings AdvancedHSL;
  AdvancedBlackAndWhiteSettings AdvancedBlackAndWhite;
  RedEyeSettings RedEye;
  CloneHealSettings CloneHeal;
  SplitToneSettings SplitTone;
  PostCropVignetteSettings PostCropVignette;
  SoftFocusSettings SoftFocus;
  StyleSettings Style;
  // Each part is compared by its own operator, so the exceptions made there hold here too. A new
  // group counts as soon as it is declared, but its type needs an operator==, or this one is
  // deleted.
  bool operator==(const GlobalSettings&) const = default;
};

// Adds six groups of local adjustments, one for each pair of tool and mask kind. The kinds are set
// only by these initializers. LocalAdjustmentGroup::Reset leaves them alone and the comparison of
// groups doesn't look at them, so a group must not be replaced by a plain new one, whose kinds are
// both 0.
struct DevelopSettings : GlobalSettings {
  LocalAdjustmentGroup TuningBrushes{.ToolKind = kBrushTool, .MaskKind = kTuningMasks};
  LocalAdjustmentGroup TuningGradients{.ToolKind = kGradientTool, .MaskKind = kTuningMasks};
  LocalAdjustmentGroup TuningRadialGradients{.ToolKind = kRadialGradientTool, .MaskKind = kTuningMasks};
  LocalAdjustmentGroup DetailBrushes{.ToolKind = kBrushTool, .MaskKind = kDetailMasks};
  LocalAdjustmentGroup DetailGradients{.ToolKind = kGradientTool, .MaskKind = kDetailMasks};
  LocalAdjustmentGroup DetailRadialGradients{.ToolKind = kRadialGradientTool, .MaskKind = kDetailMasks};
  bool operator==(const DevelopSettings&) const = default;
};
