// What one shader draws: an effect itself, or a step in an effect's graph. The picture is as large as input
// 0.
#pragma once

#include <span>

#include "d2d/effects/EffectPlace.h"
#include "platform/ComObject.h"
#include "platform/graphics/CustomEffects.h"

struct ShaderInfo {
  const char16_t* file;
  GUID id;
  uint32_t inputs = 1;  // that it reads
};

// `Others` are the object's interfaces besides: none, or that of an effect.
template <class... Others>
class ShaderTransform : public platform::ComObject<Others..., ID2D1DrawTransform> {
 public:
  uint32_t GetInputCount() const override { return m_shader.inputs; }
  HRESULT MapOutputRectToInputRects(const D2D1_RECT_L* output, D2D1_RECT_L* inputs,
                                    uint32_t inputCount) const override;
  HRESULT MapInputRectsToOutputRect(const D2D1_RECT_L* inputs, const D2D1_RECT_L* opaqueInputs,
                                    uint32_t inputCount, D2D1_RECT_L* output,
                                    D2D1_RECT_L* opaqueOutput) override;
  HRESULT MapInvalidRect(uint32_t inputIndex, D2D1_RECT_L invalidInput,
                         D2D1_RECT_L* invalidOutput) const override;
  // Keeps it, and gives it the shader and the constants.
  HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) override;

 protected:
  // Failures are reported under the unit's name, unless there is none.
  ShaderTransform(const char* unit, const ShaderInfo& shader) : m_unit(unit), m_shader(shader) {}

  EffectPlace Here(const char* operation) const { return {m_unit, operation}; }
  const ShaderInfo& GetShader() const { return m_shader; }
  void SetShader(const ShaderInfo& shader) { m_shader = shader; }
  // S_FALSE when there is no such file.
  HRESULT LoadShader(ID2D1EffectContext* context) const;

  // The shader gets what stands there whenever constants are sent, so it has to stay.
  template <class Record>
  void BindConstants(const Record& constants, size_t size = sizeof(Record)) {
    m_constants = {reinterpret_cast<const uint8_t*>(&constants), size};
  }
  // Both fail as long as there is nothing to draw with.
  HRESULT SendConstants() const;
  HRESULT SetTable(uint32_t index, ID2D1ResourceTexture* table) const;

  // How many pixels around the one that is drawn the shader reads of an input.
  virtual float GetReach(uint32_t) const { return 0; }

 private:
  const char* m_unit;
  ShaderInfo m_shader;
  std::span<const uint8_t> m_constants;
  platform::ComPtr<ID2D1DrawInfo> m_drawInfo;
  D2D1_RECT_L m_inputRect = {};
};

extern template class ShaderTransform<>;
extern template class ShaderTransform<ID2D1EffectImpl>;
