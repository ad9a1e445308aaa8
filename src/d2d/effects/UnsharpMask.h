// Sharpens a photo by what distinguishes it from a blurred copy, which the effect makes itself: its second
// input is never read.
#pragma once

#include "d2d/effects/RippleTexts.h"

struct UnsharpMaskValues {
  float Strength = 0, Radius = 0, Threshold = 0, Detail = 0;
};

class CD2DEffectUnsharpMask : public CustomEffect<CD2DEffectUnsharpMask, UnsharpMaskValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x23D79E58, 0x83AB, 0x427A, {0x42, 0x7A, 0x80, 0x31, 0x65, 0x18, 0x74, 0xE2}},
      .displayName = u"UnsharpMask",
      .shader = {u"D2DEffectUnsharpMask.cso",
                 {0x1ACEC710, 0x6B51, 0x492F, {0x9F, 0x31, 0x57, 0x59, 0x0F, 0x9A, 0xC5, 0x4A}},
                 2},
      .texts = RippleTexts::kEffect,
      .inputs = {u"Source", u"Blurred"}};
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Strength", &UnsharpMaskValues::Strength, Limit{-1, 1}},
      EffectProperty{u"Radius", &UnsharpMaskValues::Radius, Limit{0, 1000}},
      EffectProperty{u"Threshold", &UnsharpMaskValues::Threshold, Limit{0, 1}},
      EffectProperty{u"Detail", &UnsharpMaskValues::Detail, Limit{0, 100}}};

  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) override;
  // Refuses inputs that differ: the blurred copy is as large as the photo.
  HRESULT MapInputRectsToOutputRect(const D2D1_RECT_L* inputs, const D2D1_RECT_L* opaqueInputs,
                                    uint32_t inputCount, D2D1_RECT_L* output,
                                    D2D1_RECT_L* opaqueOutput) override;
  void OnSet(float UnsharpMaskValues::*value, float given);

 private:
  platform::ComPtr<ID2D1Effect> m_blur;
};
