// Shifts hue and saturation, and keeps the brightness that the shift would take away.
#pragma once

#include "d2d/effects/RippleTexts.h"

struct ColorBalanceValues {
  float Hue = 0, Saturation = 0, Lightness = 0;
};

// Its second input is a table that callers make, always with the same values. The shader does without.
class CD2DEffectColorBalance : public CustomEffect<CD2DEffectColorBalance, ColorBalanceValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x53734151, 0xE68E, 0x4350, {0xA4, 0x42, 0x36, 0xDE, 0xDC, 0x50, 0x7D, 0x04}},
      .displayName = u"Color Balance",
      .shader = {u"D2DEffectColorBalance.cso",
                 {0xA349FA26, 0xB020, 0x4DBE, {0x92, 0xFD, 0x94, 0xD5, 0x39, 0xFF, 0x36, 0xFD}},
                 2},
      .texts = {u"adjust color balance", u"Stylize", u"Microsoft Corporation"},
      .inputs = {u"Source", u"SoruceTwo"}};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Hue", &ColorBalanceValues::Hue, Limit{-1, 1}, RippleTexts::kRange},
      EffectProperty{u"Saturation", &ColorBalanceValues::Saturation, Limit{-1, 1}, RippleTexts::kRange},
      EffectProperty{u"Lightness", &ColorBalanceValues::Lightness, Limit{-1, 1}, RippleTexts::kRange}};
};
