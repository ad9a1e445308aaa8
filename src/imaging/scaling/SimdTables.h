// What both passes of the separable resampling go by: its curves, as tables of 256 entries for each pixel of
// distance, and where the pixels of a result lie in the source.
#pragma once

#include <array>
#include <cmath>
#include <type_traits>

#include "platform/Types.h"

float Lanczos3KernelF(float x);

// Nearly sqrt(a^2 + b^2), without a root: up to half a per cent too small. Two steps are enough for any
// values.
[[gnu::always_inline]] inline float PythagoreanSum(float a, float b) {
  a = std::abs(a), b = std::abs(b);
  const float larger = a > b ? a : b;
  float p = larger, q = a > b ? b : a;
  for (int i = 0; i < 2; ++i) {
    const float share = q / p, r = share * share, s = r / (r + 4);
    p = r > 0.01f ? p * (2 * s + 1) : p;
    q *= s;  // after the last step that is needed it doesn't matter any more
  }
  return larger > 0.01f ? p : larger;
}

// Integer weights have 10 fractional bits.
constexpr int ToFixedWeight(double weight) { return static_cast<int>(weight * 1024 + 0.5); }

// A curve at distances from 0 on, also as integers of 10 fractional bits. 0 behind its end.
template <size_t size>
struct DistanceTable {
  std::array<float, size> values;
  std::array<int, size> integers;

  template <class Weight>
  Weight At(float distance) const {
    auto index = static_cast<size_t>(distance * 256);
    if (index >= size) return 0;
    if constexpr (std::is_same_v<Weight, int>) return integers[index];
    return values[index];
  }
};

struct SimdResampleTables {
  DistanceTable<738> SimdLanczosTable;
  DistanceTable<512> SimdCubicTable;
  std::array<int, 256> SimdLogTable;  // of brightness, up to 255
};
const SimdResampleTables& InitSimdResampleTables();  // builds them once

// Where one column or row of the result lies among the source's.
struct SourcePlace {
  SourcePlace(int at, float scale, int sourceLength);

  float centre;
  int nearest;
  float here, before, after;  // the distances from the nearest one and its neighbours
};
