// Takes the noise of a sensor out of a photo, coarse noise on smaller copies and fine noise at full size.
#pragma once

#include "d2d/effects/CustomEffect.h"

struct DenoiseValues {
  float LumaAmount = 0, ColorAmount = 0;
  D2D1_VECTOR_2F ImageSize = {1000, 1000};
  float Scale = 1;  // of the picture that is drawn, to the whole photo
};

class CD2DEffectDenoise : public CustomEffect<CD2DEffectDenoise, DenoiseValues, GraphEffect> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x086D72F6, 0xC9E7, 0x4527, {0x83, 0x36, 0x01, 0xEE, 0x89, 0x1E, 0xA5, 0x30}},
      .displayName = u"Denoise",
      .texts = {u"Removes digital sensor noise from a photo"},
      .unit = "D2DEffectDenoise"};
  static constexpr std::tuple kProperties = {
      EffectProperty{
          u"LumaAmount", &DenoiseValues::LumaAmount, Limit{0, 1}, {u"Luma Amount", u"0.0", u"1.0", u"0.5"}},
      EffectProperty{u"ColorAmount",
                     &DenoiseValues::ColorAmount,
                     Limit{0, 1},
                     {u"Color Amount", u"0.0", u"1.0", u"0.5"}},
      EffectProperty{u"ImageSize", &DenoiseValues::ImageSize, AnyValue{}, kImageSizeTexts},
      EffectProperty{u"Scale", &DenoiseValues::Scale, Limit{0, 1}, {u"Scale", u"0.0", u"1.0", u"1.0"}}};

  HRESULT SetLumaAmount(float amount) { return Set<0>(amount); }
  float GetLumaAmount() const { return GetValues().LumaAmount; }
  HRESULT SetColorAmount(float amount) { return Set<1>(amount); }
  float GetColorAmount() const { return GetValues().ColorAmount; }
  HRESULT SetImageSize(const D2D1_VECTOR_2F& size) { return Set<2>(size); }
  D2D1_VECTOR_2F GetImageSize() const { return GetValues().ImageSize; }
  HRESULT SetScale(float scale) { return Set<3>(scale); }
  float GetScale() const { return GetValues().Scale; }

  HRESULT SetGraph(ID2D1TransformGraph* graph) override;
};
