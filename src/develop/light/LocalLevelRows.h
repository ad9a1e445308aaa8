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

// With registers of 256 and of 512 bits. For an own weight above 0, single weights below 32768 and sums of
// them below 65536. False on a processor without such registers, and for fewer than 32 pixels.
bool MixLevelsWide(const LevelRow& row, const LevelWeights& weights);
bool MixLevels512(const LevelRow& row, const LevelWeights& weights);
