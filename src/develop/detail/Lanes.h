// Eight values that are worked on together. The compiler makes of them what the registers allow, in functions
// marked WIDE as in others; only for .cpp files.
#pragma once

#include <cstdint>
#include <cstring>

constexpr int kLanes = 8;
typedef int32_t IntLanes __attribute__((vector_size(kLanes * 4)));
typedef float FloatLanes __attribute__((vector_size(kLanes * 4)));

// All of this ends up inside the functions that call it, so nothing is passed in registers.
#pragma GCC diagnostic ignored "-Wpsabi"
#define LANES [[gnu::always_inline]] static inline

LANES IntLanes Load(const int32_t* from) {
  IntLanes lanes;
  std::memcpy(&lanes, from, sizeof lanes);
  return lanes;
}
LANES FloatLanes Load(const float* from) {
  FloatLanes lanes;
  std::memcpy(&lanes, from, sizeof lanes);
  return lanes;
}
template <class Value, class Lanes>
LANES void Store(Value* to, const Lanes& lanes) {
  static_assert(sizeof lanes == kLanes * sizeof(Value));
  std::memcpy(to, &lanes, sizeof lanes);
}
template <class Lanes>
LANES Lanes Smaller(const Lanes& a, const Lanes& b) {
  return a < b ? a : b;
}
template <class Lanes>
LANES Lanes Larger(const Lanes& a, const Lanes& b) {
  return a < b ? b : a;
}
LANES FloatLanes ToFloat(const IntLanes& lanes) { return __builtin_convertvector(lanes, FloatLanes); }
LANES IntLanes ToInt(const FloatLanes& lanes) { return __builtin_convertvector(lanes, IntLanes); }
