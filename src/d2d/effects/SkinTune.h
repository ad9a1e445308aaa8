// Makes skin smoother and brighter, and leaves other colours alone.
#pragma once

#include "d2d/LookupTextures.h"
#include "d2d/effects/CustomEffect.h"

// Smoothing and Glow scale the entries of the colour table, while Radius and ImageSize together
// give the widths of the blur and the smoothing in the graph.
struct SkinTuneValues {
  float Smoothing = 0, Glow = 0;
  float Radius = 0.003f;  // of half the diagonal
  // Only the length of the diagonal matters, so width and height may be swapped.
  D2D1_VECTOR_2F ImageSize = {1000, 1000};
};

// The shader is the last step of a graph that the effect builds itself, hence ShaderInGraph and
// the three overrides.
class CD2DEffectSkinTune : public CustomEffect<CD2DEffectSkinTune, SkinTuneValues, ShaderInGraph> {
 public:
  // The 2 after the shader's id counts what the shader reads: the source and the smoothed copy
  // from SetGraph.
  static constexpr EffectInfo kInfo = {
      .id = {0x7A6B1899, 0xAD1C, 0x46AC, {0x8B, 0x01, 0xC2, 0xDB, 0x29, 0xFF, 0x02, 0xC6}},
      .displayName = u"Skin Tune",
      .shader = {u"D2DEffectSkinTune.cso",
                 {0x45D0075B, 0x5671, 0x414F, {0x93, 0xBA, 0xCC, 0xEE, 0xE9, 0x1A, 0x91, 0x81}},
                 2},
      .texts = {u"Makes skintones smoother and brighter"},
      .unit = "D2DEffectSkinTune"};
  static constexpr std::tuple kProperties = {
      EffectProperty{
          u"Smoothing", &SkinTuneValues::Smoothing, Limit{0, 1}, {u"Smoothing", u"0.0", u"1.0", u"0.0"}},
      EffectProperty{u"Glow", &SkinTuneValues::Glow, Limit{0, 1}, {u"Glow", u"0.0", u"1.0", u"0.0"}},
      EffectProperty{u"Radius", &SkinTuneValues::Radius, Limit{0, 1}, {u"Radius", u"0.0", u"1.0", u"0.01"}},
      EffectProperty{u"ImageSize", &SkinTuneValues::ImageSize, AnyValue{}, kImageSizeTexts}};

  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  HRESULT SetGraph(ID2D1TransformGraph* graph) override;
  // Also rebuilds the table from the current values, before it is bound.
  HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) override;

 private:
  // A cube of colours: how much of each is smoothed, and how much it glows.
  HRESULT UpdateLUTResourceTexture();

  // Held between calls, so that a later SetDrawInfo can update the texture that is already there.
  ResourceTextureRef m_table;
};
