// Turns the hues by a part of their circle, and adds to saturation and lightness. Greys stay grey.
#pragma once

#include "d2d/effects/RippleTexts.h"

struct HSLValues {
  float Hue = 0, Saturation = 0, Lightness = 0;
};

class CD2DEffectHSL : public CustomEffect<CD2DEffectHSL, HSLValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0xCE8FC1C1, 0x84A2, 0x47BB, {0xAF, 0x77, 0x92, 0xFE, 0x57, 0x5F, 0x03, 0x08}},
      .displayName = u"HSL",
      .shader = {u"D2DEffectHSL.cso",
                 {0x26559C39, 0x555D, 0x4DFE, {0xB6, 0x25, 0x3D, 0x45, 0x4D, 0x61, 0xA6, 0xE6}}},
      .texts = RippleTexts::kEffect};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Hue", &HSLValues::Hue, Limit{-1, 1}, RippleTexts::kRange},
      EffectProperty{u"Saturation", &HSLValues::Saturation, Limit{-1, 1}, RippleTexts::kRange},
      EffectProperty{u"Lightness", &HSLValues::Lightness, Limit{-1, 1}, RippleTexts::kRange}};
};
