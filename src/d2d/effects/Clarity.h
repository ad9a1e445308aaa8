// Raises or softens the contrast of details in middle tones, and can add a glow and soft light.
#pragma once

#include "d2d/effects/CustomEffect.h"

struct ClarityValues {
  float Clarity = 0, Orton = 0, SoftLight = 0, TonalWidth = 0.5f;
  BOOL EnhancedEdgeProcessing = TRUE;  // without it the comparison is with a plain blur, and edges get halos
  float Radius = 0.01f;                // of half the diagonal
  D2D1_VECTOR_2F ImageSize = {1000, 1000};
};

class CD2DEffectClarity : public CustomEffect<CD2DEffectClarity, ClarityValues, ShaderInGraph> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x37FF32FE, 0x921C, 0x42E0, {0xA6, 0x69, 0x55, 0xB9, 0xE5, 0xD1, 0x75, 0xDC}},
      .displayName = u"Clarity",
      .shader = {u"D2DEffectClarity.cso",
                 {0xB82C864B, 0x778D, 0x4C98, {0xB9, 0x4E, 0xC6, 0xB6, 0x43, 0x5A, 0xD7, 0x9E}},
                 2},
      .texts = {u"Adds clarity and softness effects"},
      .unit = "D2DEffectClarity"};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Clarity", &ClarityValues::Clarity, Limit{-1, 1}, {u"Clarity", u"-1.0", u"1.0"}},
      EffectProperty{u"Orton", &ClarityValues::Orton, Limit{0, 1}, {u"Orton", u"0.0", u"1.0"}},
      EffectProperty{u"SoftLight", &ClarityValues::SoftLight, Limit{0, 1}, {u"Soft Light", u"0.0", u"1.0"}},
      EffectProperty{
          u"TonalWidth", &ClarityValues::TonalWidth, Limit{0, 1}, {u"Tonal Width", u"0.0", u"1.0"}},
      EffectProperty{u"EnhancedEdgeProcessing",
                     &ClarityValues::EnhancedEdgeProcessing,
                     AnyValue{},
                     {.displayName = u"Enhanced Edge Processing", .initial = u"true"}},
      EffectProperty{u"Radius", &ClarityValues::Radius, Limit{0, 1}, {u"Radius", u"0.0", u"1.0"}},
      EffectProperty{u"ImageSize", &ClarityValues::ImageSize, AnyValue{}, kImageSizeTexts}};

  CD2DEffectClarity() { BindConstants(m_constants); }
  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  HRESULT SetGraph(ID2D1TransformGraph* graph) override;
  HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) override;
  HRESULT UpdateConstantBuffer();

 private:
  D2D1_VECTOR_4F m_constants = {};
};
