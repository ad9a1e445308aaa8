/*
 * Turns the offsets of temperature and tint into a factor for each channel, and sends these to the
 * shader. Initialize fails without the shader's file.
 */
#include "d2d/effects/WhiteBalance.h"

#include "d2d/effects/ShaderFiles.h"
#include "develop/color/WhiteBalanceTintTemp.h"

HRESULT CD2DEffectWhiteBalance::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  HRESULT loaded = LoadPixelShaderFromCustomEffectsFolder(context, GetShader().id, GetShader().file);
  if (!Here("Initialize").Succeeded(loaded)) return loaded;
  return graph->SetSingleTransformNode(this);
}

HRESULT CD2DEffectWhiteBalance::UpdateChannelFactors() {
  CWhiteBalanceTintTemp::GetChannelFactors(GetTemperatureOffset(), GetTintOffset(), m_factors.x, m_factors.y,
                                           m_factors.z);
  // The constants are bound to m_factors itself, so the factors have to be written before this.
  return SendConstants();
}
