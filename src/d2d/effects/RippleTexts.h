// The oldest effects are still described in the words of the ripple that they were made after. Whoever lists
// effects by these texts finds them unchanged.
#pragma once

#include "d2d/effects/CustomEffect.h"

struct RippleTexts {
  static constexpr EffectTexts kEffect = {u"Adds a ripple effect that can be animated", u"Stylize",
                                          u"Microsoft Corporation"};
  static constexpr PropertyTexts kRange = {.min = u"0.0", .max = u"1000.0", .initial = u"0.0"};
  static constexpr PropertyTexts kFrequency = {u"Frequency", u"0.0", u"1000.0", u"0.0"};
  static constexpr PropertyTexts kPhase = {u"Phase", u"-100.0", u"100.0", u"0.0"};
  static constexpr PropertyTexts kAmplitude = {u"Amplitude", u"0.0001", u"1000.0", u"0.0"};
  static constexpr PropertyTexts kSpread = {u"Spread", u"0.0001", u"1000.0", u"0.0"};
};
