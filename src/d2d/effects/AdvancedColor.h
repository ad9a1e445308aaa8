// Changes hue, saturation and lightness in eight bands of the hue circle, each on its own.
#pragma once

#include "d2d/LookupTextures.h"
#include "d2d/effects/RippleTexts.h"

struct AdvancedColorValues {
  static constexpr size_t kBands = 8;

  float Vibrance = 0;  // the only one that the shader gets as it is
  float Hue[kBands] = {}, Saturation[kBands] = {}, Lightness[kBands] = {};
};

class CD2DEffectAdvancedColor : public CustomEffect<CD2DEffectAdvancedColor, AdvancedColorValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x394DBCA0, 0xF732, 0x466C, {0x94, 0x51, 0xA7, 0xD4, 0x34, 0x49, 0x32, 0xF7}},
      .displayName = u"AdvancedColor",
      .shader = {u"D2DEffectAdvancedColor.cso",
                 {0x220211C1, 0xFA75, 0x4BD1, {0x9B, 0x13, 0xF3, 0x02, 0x4B, 0x48, 0xA0, 0x3E}}},
      .texts = RippleTexts::kEffect,
      .inputs = {u"Source", u"SaturationStrengthLUT"},
      .unit = "D2DEffectAdvancedColor"};
  static constexpr auto kProperties = std::tuple_cat(
      std::tuple{EffectProperty{u"Vibrance", &AdvancedColorValues::Vibrance, Limit{-1, 1}}},
      PropertyOfEach({u"Hue_0", u"Hue_1", u"Hue_2", u"Hue_3", u"Hue_4", u"Hue_5", u"Hue_6", u"Hue_7"},
                     &AdvancedColorValues::Hue),
      PropertyOfEach({u"Saturation_0", u"Saturation_1", u"Saturation_2", u"Saturation_3", u"Saturation_4",
                      u"Saturation_5", u"Saturation_6", u"Saturation_7"},
                     &AdvancedColorValues::Saturation),
      PropertyOfEach({u"Lightness_0", u"Lightness_1", u"Lightness_2", u"Lightness_3", u"Lightness_4",
                      u"Lightness_5", u"Lightness_6", u"Lightness_7"},
                     &AdvancedColorValues::Lightness));

  CD2DEffectAdvancedColor() { BindConstants(GetValues().Vibrance); }
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override;

 private:
  enum Channel { kSaturation, kLightness, kHue };
  using Curve = std::array<float, 256>;

  // How far a channel is moved at each hue: 128 for not at all, less for upwards.
  Curve BuildAdjustmentCurve(Channel channel) const;
  // The three curves as rows, in which ½ changes nothing.
  HRESULT UpdateLUTResourceTexture();

  ResourceTextureRef m_table;
};
