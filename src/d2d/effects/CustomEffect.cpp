#include "d2d/effects/CustomEffect.h"

#include "d2d/Direct2DUtils.h"
#include "d2d/effects/ShaderFiles.h"

HRESULT SingleShaderEffect::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  m_context = platform::ComPtr<ID2D1EffectContext>::Share(context);
  HRESULT loaded = LoadShader(context);
  return loaded == S_OK ? graph->SetSingleTransformNode(this) : loaded;
}

HRESULT ShaderInGraph::InitializeWith(std::initializer_list<RegisterEffect> others,
                                      ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  GraphBuilding::Initialize(context, graph);
  CD2DFactoryHandle factory = GetD2DFactory();
  HRESULT result = LoadPixelShaderFromCustomEffectsFolder(context, GetShader().id, GetShader().file);
  for (RegisterEffect registerEffect : others)
    if (SUCCEEDED(result)) result = factory ? registerEffect(factory->factory.Get()) : E_FAIL;
  Here("Initialize").Succeeded(result);
  return result;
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
  xml += Property(u"Author", u"string", info.texts.author);
  xml += Property(u"Category", u"string", info.texts.category);
  xml += Property(u"Description", u"string", info.texts.description);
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
