// Gives a photo the look of a colour table, which the application brings.
#pragma once

#include "d2d/LookupTextures.h"
#include "d2d/effects/CustomEffect.h"
#include "imaging/core/DIBHandle.h"

// A table is an image of 24 or 32 bits that holds a cube of colours. With N levels for each channel it is
// N * N pixels wide and N high: the new colour for red, green and blue stands in column N * blue + red, and
// row `green` from the top. Where it is translucent the old colour shines through.
class IColorLUTProvider {
 public:
  virtual ~IColorLUTProvider() = default;
  // Empty when there is no such table.
  virtual CDIBHandle GetColorLUT(uint32_t colorLUTID) = 0;
};

struct PhotoEffectValues {
  uint32_t ColorLUTID = 0;
};

class CD2DEffectPhotoEffect : public CustomEffect<CD2DEffectPhotoEffect, PhotoEffectValues, ShaderInGraph> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x5DABBA1E, 0x2702, 0x4B76, {0x94, 0x04, 0x1D, 0xE8, 0x48, 0x37, 0xF2, 0xB1}},
      .displayName = u"Color Filter",
      .shader = {u"D2DEffectPhotoEffect.cso",
                 {0x1BCD84D9, 0x7698, 0x42DC, {0xA1, 0xBF, 0xCA, 0x45, 0xA7, 0x13, 0x5B, 0xA2}}},
      .texts = {u"Changes the look and feel of a photograph by applying a color filter"},
      .unit = "D2DEffectPhotoEffect"};
  static constexpr std::tuple kProperties = {EffectProperty{
      u"ColorLUTID", &PhotoEffectValues::ColorLUTID, AnyValue{}, {.displayName = u"Color LUT ID"}}};

  // For all effects of the process; set before the first drawing, and there as long as any draws.
  static void SetLUTProvider(IColorLUTProvider* provider);

  // Succeeds also without the shader; the drawing fails then.
  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  HRESULT SetGraph(ID2D1TransformGraph* graph) override { return graph->SetSingleTransformNode(this); }
  HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) override;

 private:
  HRESULT UpdateLUTResourceTexture();

  ResourceTextureRef m_table;
  D2D1_SIZE_U m_tableSize = {};
};
