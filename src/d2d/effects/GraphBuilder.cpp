/*
 * Adds nodes to a transform graph and connects them. Each Add returns a Source that a later call
 * can read, so a graph is written as a chain of calls. Effects are turned into transform nodes
 * first and then take the same path. Every step runs through Do, so callers may go on after a
 * failure and ask for the result once at the end.
 */
#include "d2d/effects/GraphBuilder.h"

GraphBuilder::Source GraphBuilder::Add(ID2D1TransformNode* node, std::initializer_list<Source> inputs) {
  // The node must be in the graph before anything can be connected to it.
  Do([&] { return m_graph->AddNode(node); });
  uint32_t number = 0;
  // The place in the list is the number of the node's input: with {{}, around} input 0 reads the
  // effect's input 0, and input 1 reads the node around.
  for (const Source& input : inputs) {
    Do([&] {
      return input.node ? m_graph->ConnectNode(input.node.Get(), node, number)
                        : m_graph->ConnectToEffectInput(input.effectInput, node, number);
    });
    ++number;
  }
  return {platform::ComPtr<ID2D1TransformNode>::Share(node)};
}

GraphBuilder::Source GraphBuilder::Add(ID2D1Effect* effect, std::initializer_list<Source> inputs) {
  platform::ComPtr<ID2D1TransformNode> node;
  Do([&] { return m_context->CreateTransformNodeFromEffect(effect, node.Put()); });
  return Add(node.Get(), inputs);
}

GraphBuilder::Source GraphBuilder::AddScale(const Source& input, const D2D1_VECTOR_2F& scale) {
  auto effect = Create(CLSID_D2D1Scale, Property{D2D1_SCALE_PROP_SCALE, scale},
                       Property{D2D1_SCALE_PROP_BORDER_MODE, D2D1_BORDER_MODE_HARD});
  return Add(effect.Get(), {input});
}

GraphBuilder::Source GraphBuilder::AddBlur(const Source& input, float deviation,
                                           D2D1_GAUSSIANBLUR_OPTIMIZATION optimization) {
  auto effect = Create(CLSID_D2D1GaussianBlur, Property{D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION, deviation},
                       Property{D2D1_GAUSSIANBLUR_PROP_OPTIMIZATION, optimization},
                       Property{D2D1_GAUSSIANBLUR_PROP_BORDER_MODE, D2D1_BORDER_MODE_HARD});
  return Add(effect.Get(), {input});
}
