// Builds an effect's graph from nothing. After the first failure, which is reported, no more is done, and
// GetResult tells it.
#pragma once

#include "d2d/effects/EffectPlace.h"
#include "platform/graphics/CustomEffects.h"

class GraphBuilder {
 public:
  // Another effect as a node.
  struct EffectNode {
    platform::ComPtr<ID2D1Effect> effect;
    platform::ComPtr<ID2D1TransformNode> node;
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

  // The properties by their numbers: AddEffect(id, Property{0u, 10.0f}).
  template <class... Values>
  EffectNode AddEffect(const GUID& id, const Property<Values>&... properties) {
    EffectNode added;
    Do([&] { return m_context->CreateEffect(id, added.effect.Put()); });
    (Do([&] { return added.effect->SetValue(properties.index, properties.value); }), ...);
    Do([&] { return m_context->CreateTransformNodeFromEffect(added.effect.Get(), added.node.Put()); });
    Add(added.node.Get());
    return added;
  }
  // The node gets its draw info here, so whatever that depends on is set before.
  void Add(ID2D1TransformNode* node) {
    Do([&] { return m_graph->AddNode(node); });
  }

  void ConnectInput(uint32_t effectInput, ID2D1TransformNode* to, uint32_t input) {
    Do([&] { return m_graph->ConnectToEffectInput(effectInput, to, input); });
  }
  void Connect(ID2D1TransformNode* from, ID2D1TransformNode* to, uint32_t input) {
    Do([&] { return m_graph->ConnectNode(from, to, input); });
  }
  void SetOutput(ID2D1TransformNode* node) {
    Do([&] { return m_graph->SetOutputNode(node); });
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
