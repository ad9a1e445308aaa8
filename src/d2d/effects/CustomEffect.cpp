#include "d2d/effects/CustomEffect.h"

#include <algorithm>

#include "d2d/effects/ShaderFiles.h"

HRESULT SingleShaderEffect::LoadShader(ID2D1EffectContext* context) {
  auto shader = LoadEffectFromFile(GetShaderPath(m_info.shaderFile));
  if (!shader) return S_FALSE;
  return context->LoadPixelShader(m_info.shaderId, shader->data(), static_cast<uint32_t>(shader->size()));
}

HRESULT SingleShaderEffect::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  HRESULT loaded = LoadShader(context);
  return loaded == S_OK ? graph->SetSingleTransformNode(this) : loaded;
}

HRESULT SingleShaderEffect::PrepareForRender(D2D1_CHANGE_TYPE) {
  if (!m_drawInfo) return E_FAIL;
  return m_drawInfo->SetPixelShaderConstantBuffer(m_constants.data(),
                                                  static_cast<uint32_t>(m_constants.size()));
}

HRESULT SingleShaderEffect::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  m_drawInfo = platform::ComPtr<ID2D1DrawInfo>::Share(drawInfo);
  return drawInfo->SetPixelShader(m_info.shaderId, D2D1_PIXEL_OPTIONS_NONE);
}

uint32_t SingleShaderEffect::GetInputCount() const {
  return static_cast<uint32_t>(
      std::ranges::count_if(m_info.inputs, [](auto* name) { return name != nullptr; }));
}

HRESULT SingleShaderEffect::MapOutputRectToInputRects(const D2D1_RECT_L* output, D2D1_RECT_L* inputs,
                                                      uint32_t inputCount) const {
  if (inputCount != GetInputCount()) return E_INVALIDARG;
  std::fill_n(inputs, inputCount, *output);
  return S_OK;
}

HRESULT SingleShaderEffect::MapInputRectsToOutputRect(const D2D1_RECT_L* inputs, const D2D1_RECT_L*,
                                                      uint32_t inputCount, D2D1_RECT_L* output,
                                                      D2D1_RECT_L* opaqueOutput) {
  if (inputCount != GetInputCount()) return E_INVALIDARG;
  if (!std::all_of(inputs, inputs + inputCount, [&](auto& rect) { return rect == inputs[0]; }))
    return E_INVALIDARG;
  *output = m_inputRect = inputs[0];
  *opaqueOutput = {};
  return S_OK;
}

HRESULT SingleShaderEffect::MapInvalidRect(uint32_t, D2D1_RECT_L, D2D1_RECT_L* invalidOutput) const {
  *invalidOutput = m_inputRect;
  return S_OK;
}

namespace {

std::u16string Property(std::u16string_view name, std::u16string_view type, const char16_t* value) {
  std::u16string text = u"<Property name='";
  text.append(name).append(u"' type='").append(type).append(u"' value='").append(value).append(u"'/>");
  return text;
}

}  // namespace

std::u16string DescribeEffect(const EffectInfo& info, const std::u16string& properties) {
  std::u16string xml = u"<?xml version='1.0'?><Effect>";
  xml += Property(u"DisplayName", u"string", info.displayName);
  xml += Property(u"Author", u"string", info.author);
  xml += Property(u"Category", u"string", info.category);
  xml += Property(u"Description", u"string", info.description);
  xml += u"<Inputs>";
  for (const char16_t* input : info.inputs)
    if (input) xml.append(u"<Input name='").append(input).append(u"'/>");
  return xml + u"</Inputs>" + properties + u"</Effect>";
}

std::u16string DescribeProperty(const char16_t* name, const char16_t* type, const PropertyTexts& texts) {
  std::u16string xml = u"<Property name='";
  xml.append(name).append(u"' type='").append(type).append(u"'>");
  xml += Property(u"DisplayName", u"string", texts.displayName ? texts.displayName : name);
  if (texts.min) xml += Property(u"Min", type, texts.min);
  if (texts.max) xml += Property(u"Max", type, texts.max);
  if (texts.initial) xml += Property(u"Default", type, texts.initial);
  return xml + u"</Property>";
}
