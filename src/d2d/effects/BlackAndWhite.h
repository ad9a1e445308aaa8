// Mixes the channels into one grey. An opacity below 0, which callers leave, shows nothing but the grey.
#pragma once

#include "d2d/effects/RippleTexts.h"

struct BlackAndWhiteValues {
  float Red = 0.3f, Green = 0.59f, Blue = 0.11f, Brightness = 0, Opacity = -1;
};

class CD2DEffectBlackAndWhite : public CustomEffect<CD2DEffectBlackAndWhite, BlackAndWhiteValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x8B7D2140, 0x9E03, 0x4AF1, {0xB6, 0x44, 0x72, 0x4B, 0xAF, 0xF8, 0x10, 0xB8}},
      .displayName = u"Ripple",
      .shader = {u"D2DEffectBlackAndWhite.cso",
                 {0xA3B064F6, 0xE4FF, 0x4D47, {0x8C, 0x44, 0xB9, 0x4A, 0xC1, 0xFD, 0x7E, 0x0B}}},
      .texts = RippleTexts::kEffect};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Red", &BlackAndWhiteValues::Red, Limit{0, 1}, RippleTexts::kFrequency},
      EffectProperty{u"Green", &BlackAndWhiteValues::Green, Limit{0, 1}, RippleTexts::kPhase},
      EffectProperty{u"Blue", &BlackAndWhiteValues::Blue, Limit{0, 1}, RippleTexts::kAmplitude},
      EffectProperty{u"Brightness", &BlackAndWhiteValues::Brightness, Limit{-1, 1}, RippleTexts::kSpread},
      EffectProperty{u"Opacity", &BlackAndWhiteValues::Opacity, Limit{-1, 1}}};
};
