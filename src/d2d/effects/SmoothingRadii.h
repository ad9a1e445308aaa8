// How far around a pixel effects look, in pixels.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/graphics/Direct2D.h"

// Wilder sizes than any picture has count as this.
inline constexpr float kLargestRadius = 1 << 20;

inline float HalfDiagonal(const D2D1_VECTOR_2F& imageSize) {
  return std::min(std::sqrt(imageSize.x * imageSize.x + imageSize.y * imageSize.y), kLargestRadius) * 0.5f;
}

// For smoothing in levels, each 2.5 times as wide as the one before; `radius` is the last one's. More levels
// than 16 would only take longer.
inline std::vector<float> RadiiOfLevels(float radius, uint32_t levels) {
  const uint32_t count = std::min(levels, 16u);
  std::vector<float> radii(count, radius / std::pow(2.5f, static_cast<float>(count) - 1));
  for (uint32_t i = 1; i < count; ++i) radii[i] = radii[i - 1] * 2.5f;
  return radii;
}
