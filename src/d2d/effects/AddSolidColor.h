// Adds a colour, weighted by its alpha.
#pragma once

#include "d2d/effects/RippleTexts.h"

// Four floats in a row, 16 bytes without padding. All start at 0, so there is no colour to add
// until the properties are set.
struct AddSolidColorValues {
  float Red = 0, Green = 0, Blue = 0, Alpha = 0;
};

class CD2DEffectAddSolidColor : public CustomEffect<CD2DEffectAddSolidColor, AddSolidColorValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0xDEC21293, 0x69F0, 0x4B90, {0x90, 0x25, 0x1B, 0xAC, 0x7B, 0xA5, 0xF8, 0x32}},
      .displayName = u"Ripple",
      .shader = {u"D2DEffectAddSolidColor.cso",
                 {0x31936BC8, 0xFCDB, 0x4159, {0x92, 0xAD, 0x35, 0xA2, 0x1F, 0x7D, 0xC7, 0x9C}}},
      .texts = RippleTexts::kEffect};
  // Each entry ties a property's name to a field through a member pointer, with a range from 0 to
  // 1. A new field needs its own entry here to be reachable by name.
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Red", &AddSolidColorValues::Red, Limit{0, 1}, RippleTexts::kFrequency},
      EffectProperty{u"Green", &AddSolidColorValues::Green, Limit{0, 1}, RippleTexts::kPhase},
      EffectProperty{u"Blue", &AddSolidColorValues::Blue, Limit{0, 1}, RippleTexts::kAmplitude},
      EffectProperty{u"Alpha", &AddSolidColorValues::Alpha, Limit{0, 1}, RippleTexts::kSpread}};
};
