// Takes the haze of the air out of a photo.
#pragma once

#include "d2d/effects/CustomEffect.h"

struct DehazeValues {
  float Amount = 0;  // the only one that the shader gets
  D2D1_VECTOR_2F ImageSize = {1000, 1000};
  uint32_t QualityLevel = 2;  // how many levels look how far
};

class CD2DEffectDehaze : public CustomEffect<CD2DEffectDehaze, DehazeValues, ShaderInGraph> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x53951A62, 0xD74D, 0x4365, {0xA9, 0x8D, 0xD7, 0x1F, 0xAB, 0xD4, 0x5D, 0x3C}},
      .displayName = u"Dehaze",
      .shader = {u"D2DEffectDehaze.cso",
                 {0xC28E2D01, 0x4C28, 0x41A6, {0xBD, 0xBA, 0xF5, 0xEE, 0x72, 0xA2, 0xB3, 0xF6}},
                 3},
      .texts = {u"Compensates for atmospheric haze"},
      .unit = "D2DEffectDehaze"};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Amount", &DehazeValues::Amount, Limit{0, 1}, {u"Amount", u"0.0", u"1.0", u"0.0"}},
      EffectProperty{u"ImageSize", &DehazeValues::ImageSize, AnyValue{}, kImageSizeTexts},
      EffectProperty{
          u"QualityLevel", &DehazeValues::QualityLevel, AnyValue{}, {u"Quality Level", u"1", nullptr, u"2"}}};

  CD2DEffectDehaze() { BindConstants(GetValues().Amount); }

  HRESULT SetAmount(float amount) { return Set<0>(amount); }
  float GetAmount() const { return GetValues().Amount; }
  HRESULT SetImageSize(const D2D1_VECTOR_2F& size) { return Set<1>(size); }
  D2D1_VECTOR_2F GetImageSize() const { return GetValues().ImageSize; }
  HRESULT SetQualityLevel(uint32_t level) { return Set<2>(level); }
  uint32_t GetQualityLevel() const { return GetValues().QualityLevel; }

  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  HRESULT SetGraph(ID2D1TransformGraph* graph) override;
};
