// Strengthens or weakens each channel by a part of itself.
#pragma once

#include "d2d/effects/RippleTexts.h"

// Zero is the neutral start of each channel. The limits below lie evenly around it, so the sign
// decides between strengthening and weakening.
struct RGBValues {
  float Red = 0, Green = 0, Blue = 0;
};

class CD2DEffectRGB : public CustomEffect<CD2DEffectRGB, RGBValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x69BFEB9A, 0x05CE, 0x4F5C, {0x84, 0x5F, 0x25, 0xD8, 0x3A, 0x84, 0xA4, 0x57}},
      .displayName = u"RGB",
      .shader = {u"D2DEffectRGB.cso",
                 {0xBE5B93D4, 0x6B16, 0x4B24, {0xA7, 0x45, 0xE4, 0x8C, 0x9D, 0xC1, 0x0C, 0x43}}},
      .texts = RippleTexts::kEffect};
  // kRange supplies texts alone, among them "1000.0" as the largest value; the numeric bounds -1
  // and 1 stand in Limit and have to be changed there.
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Red", &RGBValues::Red, Limit{-1, 1}, RippleTexts::kRange},
      EffectProperty{u"Green", &RGBValues::Green, Limit{-1, 1}, RippleTexts::kRange},
      EffectProperty{u"Blue", &RGBValues::Blue, Limit{-1, 1}, RippleTexts::kRange}};
};
