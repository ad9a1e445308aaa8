// Values between the nodes of a grid over one to eight inputs. They are uint16_t, where 65535 stands for 1,
// or float.
#pragma once

#include <array>
#include <cstdint>

template <class Value>
struct InterpolationParams;

// Takes a value for each input and gives one for each output.
template <class Value>
using Interpolation = void (*)(const Value* input, Value* output, const InterpolationParams<Value>& params);

inline constexpr uint32_t kMaxInputs = 8;

// The last input varies fastest, the outputs of a node lie side by side.
template <class Value>
struct InterpolationParams {
  uint32_t inputs = 0, outputs = 0;
  std::array<uint32_t, kMaxInputs> points = {};  // nodes along each input
  std::array<uint32_t, kMaxInputs> domain = {};  // the last node of each
  std::array<uint32_t, kMaxInputs> stride = {};  // from node to node, for the last input first
  const Value* table = nullptr;
  Interpolation<Value> routine = nullptr;
};

// One input is linear, two are bilinear. Three are tetrahedral: between the four corners on the way from a
// cell's lowest to its highest; or trilinear, between all eight. More are tetrahedral for the last three,
// then linear for each before them. Null when there is none: for no inputs, and for four or more with 128 or
// more outputs.
template <class Value>
Interpolation<Value> ChooseInterpolation(uint32_t inputs, uint32_t outputs, bool isTrilinear);
