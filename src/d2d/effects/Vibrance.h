// Hue, saturation and lightness, and a vibrance that strengthens weak colours more than strong ones.
#pragma once

#include "d2d/effects/RippleTexts.h"

// All four start at 0, the middle of their limits, and can go either way.
struct VibranceValues {
  float Hue = 0, Saturation = 0, Lightness = 0, Vibrance = 0;
};

// Overrides nothing: loading, graph and drawing are left to CustomEffect. A further setting needs
// a field above and an entry in kProperties.
class CD2DEffectVibrance : public CustomEffect<CD2DEffectVibrance, VibranceValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x8784E65B, 0xD656, 0x4BE9, {0x8F, 0x4B, 0x4C, 0x61, 0x13, 0xB1, 0xEB, 0x05}},
      .displayName = u"Vibrance",
      .shader = {u"D2DEffectVibrance.cso",
                 {0xC1922A71, 0x62A1, 0x46D2, {0xA7, 0xB8, 0x92, 0xF0, 0x83, 0x03, 0x1F, 0x85}}},
      .texts = RippleTexts::kEffect};
  // The text "0.0" for the minimum doesn't bound anything; negative values down to -1 are within
  // Limit.
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Hue", &VibranceValues::Hue, Limit{-1, 1}, {.min = u"0.0"}},
      EffectProperty{u"Saturation", &VibranceValues::Saturation, Limit{-1, 1}, {.min = u"0.0"}},
      EffectProperty{u"Lightness", &VibranceValues::Lightness, Limit{-1, 1}, {.min = u"0.0"}},
      EffectProperty{u"Vibrance", &VibranceValues::Vibrance, Limit{-1, 1}, {.min = u"0.0"}}};
};
