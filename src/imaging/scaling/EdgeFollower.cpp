/*
 * Finds a value between the pixels of a 5 x 5 patch from nine soft samples, three along the edge
 * in each of three lines across it. Each line is averaged along the edge, and the middle one is
 * set off against the outer two. The outcome is blended with the caller's crisp value by how
 * strong and how steady the slope is.
 */
#include "imaging/scaling/EdgeFollower.h"

#include <algorithm>
#include <cmath>

#include "imaging/scaling/SimdTables.h"

EdgeLimits::EdgeLimits(bool isDeep, float sharpness) : unit(isDeep ? 256 : 1), sharpness(sharpness) {
  // Sharpness 0 gives a flatness of 128 levels and an edge of 24; from 0.5 on they stay at 64 and
  // 48.
  const float softness = std::max(0.5f - sharpness, 0.0f);
  flatness = (64 + softness * 2 * 64) * unit;
  edge = std::max(48 - softness * 48, 24.0f) * unit;
}

namespace {

// Three neighbouring values and their weights in a soft curve around the position.
struct Three {
  explicit Three(float at) {
    int nearest = static_cast<int>(at + 0.5f);
    float ahead = at - static_cast<float>(nearest);
    for (int i = 0; i < 3; ++i) places[i] = std::clamp(nearest - 1 + i, 0, 4);
    // The weights add up to 1: at 2.3 they are 0.02, 0.66 and 0.32 for places 1, 2 and 3.
    weights[0] = 0.5f * (0.5f - ahead) * (0.5f - ahead);
    weights[1] = 0.75f - ahead * ahead;
    weights[2] = 0.5f * (0.5f + ahead) * (0.5f + ahead);
  }

  int places[3];
  float weights[3];
};

// Whole numbers are the patch's columns and rows.
float Sample(const EdgePatch& patch, float column, float row) {
  const Three x(column), y(row);
  float sum = 0;
  for (int j = 0; j < 3; ++j) {
    float across = 0;
    for (int i = 0; i < 3; ++i) across += x.weights[i] * patch[y.places[j]][x.places[i]];
    sum += y.weights[j] * across;
  }
  return sum;
}

// The same direction for a slope and its reverse.
Slope GetDirection(Slope slope) {
  if (std::abs(slope.y) < 1e-6f) return {slope.x <= 0 ? -1.0f : 1.0f, 0};
  if (std::abs(slope.x) < 1e-6f) return {0, 1};
  const float length = PythagoreanSum(slope.x, slope.y), x = std::abs(slope.x) / length;
  return {(slope.x < 0) == (slope.y < 0) ? x : -x, std::abs(slope.y) / length};
}

}  // namespace

float FollowEdge(const EdgePatch& patch, float offsetX, float offsetY, Slope slope, float steepness,
                 const EdgeLimits& limits, float crispValue) {
  const auto [x, y] = GetDirection(slope);
  float samples[3][3];  // across the edge, then along it
  for (int j = -1; j <= 1; ++j)
    for (int i = -1; i <= 1; ++i)
      samples[j + 1][i + 1] = Sample(patch, 2 + offsetX + i * y - j * x, 2 + offsetY + i * x + j * y);

  const float height = PythagoreanSum(slope.x, slope.y), straight = height / steepness;
  const float bend =
      std::min(1.0f, std::abs(2 * samples[1][1] - samples[1][0] - samples[1][2]) / (384 * limits.unit));
  const float strength = std::min(1.0f, height / (144 * limits.unit) + bend);
  // Without a bend all three samples count a third; the more the values bend along the edge, the
  // more the middle one counts, so corners are smeared less.
  const float middle = bend + 1 / 3.0f, side = (1 - middle) / 2;
  auto along = [&](int j) { return side * (samples[j][0] + samples[j][2]) + middle * samples[j][1]; };
  const float gain = limits.sharpness / 3 + 1 + strength + bend;
  // These weights also add up to 1, so even areas keep their level; a gain of 1.5 takes away a
  // quarter of each outer line.
  const float value = along(1) * gain + (along(0) + along(2)) * (1 - gain) * 0.5f;
  // The fourth power makes unsteady slopes fade fast: 0.8 leaves 0.41 of the strength.
  const float share = strength * straight * straight * straight * straight;
  return share < 1 ? (1 - share) * crispValue + share * value : value;
}
