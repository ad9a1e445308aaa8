// Turns day into night, as a curve tells for each brightness.
#pragma once

#include "d2d/LookupTextures.h"
#include "d2d/effects/CustomEffect.h"

struct LowLightValues {
  using Table = std::array<float, 256>;

  D2D1_VECTOR_3F XYZ_sw = {};               // the white that eyes see by night
  float Brightness = 0.5f, LeastX = 0.01f;  // fixed; the shader's constants end here
  Table Curve = {};
};

// Its second input stands for the table of the curve, which the effect makes itself. It is never read.
class CD2DEffectLowLight : public CustomEffect<CD2DEffectLowLight, LowLightValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x736A71FC, 0xEB90, 0x4E19, {0x95, 0x88, 0xD3, 0xC4, 0x94, 0xF3, 0xF4, 0xE0}},
      .displayName = u"LowLight",
      .shader = {u"D2DEffectLowLight.cso",
                 {0x38ECAD8E, 0x5932, 0x42C5, {0xBD, 0x7E, 0xFA, 0x74, 0xC8, 0x8E, 0xE4, 0x61}}},
      .texts = {u"Makes image day or night depending on the curve", u"Stylize", u"Microsoft Corporation"},
      .inputs = {u"Source", u"LowLightLUT"},
      .unit = "D2DEffectLowLight"};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"XYZ_sw", &LowLightValues::XYZ_sw, AnyValue{}, {.displayName = u"ScotopicWhite"}},
      EffectProperty{u"curve", &LowLightValues::Curve, AnyValue{}, {.displayName = u"Curve"}}};

  CD2DEffectLowLight();

  HRESULT SetScotopicWhite(const D2D1_VECTOR_3F& xyz) { return Set<0>(xyz); }
  D2D1_VECTOR_3F GetScotopicWhite() const { return GetValues().XYZ_sw; }
  // 256 floats, as bytes.
  HRESULT SetCurve(const uint8_t* data, uint32_t size);
  HRESULT GetCurve(uint8_t* data, uint32_t size, uint32_t* actualSize) const;

  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override;

 private:
  HRESULT UpdateLUT();

  ResourceTextureRef m_table;
};
