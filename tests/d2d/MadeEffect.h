// An effect as a device context would make it, with a recorder in place of the device.
#pragma once

#include <gtest/gtest.h>

#include "tests/d2d/EffectRecorder.h"

using Values = std::vector<float>;
constexpr float kNaN = NAN;

// Walks through the steps in the order they depend on each other: registering fills the factory
// with a create function and properties, create makes the object, and Initialize gives it the
// context and graph.
struct MadeEffect {
  explicit MadeEffect(HRESULT (*registerEffect)(ID2D1Factory1*)) {
    EXPECT_EQ(registerEffect(factory.Get()), S_OK);
    EXPECT_EQ(factory->create(object.Put()), S_OK);
    effect = static_cast<ID2D1EffectImpl*>(object.Get());
    EXPECT_EQ(effect->Initialize(context.Get(), graph.Get()), S_OK)
        << "is its shader in the list of cmake/Shaders.cmake?";
  }
  ~MadeEffect() { graph->Clear(); }  // the effect may be in there, and hold it

  template <class Value>
  HRESULT Set(size_t index, Value value) {
    // The value goes over as raw bytes with its own size, so its type must be the property's: a
    // plain 1 is sent as an int, not as a float.
    return factory->properties[index].setFunction(object.Get(), reinterpret_cast<BYTE*>(&value),
                                                  sizeof(value));
  }
  // Each property's value as floats.
  Values GetAll() const {
    Values values;
    for (auto& property : factory->properties) {
      uint32_t size = 0;
      // The first call asks only for the size, the second fills a buffer of that size.
      property.getFunction(object.Get(), nullptr, 0, &size);
      std::vector<BYTE> bytes(size);
      property.getFunction(object.Get(), bytes.data(), size, nullptr);
      for (float value : Floats(bytes.data(), size)) values.push_back(value);
    }
    return values;
  }
  HRESULT Prepare() { return effect->PrepareForRender(D2D1_CHANGE_TYPE_NONE); }
  Values GetConstants() {
    EXPECT_EQ(Prepare(), S_OK);
    // Preparing comes first because it may change the constants; a graph without draw infos gives
    // an empty list.
    return graph->drawInfos.empty() ? Values() : graph->drawInfos.back()->constants;
  }

  ComPtr<RecordedFactory> factory{new RecordedFactory};
  ComPtr<RecordedContext> context{new RecordedContext};
  ComPtr<RecordedGraph> graph{new RecordedGraph};
  ComPtr<IUnknown> object;
  // Borrowed from the object above, which keeps it alive.
  ID2D1EffectImpl* effect;
};
