#include "develop/light/VignetteShape.h"

#include <algorithm>
#include <cmath>

#include "develop/settings/RawParams.h"

VignetteShape::VignetteShape(const DevelopTuningPartIIIFields& settings, double width, double height) {
  const double roundness = settings.m_dVignetteRoundness;
  const double feather = (std::min(0.2 * roundness, 0.0) + 0.3) * settings.m_dVignetteFeathering + 0.001;
  const double scale = 0.25 * settings.m_dVignetteRadius * std::min(0.6 * roundness + 1, 1.0) + 0.4 + feather;
  const double circle = std::clamp(roundness, 0.0, 1.0);
  const double straight = (1 - 3 * feather) * -std::clamp(roundness, -1.0, 0.0);

  const double mean = 0.5 * (width + height) * circle;
  halfWidth = (width * (1 - circle) + mean) * scale, halfHeight = (height * (1 - circle) + mean) * scale;
  innerWidth = halfWidth * straight, innerHeight = halfHeight * straight;
  cornerWidth = halfWidth - innerWidth, cornerHeight = halfHeight - innerHeight;
  cornerScale = (cornerWidth + cornerHeight) / (halfWidth + halfHeight);
  falloff = 2 * feather * feather;
  isEllipse = roundness > 0;
}

double VignetteShapeDistance(const VignetteShape& shape, double x, double y) {
  auto square = [](double value) { return value * value; };
  x = std::abs(x), y = std::abs(y);
  const double acrossWidth = x / shape.halfWidth - 1, acrossHeight = y / shape.halfHeight - 1;
  if (shape.isEllipse) return std::sqrt(square(x / shape.halfWidth) + square(y / shape.halfHeight)) - 1;

  const double corner = (std::sqrt(square((x - std::abs(shape.innerWidth)) / shape.cornerWidth) +
                                   square((y - std::abs(shape.innerHeight)) / shape.cornerHeight)) -
                         1) *
                        shape.cornerScale;
  double edge = 1;
  if (x <= shape.innerWidth && y <= shape.innerHeight)
    edge = std::max(acrossWidth, acrossHeight);
  else if (x <= shape.innerWidth)
    edge = std::min(acrossHeight, 1.0);
  else if (y <= shape.innerHeight)
    edge = std::min(acrossWidth, 1.0);
  return std::min(corner, edge);
}

void GetVignetteWeights(const VignetteShape& shape, int64_t x, double y, std::span<double> weights) {
  const auto count = static_cast<int64_t>(weights.size());
  for (int64_t i = 0; i < count; ++i) {
    // The same on both sides of the centre.
    if (int64_t twin = -2 * x - i; twin >= 0 && twin < i) {
      weights[i] = weights[twin];
      continue;
    }
    const double distance = VignetteShapeDistance(shape, static_cast<double>(x + i), y);
    weights[i] = distance <= 0 ? std::exp(-distance * distance / shape.falloff) : 1;
  }
}
