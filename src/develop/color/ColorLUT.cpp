/*
 * Lays out tables over a grid and finds the nodes in them. CreateInterpolationParams checks the
 * sizes, picks the routine and works out the strides. TColorLUT calls it without a table first, to
 * learn how much memory to take, and then puts its own in; if either step fails, it holds no
 * parameters and counts as empty.
 */
#include "develop/color/ColorLUT.h"

#include "foundation/system/DebugOutput.h"

template <class Value>
std::optional<InterpolationParams<Value>> CreateInterpolationParams(std::span<const uint32_t> points,
                                                                    uint32_t outputs, const Value* table,
                                                                    bool isTrilinear) {
  const auto inputs = static_cast<uint32_t>(points.size());
  if (inputs > kMaxInputs) {
    DebugPrintf(u"Too many input channels (%d channels, max=%d)", inputs, kMaxInputs);
    return {};
  }
  InterpolationParams<Value> params = {.inputs = inputs, .outputs = outputs, .table = table};
  params.routine = ChooseInterpolation<Value>(inputs, outputs, isTrilinear);
  if (!params.routine) {
    DebugPrintf(u"Unsupported interpolation (%d->%d channels)", inputs, outputs);
    return {};
  }
  // Places in the table are counted in 32 bits.
  uint64_t size = uint64_t{outputs} * sizeof(Value);
  // Strides run from the last input to the first, against the order of the points: 8 by 8 by 8
  // nodes with 3 outputs give 3, 24 and 192. The limit in each step keeps the next product within
  // 64 bits.
  for (uint32_t i = 0; i < inputs; ++i) {
    params.points[i] = points[i];
    params.domain[i] = points[i] - 1;
    params.stride[i] = static_cast<uint32_t>(size / sizeof(Value));
    size *= points[inputs - 1 - i];
    if (size == 0 || size > UINT32_MAX) return {};
  }
  return params;
}

template <class Value>
TColorLUT<Value>::TColorLUT(std::initializer_list<uint32_t> points, uint32_t outputs, bool isTrilinear)
    : m_params(
          CreateInterpolationParams<Value>({points.begin(), points.end()}, outputs, nullptr, isTrilinear)) {
  if (!m_params) return;
  const size_t nodes = size_t{m_params->stride[m_params->inputs - 1]} * m_params->points[0];
  m_table.reset(new (std::nothrow) Value[nodes]);
  m_params->table = m_table.get();
  if (!m_table) m_params.reset();
}

// The first index takes the last stride: with strides of 3, 24 and 192, {1, 2, 3} leads to 192 +
// 48 + 9 = 249. The table mustn't be empty, and each index must be below its input's number of
// nodes; nothing here tests that.
template <class Value>
Value* TColorLUT<Value>::GetNode(std::initializer_list<uint32_t> indices) {
  Value* node = m_table.get();
  uint32_t input = m_params->inputs;
  for (uint32_t index : indices) node += size_t{index} * m_params->stride[--input];
  return node;
}

// The templates are defined in this source, so another type of value needs its own lines here.
template std::optional<InterpolationParams<uint16_t>> CreateInterpolationParams(std::span<const uint32_t>,
                                                                                uint32_t, const uint16_t*,
                                                                                bool);
template std::optional<InterpolationParams<float>> CreateInterpolationParams(std::span<const uint32_t>,
                                                                             uint32_t, const float*, bool);
template class TColorLUT<uint16_t>;
template class TColorLUT<float>;
