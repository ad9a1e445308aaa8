/*
 * Connects one pixel shader to Direct2D: loads it, answers which areas of the inputs a drawing
 * needs and how large the result is, and passes on constants and lookup tables.
 * MapInputRectsToOutputRect remembers the rectangle of input 0, and MapInvalidRect answers with
 * it. SetDrawInfo has to come before SendConstants and SetTable, which return E_FAIL until then.
 */
#include "d2d/effects/ShaderTransform.h"

#include <algorithm>
#include <cmath>

#include "d2d/effects/ShaderFiles.h"

template <class... Others>
HRESULT ShaderTransform<Others...>::LoadShader(ID2D1EffectContext* context) const {
  auto shader = LoadEffectFromFile(GetShaderPath(m_shader.file));
  // S_FALSE passes SUCCEEDED(), so a caller that can't do without the shader has to compare with
  // S_OK.
  if (!shader) return S_FALSE;
  return context->LoadPixelShader(m_shader.id, shader->data(), static_cast<uint32_t>(shader->size()));
}

template <class... Others>
HRESULT ShaderTransform<Others...>::MapOutputRectToInputRects(const D2D1_RECT_L* output, D2D1_RECT_L* inputs,
                                                              uint32_t inputCount) const {
  constexpr float kFarthest = 1 << 20;  // beyond any picture
  if (inputCount != m_shader.inputs) return E_INVALIDARG;
  for (uint32_t i = 0; i < inputCount; ++i) {
    // Part of a pixel counts as a whole one: a reach of 2.3 becomes 3, and an output from 10 to 20
    // asks for 7 to 23. The cap comes before the cast, because a float too large for LONG has no
    // defined conversion.
    const auto reach = static_cast<LONG>(std::ceil(std::min(GetReach(i), kFarthest)));
    inputs[i] = {output->left - reach, output->top - reach, output->right + reach, output->bottom + reach};
  }
  return S_OK;
}

template <class... Others>
HRESULT ShaderTransform<Others...>::MapInputRectsToOutputRect(const D2D1_RECT_L* inputs, const D2D1_RECT_L*,
                                                              uint32_t inputCount, D2D1_RECT_L* output,
                                                              D2D1_RECT_L* opaqueOutput) {
  if (inputCount != m_shader.inputs) return E_INVALIDARG;
  *output = m_inputRect = inputs[0];
  *opaqueOutput = {};
  return S_OK;
}

// Whichever input changed, and wherever, the whole rectangle is drawn again. It is empty until
// MapInputRectsToOutputRect has run.
template <class... Others>
HRESULT ShaderTransform<Others...>::MapInvalidRect(uint32_t, D2D1_RECT_L, D2D1_RECT_L* invalidOutput) const {
  *invalidOutput = m_inputRect;
  return S_OK;
}

template <class... Others>
HRESULT ShaderTransform<Others...>::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  // Kept before anything is sent, since SendConstants works through this member.
  m_drawInfo = platform::ComPtr<ID2D1DrawInfo>::Share(drawInfo);
  HRESULT result = drawInfo->SetPixelShader(m_shader.id, D2D1_PIXEL_OPTIONS_NONE);
  if (SUCCEEDED(result) && !m_constants.empty()) result = SendConstants();
  Here("SetDrawInfo").Succeeded(result);
  return result;
}

template <class... Others>
HRESULT ShaderTransform<Others...>::SendConstants() const {
  if (!m_drawInfo) return E_FAIL;
  return m_drawInfo->SetPixelShaderConstantBuffer(m_constants.data(),
                                                  static_cast<uint32_t>(m_constants.size()));
}

template <class... Others>
HRESULT ShaderTransform<Others...>::SetTable(uint32_t index, ID2D1ResourceTexture* table) const {
  return m_drawInfo ? m_drawInfo->SetResourceTexture(index, table) : E_FAIL;
}

// The bodies are in this file, so other files can link just the instantiations listed here.
// Another set of interfaces needs a line here and an extern one in the header.
template class ShaderTransform<>;
template class ShaderTransform<ID2D1EffectImpl>;
