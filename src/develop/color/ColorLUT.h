// A table of colours: a grid over up to eight inputs from 0 to 1, with the outputs at each node.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "develop/color/Interpolation.h"

// How to read a table with so many nodes along each input. Nothing for more than eight inputs, for no nodes,
// and where there is no interpolation.
template <class Value>
std::optional<InterpolationParams<Value>> CreateInterpolationParams(std::span<const uint32_t> points,
                                                                    uint32_t outputs, const Value* table,
                                                                    bool isTrilinear = false);

template <class Value>
class TColorLUT {
 public:
  // Its owner fills every node. Empty when there is no such table, or no memory for it.
  TColorLUT(std::initializer_list<uint32_t> points, uint32_t outputs, bool isTrilinear = false);

  bool IsEmpty() const { return !m_params; }
  const InterpolationParams<Value>& GetParams() const { return *m_params; }

  // The outputs at a node.
  Value* GetNode(std::initializer_list<uint32_t> indices);

  void Evaluate(const Value* input, Value* output) const { m_params->routine(input, output, *m_params); }

 private:
  std::unique_ptr<Value[]> m_table;
  std::optional<InterpolationParams<Value>> m_params;
};

using CColorLUT = TColorLUT<uint16_t>;
