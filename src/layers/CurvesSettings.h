// Tone curves: a table for each channel, and the nodes from which the host made them.
#pragma once

#include "filters/framework/params/FieldRules.h"
#include "layers/AdjustmentSettingsOf.h"

struct CurvesAdjustment {
  using Nodes = NearPoints<std::vector<DoublePoint>>;

  // What changes nothing: 256 values from 0 to 1, and a straight line from the lower left to the upper right.
  static RealList MakeRamp();
  static Nodes MakeEnds() { return {{{0, 1}, {1, 0}}}; }

  RealList Red = MakeRamp(), Green = MakeRamp(), Blue = MakeRamp();
  Nodes RGBNodeValues = MakeEnds(), RedNodeValues = MakeEnds(), GreenNodeValues = MakeEnds(),
        BlueNodeValues = MakeEnds();
  int CurrentChannel = 3;  // that the host shows
  int ShowHistogram = 1;
  bool operator==(const CurvesAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<CurvesAdjustment> =
    std::tuple(Field{u"Red", &CurvesAdjustment::Red, u"RedCurveArray"},
               Field{u"Green", &CurvesAdjustment::Green, u"GreenCurveArray"},
               Field{u"Blue", &CurvesAdjustment::Blue, u"BlueCurveArray"},
               Field{u"RGBNodeValues", &CurvesAdjustment::RGBNodeValues, nullptr},
               Field{u"RedNodeValues", &CurvesAdjustment::RedNodeValues, nullptr},
               Field{u"GreenNodeValues", &CurvesAdjustment::GreenNodeValues, nullptr},
               Field{u"BlueNodeValues", &CurvesAdjustment::BlueNodeValues, nullptr},
               Field{u"CurrentChannel", &CurvesAdjustment::CurrentChannel},
               Field{u"ShowHistogram", &CurvesAdjustment::ShowHistogram});

class CAdjustmentLayerCurvesSettings
    : public TAdjustmentSettings<CAdjustmentLayerCurvesSettings, CurvesAdjustment, LayerType::Curves,
                                 &CAdjustmentLayerNames::Curves> {
 public:
  void ReadParameters(CCommandXMLParser& document) override;
};
