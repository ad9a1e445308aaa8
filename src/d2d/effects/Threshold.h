// Pixels become white above a brightness, and black up to it.
#pragma once

#include "d2d/effects/RippleTexts.h"

// A single cut, within 0 and 1 by the limit below, whatever larger range the texts name.
struct ThresholdValues {
  float Threshold = 0;
};

class CD2DEffectThreshold : public CustomEffect<CD2DEffectThreshold, ThresholdValues> {
 public:
  // The display name is "Ripple" as well, so the effect is told apart by its id or its shader, not
  // by that name.
  static constexpr EffectInfo kInfo = {
      .id = {0x4B27F3E3, 0xB469, 0x4A61, {0x8A, 0xB5, 0x9A, 0x12, 0xD7, 0x6A, 0x45, 0xB7}},
      .displayName = u"Ripple",
      .shader = {u"D2DEffectThreshold.cso",
                 {0xF0B4FC77, 0xA45E, 0x4569, {0x92, 0x5F, 0xB6, 0x74, 0x42, 0x95, 0xDD, 0x80}}},
      .texts = RippleTexts::kEffect};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Threshold", &ThresholdValues::Threshold, Limit{0, 1}, RippleTexts::kRange}};
};
