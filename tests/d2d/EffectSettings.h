// An effect with its settings, as callers set them.
#pragma once

#include <array>
#include <cstring>

#include "filters/framework/ImageFilter.h"
#include "tests/d2d/DrawingTest.h"

// The bytes of a property: plain numbers are floats, 1u is a switch or a count.
struct EffectValue {
  // An empty {} in a list is thus the float 0 with its four bytes, not a value without bytes.
  EffectValue() : EffectValue(0.0) {}
  // A float comes here too, by promotion to double, and gets back unchanged.
  EffectValue(double value) : EffectValue(static_cast<float>(value), 0) {}
  EffectValue(int value) : EffectValue(static_cast<float>(value), 0) {}
  EffectValue(uint32_t value) : EffectValue(value, 0) {}
  EffectValue(D2D1_VECTOR_2F value) : EffectValue(value, 0) {}
  EffectValue(D2D1_VECTOR_3F value) : EffectValue(value, 0) {}
  template <size_t kCount>
  EffectValue(const std::array<float, kCount>& value) : EffectValue(value, 0) {}

  std::vector<BYTE> bytes;

 private:
  // The unused int keeps this template apart from the public constructors, which pass a 0 for it.
  // Bytes are copied as they lie, so Value must be trivially copyable.
  template <class Value>
  EffectValue(const Value& value, int) : bytes(sizeof(value)) {
    std::memcpy(bytes.data(), &value, sizeof(value));
  }
};

struct EffectSettings {
  HRESULT (*registerEffect)(ID2D1Factory1* factory);
  GUID id;
  std::vector<EffectValue> values;  // in their order

  template <class Effect>
  static EffectSettings Of(std::vector<EffectValue> values = {}) {
    return {Effect::Register, Effect::kInfo.id, std::move(values)};
  }
};

// The place in the list is the index of the property, so a shorter list leaves the later
// properties as they were.
inline void SetValues(ID2D1Effect& effect, const std::vector<EffectValue>& values) {
  for (uint32_t i = 0; i < values.size(); ++i)
    effect.SetValue(i, D2D1_PROPERTY_TYPE_UNKNOWN, values[i].bytes.data(),
                    static_cast<uint32_t>(values[i].bytes.size()));
}

// Registers first, since CreateEffect finds the effect by its id. The result is empty if the
// effect could not be made.
inline ComPtr<ID2D1Effect> MakeEffect(CDirect2DContextWrapper& wrapper, const EffectSettings& settings) {
  ComPtr<ID2D1Effect> effect;
  settings.registerEffect(GetD2DFactory()->factory.Get());
  if (SUCCEEDED(wrapper.GetDeviceContext()->CreateEffect(settings.id, effect.Put())))
    SetValues(*effect.Get(), settings.values);
  return effect;
}

inline CDIBHandle ApplyEffect(const CDIBHandle& photo, const EffectSettings& settings) {
  return CImageFilter::ApplyD2DEffectToDIB(photo, [&](auto& wrapper, auto& source) {
    ComPtr<ID2D1Effect> effect = MakeEffect(*wrapper, settings);
    // An effect that could not be made is handed back empty instead of being called.
    if (effect) effect->SetInput(0, source.Get());
    return effect;
  });
}
