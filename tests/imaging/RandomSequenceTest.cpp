/*
 * Checks that the generator spreads pairs of neighbouring values evenly and that a seed repeats
 * its sequence. Each pair falls into one cell of a 16 by 16 grid, and the fullest and emptiest
 * cells must stay near the average.
 */
#include "imaging/processing/RandomSequence.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

// Neighbouring values, rows and seeds must not resemble each other: a picture would show stripes.
TEST(RandomSequence, FillsItsRangeEvenlyAlongRowsAndAcrossThem) {
  constexpr int kCells = 16, kDraws = 1 << 16;
  struct Pairs {
    const char* name;
    std::array<int, kCells* kCells> counts = {};
    // Scales both values from 0..32767 to 0..15 and joins them: a = 20000 and b = 5000 give 9 and
    // 2, cell 9 * 16 + 2 = 146. A value of 32768 or more could index past the array.
    void Add(int a, int b) { ++counts[a * kCells / 32768 * kCells + b * kCells / 32768]; }
  } along{"along a row"}, across{"across rows"}, seeds{"across seeds"};

  for (uint32_t row = 0; row < kDraws / 256; ++row) {
    RandomSequence here(1, row), below(1, row + 1), seeded(row), next(row + 1);
    for (int column = 0; column < 256; ++column) {
      const int a = here.Next();
      across.Add(a, below.Next());
      seeds.Add(seeded.Next(), next.Next());
      // Draws from a copy, which looks one value ahead without moving the sequence itself.
      along.Add(a, RandomSequence(here).Next());
    }
  }
  for (const Pairs& pairs : {along, across, seeds}) {
    const auto [low, high] = std::minmax_element(pairs.counts.begin(), pairs.counts.end());
    // 256 are expected in each cell, give or take 16.
    EXPECT_GT(*low, 180) << pairs.name;
    // Both limits lie 76 from the expected 256, almost five standard deviations.
    EXPECT_LT(*high, 332) << pairs.name;
  }
}

TEST(RandomSequence, OneSeedGivesOneSequence) {
  RandomSequence first(7), second(7), other(8);
  bool differs = false;
  for (int i = 0; i < 100; ++i) {
    const int value = first.Next();
    EXPECT_EQ(value, second.Next());
    EXPECT_TRUE(value >= 0 && value <= RandomSequence::kMax);
    differs |= value != other.Next();
  }
  EXPECT_TRUE(differs);
}
