// The levels around the pixels of a row, mixed by how near they are to the pixel's own.
#pragma once

#include <array>
#include <cstdint>
#include <span>

struct LevelWeights {
  // Of a neighbour whose level is so far away, and of the pixel itself. None is negative.
  std::array<int32_t, 256> neighbour = {};
  int32_t own = 0;
};

struct LevelRow {
  const uint8_t* own;
  std::span<const uint8_t* const> neighbours;  // a row for each place around a pixel
  uint8_t* to;
  int count;
};

// A pixel without any weight stays as it is.
void MixLevels(const LevelRow& row, const LevelWeights& weights);

// For a weight of its own, single weights below 32768 and sums of them below 65536. False on a processor
// without 256-bit registers, and for fewer pixels than one holds.
bool MixLevelsWide(const LevelRow& row, const LevelWeights& weights);
