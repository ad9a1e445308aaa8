// Brightens what is dark around it, and darkens what is bright: as if more light had fallen there.
#pragma once

#include "d2d/LookupTextures.h"
#include "d2d/effects/CustomEffect.h"

struct LCEValues {
  float Brightening = 0, Darkening = 0;
  float EqualizerValue[5] = {};  // kept for callers; they change nothing
  D2D1_VECTOR_2F ImageSize = {1000, 1000};
};

class CD2DEffectLCE : public CustomEffect<CD2DEffectLCE, LCEValues, ShaderInGraph> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0xD94E824E, 0x3608, 0x4B21, {0xAA, 0x22, 0xB6, 0x40, 0xA3, 0x11, 0x9D, 0xA5}},
      .displayName = u"LCE",
      .shader = {u"D2DEffectLCE.cso",
                 {0x1B30E2E3, 0xFEB2, 0x483A, {0x8D, 0xC0, 0x09, 0xC7, 0x63, 0xB0, 0x0C, 0x9B}},
                 2},
      .texts = {u"Adds a lighting correction"},
      .unit = "D2DEffectLCE"};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Brightening", &LCEValues::Brightening, Limit{0, 1}, {u"Brightening", u"0.0", u"1.0"}},
      EffectProperty{u"Darkening", &LCEValues::Darkening, Limit{0, 1}, {u"Darkening", u"0.0", u"1.0"}},
      EffectProperty{
          u"EqualizerValue0", &LCEValues::EqualizerValue, Limit{-1, 1}, {u"EQ 1", u"-1.0", u"1.0"}, 0},
      EffectProperty{
          u"EqualizerValue1", &LCEValues::EqualizerValue, Limit{-1, 1}, {u"EQ 2", u"-1.0", u"1.0"}, 1},
      EffectProperty{
          u"EqualizerValue2", &LCEValues::EqualizerValue, Limit{-1, 1}, {u"EQ 3", u"-1.0", u"1.0"}, 2},
      EffectProperty{
          u"EqualizerValue3", &LCEValues::EqualizerValue, Limit{-1, 1}, {u"EQ 4", u"-1.0", u"1.0"}, 3},
      EffectProperty{
          u"EqualizerValue4", &LCEValues::EqualizerValue, Limit{-1, 1}, {u"EQ 5", u"-1.0", u"1.0"}, 4},
      EffectProperty{u"ImageSize", &LCEValues::ImageSize, AnyValue{}, kImageSizeTexts}};

  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override;
  HRESULT SetGraph(ID2D1TransformGraph* graph) override;

 private:
  // The new tones: columns by the tone that is there, rows by the brightness around it.
  HRESULT UpdateLUTResourceTexture();

  ResourceTextureRef m_table;
};
