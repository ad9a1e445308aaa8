/*
 * Computes the four constants of the noise removal shader and sends them. The setters only store
 * their values, so the constants are worked out in SetDrawInfo, before the base class takes the
 * draw info.
 */
#include "d2d/effects/DenoiseNLM.h"

#include "d2d/effects/ShaderFiles.h"

CD2DTransformDenoiseNLM::CD2DTransformDenoiseNLM(ID2D1EffectContext* context)
    : ShaderTransform("D2DTransformDenoiseNLM",
                      {u"D2DTransformDenoiseNLM.cso",
                       {0x2EEF6C4B, 0x1B60, 0x4117, {0x85, 0x0C, 0x22, 0xBD, 0xDD, 0xE5, 0x47, 0x0E}}}) {
  BindConstants(m_constants);
  Here("CD2DTransformDenoiseNLM")
      .Succeeded(LoadPixelShaderFromCustomEffectsFolder(context, GetShader().id, GetShader().file));
}

HRESULT CD2DTransformDenoiseNLM::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  UpdateConstantBuffer();
  return ShaderTransform::SetDrawInfo(drawInfo);
}

HRESULT CD2DTransformDenoiseNLM::UpdateConstantBuffer() {
  // How strictly neighbours are compared: the less, the more noise there may be.
  auto factor = [](float amount) {
    // The addend keeps the width above zero: an amount of 0 gives a factor of about 5e8 instead of
    // a division by zero, and an amount of 1 gives about 9.8.
    const float width = amount * 0.37f + 0.001f;
    return 1 / (2 * (width * width * width));
  };
  m_constants = {m_parameter0, m_parameter1, factor(m_lumaAmount), factor(m_colorAmount)};
  return SendConstants();
}
