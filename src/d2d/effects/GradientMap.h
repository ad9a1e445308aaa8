// Replaces brightness by a colour between two. The alphas are the share of the photo that stays.
#pragma once

#include "d2d/effects/RippleTexts.h"

// Two colours with an alpha each: the first four fields are one end of the gradient, those with
// End the other.
struct GradientMapValues {
  float Red = 0, Green = 0, Blue = 0, Alpha = 0, RedEnd = 0, GreenEnd = 0, BlueEnd = 0, AlphaEnd = 0;
};

class CD2DEffectGradientMap : public CustomEffect<CD2DEffectGradientMap, GradientMapValues> {
 public:
  // No unit is given, so it stays null, and EffectPlace reports nothing without one.
  static constexpr EffectInfo kInfo = {
      .id = {0x4E98FDE9, 0x49A9, 0x41E3, {0x96, 0x32, 0xB7, 0x41, 0xFF, 0xB9, 0xB9, 0x6F}},
      .displayName = u"Ripple",
      .shader = {u"D2DEffectGradientMap.cso",
                 {0x84B2B278, 0xD158, 0x4214, {0x95, 0x42, 0xB0, 0xE0, 0xDC, 0x7C, 0xF1, 0x87}}},
      .texts = RippleTexts::kEffect};
  // The display names are labels only and occur twice, so the properties are told apart by their
  // names, as Red and RedEnd. Limit refuses nothing but changes what does not fit: 1.5 is stored
  // as 1, and -0.2 or what is no number as 0.
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Red", &GradientMapValues::Red, Limit{0, 1}, {.displayName = u"Frequency"}},
      EffectProperty{u"Green", &GradientMapValues::Green, Limit{0, 1}, {.displayName = u"Phase"}},
      EffectProperty{u"Blue", &GradientMapValues::Blue, Limit{0, 1}, {.displayName = u"Amplitude"}},
      EffectProperty{u"Alpha", &GradientMapValues::Alpha, Limit{0, 1}, {.displayName = u"Spread"}},
      EffectProperty{u"RedEnd", &GradientMapValues::RedEnd, Limit{0, 1}, {.displayName = u"Frequency"}},
      EffectProperty{u"GreenEnd", &GradientMapValues::GreenEnd, Limit{0, 1}, {.displayName = u"Phase"}},
      EffectProperty{u"BlueEnd", &GradientMapValues::BlueEnd, Limit{0, 1}, {.displayName = u"Amplitude"}},
      EffectProperty{u"AlphaEnd", &GradientMapValues::AlphaEnd, Limit{0, 1}, {.displayName = u"Spread"}}};
};
