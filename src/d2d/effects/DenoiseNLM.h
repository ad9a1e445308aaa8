// One pass of noise removal: each pixel becomes the mean of those around it whose own neighbours look alike.
#pragma once

#include "d2d/effects/ShaderTransform.h"

class CD2DTransformDenoiseNLM : public ShaderTransform<> {
 public:
  explicit CD2DTransformDenoiseNLM(ID2D1EffectContext* context);

  // All of these count when the transform is put into a graph.
  void SetLumaAmount(float amount) { m_lumaAmount = amount; }
  float GetLumaAmount() const { return m_lumaAmount; }
  void SetColorAmount(float amount) { m_colorAmount = amount; }
  float GetColorAmount() const { return m_colorAmount; }
  void SetShaderParameter0(float value) { m_parameter0 = value; }  // how much differences count
  float GetShaderParameter0() const { return m_parameter0; }
  void SetShaderParameter1(float value) { m_parameter1 = value; }  // the mean's share of the result
  float GetShaderParameter1() const { return m_parameter1; }

  HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) override;

 protected:
  float GetReach(uint32_t) const override { return 2; }

 private:
  HRESULT UpdateConstantBuffer();

  float m_lumaAmount = 0, m_colorAmount = 0, m_parameter0 = 0.5f, m_parameter1 = 1;
  D2D1_VECTOR_4F m_constants = {};
};
