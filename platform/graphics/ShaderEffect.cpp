/*
 * Gives effects drawn by one shader their common behaviour. The effect is its own single transform
 * node, so calls about areas and drawing reach the object that holds its properties. Initialize
 * and SetDrawInfo must bring the context and the draw info before PrepareForRender or SetTable can
 * use them.
 */
#include "platform/graphics/ShaderEffect.h"

#include <algorithm>

#include "platform/graphics/Frames.h"

namespace platform {
namespace {

// One id serves every text, so it can't tell which shader is in use; m_loaded does that.
constexpr GUID kShader{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x21, 0x01}};

}  // namespace

HRESULT ShaderEffect::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  m_context = ComPtr<ID2D1EffectContext>::Share(context);
  return graph->SetSingleTransformNode(this);
}

HRESULT ShaderEffect::PrepareForRender(D2D1_CHANGE_TYPE) {
  std::string text = GetShader();
  // The text may follow the properties, so it is built for each drawing, but an unchanged one
  // isn't loaded again.
  if (text == m_loaded) return S_OK;
  HRESULT result = m_context->LoadPixelShader(kShader, reinterpret_cast<const BYTE*>(text.data()),
                                              static_cast<uint32_t>(text.size()));
  if (SUCCEEDED(result)) result = m_drawInfo->SetPixelShader(kShader);
  // Kept only after both calls succeed, so a text that failed is tried again at the next drawing.
  if (SUCCEEDED(result)) m_loaded = std::move(text);
  return result;
}

// An effect that reads neighbouring pixels must override this: to reach 3 pixels away, it needs a
// rectangle 3 larger on each side.
HRESULT ShaderEffect::MapOutputRectToInputRects(const RECT* output, RECT* inputs, uint32_t inputCount) const {
  std::fill_n(inputs, inputCount, *output);
  return S_OK;
}

HRESULT ShaderEffect::MapInputRectsToOutputRect(const RECT* inputs, const RECT*, uint32_t inputCount,
                                                RECT* output, RECT* opaqueOutput) {
  *output = *opaqueOutput = {};
  // Inputs 0, 0, 10, 10 and 5, 5, 20, 20 give 0, 0, 20, 20. The opaque part stays empty, so no
  // pixel is promised to be opaque.
  for (uint32_t i = 0; i < inputCount; ++i) *output = Joined(*output, inputs[i]);
  return S_OK;
}

HRESULT ShaderEffect::MapInvalidRect(uint32_t, RECT invalidInput, RECT* invalidOutput) const {
  *invalidOutput = invalidInput;
  return S_OK;
}

HRESULT ShaderEffect::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  m_drawInfo = ComPtr<ID2D1DrawInfo>::Share(drawInfo);
  return S_OK;
}

HRESULT ShaderEffect::SetTable(uint32_t index, const std::vector<float>& values) {
  // The table is a single row, so its length in bytes is both the stride and the size of all data:
  // 256 values make 256 x 1 texels and 1024 bytes.
  const uint32_t size[] = {static_cast<uint32_t>(values.size()), 1}, bytes = size[0] * sizeof(float);
  const D2D1_RESOURCE_TEXTURE_PROPERTIES properties = {.extents = size,
                                                       .dimensions = 2,
                                                       .bufferPrecision = D2D1_BUFFER_PRECISION_32BPC_FLOAT,
                                                       .channelDepth = 1};
  ComPtr<ID2D1ResourceTexture> table;
  HRESULT result = m_context->CreateResourceTexture(
      nullptr, &properties, reinterpret_cast<const BYTE*>(values.data()), &bytes, bytes, table.Put());
  // Tables are numbered behind the inputs: with one input, table 0 is number 1, and the shader
  // reads it as Table(1, place).
  return SUCCEEDED(result) ? m_drawInfo->SetResourceTexture(m_inputs + index, table.Get()) : result;
}

}  // namespace platform
