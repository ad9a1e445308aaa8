// Darkens a photo towards its corners, or lightens it.
#pragma once

#include "d2d/effects/RippleTexts.h"

// Strength carries a sign, which decides between darkening and lightening.
struct VignetteValues {
  float Strength = 0, Distance = 0, Shape = 0;
};

class CD2DEffectVignette : public CustomEffect<CD2DEffectVignette, VignetteValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x472D12F6, 0xBBE2, 0x41DD, {0x97, 0xFE, 0xE7, 0xA3, 0xAA, 0xC5, 0x98, 0x28}},
      .displayName = u"Vignette",
      .shader = {u"D2DEffectVignette.cso",
                 {0x2884AB21, 0xB605, 0x4A85, {0xB9, 0x26, 0x82, 0x5E, 0x2E, 0xF8, 0x2E, 0x41}}},
      .texts = RippleTexts::kEffect};
  // The ranges differ: Strength and Distance run from -1 to 1, Shape from 0 to 2. A Shape below 0
  // is therefore outside its limits, where the other two still have half their range.
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Strength", &VignetteValues::Strength, Limit{-1, 1}},
      EffectProperty{u"Distance", &VignetteValues::Distance, Limit{-1, 1, 0.7f}},
      EffectProperty{u"Shape", &VignetteValues::Shape, Limit{0, 2, 1, 0.5f}}};
};
