/*
 * Looks up values between the nodes of a grid. ChooseInterpolation hands out a routine for the
 * number of inputs; the routine splits each input into a node and a share of the way to the next,
 * then mixes the nodes around it. Up to two inputs, and three when trilinear, go through
 * JoinCorners. Otherwise Interpolate takes off one leading input after another, until Interpolate3
 * handles the last three. Each routine has read its input before it writes output, so both may be
 * the same memory.
 */
#include "develop/color/Interpolation.h"

#include <algorithm>
#include <cmath>

namespace {

// Where a value lies between two nodes. The share goes to 65536 for integers, to 1 for floats.
template <class Share>
struct Place {
  // At the last node both are that node, so a mix never reads beyond the table.
  uint32_t lower, upper;
  Share share;
};

Place<int32_t> Locate(uint16_t value, uint32_t last) {
  // Stretches 65535 to 65536 with rounding, so that full input lands exactly on the last node.
  // With a last node of 32, 65535 gives 2097120 + 32 = 32 * 65536: node 32, share 0. And 32768
  // gives node 16 with a share of 16.
  const uint64_t scaled = uint64_t{value} * last, place = scaled + (scaled + 32767) / 65535;
  const auto lower = static_cast<uint32_t>(place >> 16);
  return {lower, std::min(lower + 1, last), static_cast<int32_t>(place & 0xFFFF)};
}

// What is no number counts as 0.
float Limit(float value) { return value >= 0 ? std::min(value, 1.F) : 0; }

// A value that nearly reaches a node counts as that node; its share is then slightly negative.
Place<float> Locate(float value, uint32_t last) {
  const float place = Limit(value) * static_cast<float>(last);
  // Rounded to 1/65536 before the node is cut out: a place of 2.999995 becomes node 3 with a share
  // of about -0.000005.
  const auto lower = static_cast<uint32_t>(std::llrint(double{place} * 65536) >> 16);
  return {lower, std::min(lower + 1, last), place - static_cast<float>(lower)};
}

uint16_t Blend(uint16_t low, uint16_t high, int32_t share) {
  // A difference times a share can pass the range of an int, hence 64 bits. The half added before
  // the shift rounds: from 1000 to 500 with a share of 32768 gives 750.
  return static_cast<uint16_t>(low + ((int64_t{high - low} * share + 32768) >> 16));
}
float Blend(float low, float high, float share) { return low + (high - low) * share; }

// What the shares of the differences add to the lowest corner.
uint16_t Add(uint16_t lowest, const std::array<int32_t, 3>& differences,
             const std::array<int32_t, 3>& shares) {
  // The three products are added up before they are rounded, so their errors don't add up.
  int64_t sum = 0;
  for (int i = 0; i < 3; ++i) sum += int64_t{differences[i]} * shares[i];
  return static_cast<uint16_t>(lowest + ((sum + (sum + 32767) / 65535 + 32768) >> 16));
}
float Add(float lowest, const std::array<float, 3>& differences, const std::array<float, 3>& shares) {
  return lowest + differences[0] * shares[0] + differences[1] * shares[1] + differences[2] * shares[2];
}

// `places` are those of all inputs: their corners are joined along the first input, then the second and so
// on.
template <size_t kInputs, class Value, class Share>
void JoinCorners(const std::array<Place<Share>, kInputs>& places, Value* output,
                 const InterpolationParams<Value>& params) {
  std::array<const Value*, 1 << kInputs> corners;
  // Bit i of the number of a corner tells whether it lies at the upper node of input i. Strides
  // are stored for the last input first, so their index runs the other way.
  for (size_t corner = 0; corner < corners.size(); ++corner) {
    corners[corner] = params.table;
    for (size_t i = 0; i < kInputs; ++i)
      corners[corner] +=
          size_t{corner >> i & 1 ? places[i].upper : places[i].lower} * params.stride[kInputs - 1 - i];
  }
  for (uint32_t c = 0; c < params.outputs; ++c) {
    std::array<Value, 1 << kInputs> values;
    for (size_t corner = 0; corner < values.size(); ++corner) values[corner] = corners[corner][c];
    size_t count = values.size();
    // Neighbours in the list differ in the first input not yet joined, so each round halves the
    // list. Four corners become two along the first input, then one along the second. Writing in
    // place is fine, as values[i] is not read again after its own pair.
    for (const Place<Share>& place : places) {
      count /= 2;
      for (size_t i = 0; i < count; ++i) values[i] = Blend(values[2 * i], values[2 * i + 1], place.share);
    }
    output[c] = values[0];
  }
}

// The last inputs of a grid, at one node of those before them.
template <class Value>
struct Slice {
  const Value* table;
  const uint32_t* domain;
  const InterpolationParams<Value>& params;
};

template <class Value>
void Interpolate3(const Value* input, Value* output, const Slice<Value>& slice) {
  using Share = decltype(Locate(Value{}, 0).share);
  std::array<Share, 3> shares;
  std::array<uint32_t, 3> steps;
  const Value* lowest = slice.table;
  for (int i = 0; i < 3; ++i) {
    const auto place = Locate(input[i], slice.domain[i]);
    const uint32_t stride = slice.params.stride[2 - i];
    lowest += size_t{place.lower} * stride;
    // 0 at the last node, so the way stands still there instead of leaving the table.
    steps[i] = (place.upper - place.lower) * stride;
    shares[i] = place.share;
  }
  // The way goes along the input with the largest share first; of equal ones the first.
  std::array<int, 3> order = {0, 1, 2};
  // Three comparisons sort three inputs. Shares of 0.2, 0.7, 0.5 give the order 1, 2, 0; the four
  // corners on that way then count 0.3, 0.2, 0.3 and 0.2.
  for (int i : {0, 1, 0})
    if (shares[order[i + 1]] > shares[order[i]]) std::swap(order[i], order[i + 1]);
  std::array<const Value*, 4> corners = {lowest};
  for (int i = 0; i < 3; ++i) corners[i + 1] = corners[i] + steps[order[i]];
  for (uint32_t c = 0; c < slice.params.outputs; ++c) {
    std::array<Share, 3> differences;
    // Stored under its input, not its place on the way, so that it meets the right share in Add.
    for (int i = 0; i < 3; ++i) differences[order[i]] = Share{corners[i + 1][c]} - Share{corners[i][c]};
    output[c] = Add(lowest[c], differences, shares);
  }
}

template <int kInputs, class Value>
void Interpolate(const Value* input, Value* output, const Slice<Value>& slice) {
  if constexpr (kInputs == 3) {
    Interpolate3(input, output, slice);
  } else {
    const auto place = Locate(*input, *slice.domain);
    // Strides count from the last input, so the same index holds however many leading inputs are
    // gone. The domain counts from the first and has to move along.
    const size_t stride = slice.params.stride[kInputs - 1];
    std::array<Value, 128> low, high;
    // Each level calls the next twice, so eight inputs end in 32 calls of Interpolate3. Both
    // results must be complete before they are mixed, and each level has its own arrays for them.
    for (auto& [node, values] : {std::pair(place.lower, &low), {place.upper, &high}})
      Interpolate<kInputs - 1>(input + 1, values->data(),
                               Slice<Value>{slice.table + node * stride, slice.domain + 1, slice.params});
    for (uint32_t c = 0; c < slice.params.outputs; ++c) output[c] = Blend(low[c], high[c], place.share);
  }
}

void LinearInterp(const uint16_t* input, uint16_t* output, const InterpolationParams<uint16_t>& params) {
  JoinCorners(std::array{Locate(*input, params.domain[0])}, output, params);
}
// This one takes the nodes on both sides as they are.
void LinearInterp(const float* input, float* output, const InterpolationParams<float>& params) {
  // On a node, floor and ceil agree and the share is 0. So an input of 1 stays at the last node.
  const float place = Limit(*input) * static_cast<float>(params.domain[0]), lower = std::floor(place);
  const Place<float> between = {static_cast<uint32_t>(lower), static_cast<uint32_t>(std::ceil(place)),
                                place - lower};
  JoinCorners(std::array{between}, output, params);
}

template <class Value>
void BilinearInterp(const Value* input, Value* output, const InterpolationParams<Value>& params) {
  JoinCorners(std::array{Locate(input[0], params.domain[0]), Locate(input[1], params.domain[1])}, output,
              params);
}

template <class Value>
void TrilinearInterp(const Value* input, Value* output, const InterpolationParams<Value>& params) {
  JoinCorners(std::array{Locate(input[0], params.domain[0]), Locate(input[1], params.domain[1]),
                         Locate(input[2], params.domain[2])},
              output, params);
}

// For three inputs and more.
template <int kInputs, class Value>
void TetrahedralInterp(const Value* input, Value* output, const InterpolationParams<Value>& params) {
  Interpolate<kInputs>(input, output, Slice<Value>{params.table, params.domain.data(), params});
}

}  // namespace

template <class Value>
Interpolation<Value> ChooseInterpolation(uint32_t inputs, uint32_t outputs, bool isTrilinear) {
  if (inputs >= 4 && outputs >= 128) return nullptr;  // their results are kept on the stack
  switch (inputs) {
    // The return type picks the overload for integers or floats. The choice of trilinear counts
    // for three inputs alone.
    case 1: return LinearInterp;
    case 2: return BilinearInterp<Value>;
    case 3: return isTrilinear ? TrilinearInterp<Value> : TetrahedralInterp<3, Value>;
    case 4: return TetrahedralInterp<4, Value>;
    case 5: return TetrahedralInterp<5, Value>;
    case 6: return TetrahedralInterp<6, Value>;
    case 7: return TetrahedralInterp<7, Value>;
    case 8: return TetrahedralInterp<8, Value>;
    default: return nullptr;
  }
}
// The template is defined here, so other files can link to these two alone. Another type of value
// needs a line here and its own Locate, Blend, Add and LinearInterp.
template Interpolation<uint16_t> ChooseInterpolation(uint32_t inputs, uint32_t outputs, bool isTrilinear);
template Interpolation<float> ChooseInterpolation(uint32_t inputs, uint32_t outputs, bool isTrilinear);
