/*
 * Mixes each pixel's own level with its neighbours', weighted by their distance in levels, with
 * wide registers where the weights fit 16 bits and pixel by pixel otherwise.
 */
#include "develop/light/LocalLevelRows.h"

#include <algorithm>
#include <cstdlib>

void MixLevels(const LevelRow& row, const LevelWeights& weights) {
  const int64_t largest = *std::max_element(weights.neighbour.begin(), weights.neighbour.end());
  const int64_t all = weights.own + largest * static_cast<int64_t>(row.neighbours.size());
  // With weights of 4096, nine neighbours add up to 40960 and fit; sixteen make 69632 and take the
  // loop below.
  const bool areSmall = std::max<int64_t>(largest, weights.own) <= INT16_MAX && all <= UINT16_MAX;
  // The wide ways don't check for a total of 0, so the own weight must be above 0.
  if (weights.own > 0 && areSmall && (MixLevels512(row, weights) || MixLevelsWide(row, weights))) return;
  for (int x = 0; x < row.count; ++x) {
    const int own = row.own[x];
    int64_t total = weights.own, sum = total * own;
    for (const uint8_t* neighbour : row.neighbours) {
      const int level = neighbour[x];
      const int64_t weight = weights.neighbour[std::abs(level - own)];
      total += weight, sum += weight * level;
    }
    row.to[x] = static_cast<uint8_t>(total > 0 ? (total / 2 + sum) / total : own);
  }
}
