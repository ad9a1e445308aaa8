// The frame of built-in effects that one shader draws: they bring its text and its constants, and keep their
// properties as fields.
#pragma once

#include <cstring>
#include <string>

#include "platform/ComObject.h"
#include "platform/graphics/Effects.h"

namespace platform {

class ShaderEffect : public ComObject<ID2D1EffectImpl, ID2D1DrawTransform> {
 public:
  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override;
  HRESULT SetGraph(ID2D1TransformGraph*) override { return E_NOTIMPL; }

  uint32_t GetInputCount() const override { return m_inputs; }
  // Unless overridden, a pixel comes from those at its own place, and all that any input covers is drawn.
  HRESULT MapOutputRectToInputRects(const RECT* output, RECT* inputs, uint32_t inputCount) const override;
  HRESULT MapInputRectsToOutputRect(const RECT* inputs, const RECT* opaqueInputs, uint32_t inputCount,
                                    RECT* output, RECT* opaqueOutput) override;
  HRESULT MapInvalidRect(uint32_t inputIndex, RECT invalidInput, RECT* invalidOutput) const override;
  HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) override;

 protected:
  explicit ShaderEffect(uint32_t inputs) : m_inputs(inputs) {}

  // The properties may change it from drawing to drawing.
  virtual std::string GetShader() const = 0;
  // A record of 32-bit values, for the shader's block of constants. Best called when the frames are known.
  template <class Constants>
  HRESULT SetConstants(const Constants& constants) {
    return m_drawInfo->SetPixelShaderConstantBuffer(reinterpret_cast<const BYTE*>(&constants),
                                                    sizeof(constants));
  }
  // A row of floats, which the shader finds behind its inputs.
  HRESULT SetTable(uint32_t index, const std::vector<float>& values);

 private:
  uint32_t m_inputs;
  ComPtr<ID2D1EffectContext> m_context;
  ComPtr<ID2D1DrawInfo> m_drawInfo;
  std::string m_loaded;  // the text that is drawn with
};

// A property that is the field of an effect.
template <auto kField>
inline constexpr D2D1_PROPERTY_BINDING kFieldProperty = [] {
  return []<class Effect, class Value>(Value Effect::*) {
    return D2D1_PROPERTY_BINDING{
        nullptr,
        [](IUnknown* effect, const BYTE* data, uint32_t size) {
          Value& value = static_cast<Effect*>(static_cast<ID2D1EffectImpl*>(effect))->*kField;
          if (size != sizeof(value)) return E_INVALIDARG;
          std::memcpy(&value, data, size);
          return S_OK;
        },
        [](const IUnknown* effect, BYTE* data, uint32_t size, uint32_t*) {
          const Value& value =
              static_cast<const Effect*>(static_cast<const ID2D1EffectImpl*>(effect))->*kField;
          if (size != sizeof(value)) return E_INVALIDARG;
          std::memcpy(data, &value, size);
          return S_OK;
        }};
  }(kField);
}();

// Holds the place of a property that nobody sets.
inline constexpr D2D1_PROPERTY_BINDING kNoProperty = {
    nullptr, [](IUnknown*, const BYTE*, uint32_t) { return E_INVALIDARG; },
    [](const IUnknown*, BYTE*, uint32_t, uint32_t*) { return E_INVALIDARG; }};

template <class Effect>
EffectClass Describe(uint32_t inputs, std::vector<D2D1_PROPERTY_BINDING> properties = {}) {
  return {.properties = std::move(properties), .inputs = inputs, .create = [](IUnknown** effect) {
            *effect = static_cast<ID2D1EffectImpl*>(new Effect);
            return S_OK;
          }};
}

}  // namespace platform
