// Builds an effect's graph from nothing. After the first failure, which is reported, no more is done, and
// GetResult tells it.
#pragma once

#include <initializer_list>

#include "d2d/effects/EffectPlace.h"
#include "platform/graphics/CustomEffects.h"

class GraphBuilder {
 public:
  // What a node reads: another node or, where there is none, an input of the effect.
  struct Source {
    platform::ComPtr<ID2D1TransformNode> node = {};
    uint32_t effectInput = 0;
  };
  template <class Value>
  struct Property {
    uint32_t index;
    Value value;
  };
  template <class Value>
  Property(uint32_t, Value) -> Property<Value>;

  GraphBuilder(ID2D1EffectContext* context, ID2D1TransformGraph* graph, const EffectPlace& place,
               int line = __builtin_LINE())
      : m_context(context), m_graph(graph), m_place(place), m_line(line) {
    graph->Clear();
  }

  // A transform gets its draw info here, so whatever that depends on is set before.
  Source Add(ID2D1TransformNode* node, std::initializer_list<Source> inputs);
  Source Add(ID2D1Effect* effect, std::initializer_list<Source> inputs);

  // Another effect, with its properties by their numbers: Create(id, Property{0u, 10.0f}).
  template <class... Values>
  platform::ComPtr<ID2D1Effect> Create(const GUID& id, const Property<Values>&... properties) {
    platform::ComPtr<ID2D1Effect> effect;
    Do([&] { return m_context->CreateEffect(id, effect.Put()); });
    (Do([&] { return effect->SetValue(properties.index, properties.value); }), ...);
    return effect;
  }

  Source AddScale(const Source& input, const D2D1_VECTOR_2F& scale);
  // A blurred picture, as large as its input.
  Source AddBlur(const Source& input, float deviation, D2D1_GAUSSIANBLUR_OPTIMIZATION optimization);

  void SetOutput(const Source& output) {
    Do([&] { return m_graph->SetOutputNode(output.node.Get()); });
  }

  HRESULT GetResult() const { return m_result; }

 private:
  template <class Step>
  void Do(const Step& step) {
    if (FAILED(m_result)) return;
    m_result = step();
    m_place.Succeeded(m_result, m_line);
  }

  ID2D1EffectContext* m_context;
  ID2D1TransformGraph* m_graph;
  EffectPlace m_place;
  int m_line;
  HRESULT m_result = S_OK;
};
