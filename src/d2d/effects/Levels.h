// Stretches what lies between a black and a white point, for each channel and then for all of them.
#pragma once

#include "d2d/effects/RippleTexts.h"

// Black point, white point and gamma, first for all channels together, although these are applied
// last, and then for red, green and blue. All of them start at 0, the white points and gammas too.
// The properties below keep the same order.
struct LevelsValues {
  float BlackPointRGB = 0, WhitePointRGB = 0, GammaRGB = 0, BlackPointRed = 0, WhitePointRed = 0,
        GammaRed = 0, BlackPointGreen = 0, WhitePointGreen = 0, GammaGreen = 0, BlackPointBlue = 0,
        WhitePointBlue = 0, GammaBlue = 0;
};

// Only describes itself: there are no methods of its own, so the base class and the shader do all
// the work.
class CD2DEffectLevels : public CustomEffect<CD2DEffectLevels, LevelsValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x73B13DCD, 0xD440, 0x4E9C, {0x97, 0xD8, 0x25, 0xCB, 0xBD, 0x4C, 0x1B, 0x3F}},
      .displayName = u"Levels",
      .shader = {u"D2DEffectLevels.cso",
                 {0x47AA1973, 0x2AC8, 0x4553, {0xBE, 0xC2, 0xCA, 0xE6, 0x7B, 0x6B, 0x7B, 0x63}}},
      .texts = RippleTexts::kEffect};
  // Each value is limited by itself and not compared with the others, so a black point of 0.8 is
  // stored beside a white point of 0.2. A gamma of 12 becomes 10, and a negative one 0.
  static constexpr std::tuple kProperties = {
      EffectProperty{u"BlackPointRGB", &LevelsValues::BlackPointRGB, Limit{0, 1}},
      EffectProperty{u"WhitePointRGB", &LevelsValues::WhitePointRGB, Limit{0, 1}},
      EffectProperty{u"GammaRGB", &LevelsValues::GammaRGB, Limit{0, 10}},
      EffectProperty{u"BlackPointRed", &LevelsValues::BlackPointRed, Limit{0, 1}},
      EffectProperty{u"WhitePointRed", &LevelsValues::WhitePointRed, Limit{0, 1}},
      EffectProperty{u"GammaRed", &LevelsValues::GammaRed, Limit{0, 10}},
      EffectProperty{u"BlackPointGreen", &LevelsValues::BlackPointGreen, Limit{0, 1}},
      EffectProperty{u"WhitePointGreen", &LevelsValues::WhitePointGreen, Limit{0, 1}},
      EffectProperty{u"GammaGreen", &LevelsValues::GammaGreen, Limit{0, 10}},
      EffectProperty{u"BlackPointBlue", &LevelsValues::BlackPointBlue, Limit{0, 1}},
      EffectProperty{u"WhitePointBlue", &LevelsValues::WhitePointBlue, Limit{0, 1}},
      EffectProperty{u"GammaBlue", &LevelsValues::GammaBlue, Limit{0, 10}}};
};
