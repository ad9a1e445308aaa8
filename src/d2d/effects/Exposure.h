// Makes a photo as much brighter as twice the light would with each whole step, and changes its contrast.
#pragma once

#include "d2d/effects/RippleTexts.h"

struct ExposureValues {
  float Exposure = 0, Contrast = 0;
};

class CD2DEffectExposure : public CustomEffect<CD2DEffectExposure, ExposureValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0xA32255E0, 0x3E16, 0x4E7A, {0x9F, 0xF4, 0x4C, 0xC4, 0x30, 0x2E, 0x3F, 0xC6}},
      .displayName = u"Exposure",
      .shader = {u"D2DEffectExposure.cso",
                 {0xFA375F36, 0xE814, 0x4CED, {0x91, 0x08, 0x55, 0xC3, 0xB2, 0xC3, 0x43, 0x89}}},
      .texts = RippleTexts::kEffect};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Exposure", &ExposureValues::Exposure, Limit{-2, 2}},
      EffectProperty{u"Contrast", &ExposureValues::Contrast, Limit{-1, 1}}};
};
