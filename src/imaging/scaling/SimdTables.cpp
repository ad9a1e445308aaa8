#include "imaging/scaling/SimdTables.h"

#include <algorithm>
#include <numbers>

float Lanczos3KernelF(float x) {
  float t = std::abs(x);
  if (t < 1e-6f) return 1;
  if (t >= 3) return 0;
  float u = std::numbers::pi_v<float> * t, third = u * 0.33333334f;
  return std::sin(u) * std::sin(third) / (u * third);
}

namespace {

float CatmullRom(float t) {
  return t < 1 ? (1.5f * t - 2.5f) * t * t + 1 : ((2.5f - 0.5f * t) * t - 4) * t + 2;
}

template <size_t size>
void Fill(DistanceTable<size>& table, float (*curve)(float)) {
  for (size_t i = 0; i < size; ++i) {
    table.values[i] = curve(static_cast<float>(i) / 256);
    table.integers[i] = ToFixedWeight(table.values[i]);
  }
}

}  // namespace

const SimdResampleTables& InitSimdResampleTables() {
  static const SimdResampleTables tables = [] {
    SimdResampleTables made;
    Fill(made.SimdLanczosTable, Lanczos3KernelF);
    Fill(made.SimdCubicTable, CatmullRom);
    for (int i = 0; i < 256; ++i) made.SimdLogTable[i] = static_cast<int>(std::log10(i + 1) * 106);
    return made;
  }();
  return tables;
}

SourcePlace::SourcePlace(int at, float scale, int sourceLength) {
  centre = static_cast<float>(at) * scale + (scale - 1) * 0.5f;
  nearest = std::clamp(static_cast<int>(std::max(centre, 0.0f) + 0.5f), 0, sourceLength - 1);
  auto distance = [&](int place) { return std::abs(centre - static_cast<float>(place)); };
  here = distance(nearest), before = distance(nearest - 1), after = distance(nearest + 1);
}
