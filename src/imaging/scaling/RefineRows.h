// What the separable resampling does to all the values of a row at once. Sums of 24-bit pictures are integers
// with 20 fractional bits, others are floats.
#pragma once

#include <cstdint>
#include <limits>

#include "imaging/scaling/SimdTables.h"

// What there is around each value of a row of the source.
template <class Channel>
struct Surroundings {
  Channel *most, *least;  // of three by three
  Channel* extremes;      // how many of five by five equal one of these
};
// `rows` are five, each with two pixels more on either side; `step` values make a pixel.
void FindSurroundings(const uint8_t* const* rows, int step, int count, const Surroundings<uint8_t>& found);
void FindSurroundings(const uint16_t* const* rows, int step, int count, const Surroundings<uint16_t>& found);

void AddWeighted(const int* row, int weight, int* sums, int count);
void AddWeighted(const float* row, float weight, float* sums, int count);

// The second pass, for each value of a row of the output.
template <class Sum>
struct RefinedRow {
  const Sum *steepX, *steepY;  // how much the source changes around it
  const Sum* crisp;            // what it may become
  const float *most, *range;   // of the surroundings
  const float* step;           // smaller ranges and changes leave the value as it is
  const float* flat;           // larger changes take the crisp value alone
  float *steepness, *mixed;    // out: 0 where the value was left, and the value before it was limited
};
void RefineValues(uint8_t* values, int count, const RefinedRow<int>& row);
void RefineValues(uint16_t* values, int count, const RefinedRow<float>& row);

template <class Sum>
constexpr float kSumUnit = 1;
template <>
inline constexpr float kSumUnit<int> = 1.0f / (1 << 20);

// What lies above its surroundings is drawn back to them, the more the steeper it is: x and y are the slope's
// shares in all changes along the axes.
template <class Channel>
[[gnu::always_inline]] inline Channel FinishValue(float value, float most, float x, float y) {
  constexpr float kFull = std::numeric_limits<Channel>::max(), kHalf = kFull == 255 ? 0.5f : 0;
  const float steep = PythagoreanSum(x, y), share = steep < 1 ? steep : 1;
  const float limited = (value > most ? (1 - share) * value + share * most : value) + kHalf;
  const float positive = limited > 0 ? limited : 0;
  return static_cast<Channel>(static_cast<int>(positive < kFull ? positive : kFull));
}
