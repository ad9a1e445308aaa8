// The arithmetic of the level pass, row by row. Samples are kept around 0, so that they fit 16 signed bits.
#pragma once

#include <array>

#include "platform/Types.h"

template <class Sample>
inline constexpr int kSampleCenter = sizeof(Sample) == 1 ? 0 : 32768;

// Writes the squared differences of two rows over older ones, and brings the sums of the columns up to date.
template <class Sample>
void SlideColumnSums(const int16_t* a, const int16_t* b, int32_t* differences, int32_t* sums, int count);

// 1 where the sum of a patch's columns, which stand to either side, stays below the threshold.
template <int kPatch>
void FindAlike(const int32_t* columnSums, int threshold, uint16_t* alike, int count);

// Sums of each of the first `count` values and the two behind it, and of three rows.
void AddThree(const uint16_t* row, uint16_t* sums, int count);
void AddRows(const uint16_t* a, const uint16_t* b, const uint16_t* c, uint16_t* sums, int count);

// Adds the samples of both partners as often as they count.
struct Partners {
  const int16_t *first, *second;
  const uint16_t *firstWeights, *secondWeights;
};
void AddPartners(const Partners& partners, int32_t* sums, uint16_t* counts, int count);

// Moves each sample towards the mean of itself and what was added.
using BlendTable = std::array<float, 256>;
void MoveSamples(const uint8_t* from, const int32_t* sums, const uint16_t* counts, const BlendTable& blend,
                 uint8_t* to, int count);
void MoveSamples(const WORD* from, const int32_t* sums, const uint16_t* counts, const BlendTable& blend,
                 WORD* to, int count);
