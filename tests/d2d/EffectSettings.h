#pragma once

#include "filters/framework/ImageFilter.h"
#include "tests/d2d/DrawingTest.h"

// An effect with its settings, in their order.
struct EffectSettings {
  HRESULT (*registerEffect)(ID2D1Factory1* factory);
  GUID id;
  std::vector<float> values;

  template <class Effect>
  static EffectSettings Of(std::vector<float> values = {}) {
    return {Effect::Register, Effect::kInfo.id, std::move(values)};
  }
};

inline CDIBHandle ApplyEffect(const CDIBHandle& photo, const EffectSettings& settings) {
  return CImageFilter::ApplyD2DEffectToDIB(photo, [&](auto& wrapper, auto& source) {
    ComPtr<ID2D1Effect> effect;
    settings.registerEffect(GetD2DFactory()->factory.Get());
    if (SUCCEEDED(wrapper->GetDeviceContext()->CreateEffect(settings.id, effect.Put()))) {
      for (uint32_t i = 0; i < settings.values.size(); ++i) effect->SetValue(i, settings.values[i]);
      effect->SetInput(0, source.Get());
    }
    return effect;
  });
}
