/*
 * Holds the inner loops of the level pass, written without branches over plain rows. Squared
 * differences slide through column sums, FindAlike compares patches with the threshold, AddThree
 * and AddRows gather those votes over a block, and AddPartners turns them into weighted totals.
 * Move then makes means and new samples of the totals.
 */
#include "develop/detail/NLMRows.h"

#include <algorithm>

#include "platform/Wide.h"

template <>
WIDE void SlideColumnSums<uint8_t>(const int16_t* a, const int16_t* b, int32_t* __restrict differences,
                                   int32_t* __restrict sums, int count) {
  for (int x = 0; x < count; ++x) {
    int difference = a[x] - b[x], square = difference * difference;
    sums[x] += square - differences[x];
    differences[x] = square;
  }
}
template <>
WIDE void SlideColumnSums<WORD>(const int16_t* a, const int16_t* b, int32_t* __restrict differences,
                                int32_t* __restrict sums, int count) {
  for (int x = 0; x < count; ++x) {
    // Unsigned, because the square of up to 65535 fits 32 bits only without a sign. The shift
    // makes room for adding up a patch, and lets differences below 16 count as 0.
    uint32_t difference = a[x] - b[x];
    auto square = static_cast<int32_t>(difference * difference >> 8);
    sums[x] += square - differences[x];
    differences[x] = square;
  }
}

template <>
WIDE void FindAlike<1>(const int32_t* columnSums, int threshold, uint16_t* __restrict alike, int count) {
  for (int x = 0; x < count; ++x)
    alike[x] = columnSums[x] + columnSums[x + 1] + columnSums[x + 2] < threshold;
}
template <>
WIDE void FindAlike<2>(const int32_t* columnSums, int threshold, uint16_t* __restrict alike, int count) {
  for (int x = 0; x < count; ++x) {
    // The patch centred on x begins at columnSums[x], so the input must hold four more values than
    // `count`.
    alike[x] = columnSums[x] + columnSums[x + 1] + columnSums[x + 2] + columnSums[x + 3] + columnSums[x + 4] <
               threshold;
  }
}

WIDE void AddThree(const uint16_t* row, uint16_t* __restrict sums, int count) {
  for (int x = 0; x < count; ++x) sums[x] = static_cast<uint16_t>(row[x] + row[x + 1] + row[x + 2]);
}
WIDE void AddRows(const uint16_t* a, const uint16_t* b, const uint16_t* c, uint16_t* __restrict sums,
                  int count) {
  for (int x = 0; x < count; ++x) sums[x] = static_cast<uint16_t>(a[x] + b[x] + c[x]);
}

WIDE void AddPartners(const Partners& partners, int32_t* __restrict sums, uint16_t* __restrict counts,
                      int count) {
  const auto [first, second, firstWeights, secondWeights] = partners;
  for (int x = 0; x < count; ++x) {
    // Weights are 9 at most, so the casts lose nothing and leave products of signed 16-bit values.
    sums[x] +=
        static_cast<int16_t>(firstWeights[x]) * first[x] + static_cast<int16_t>(secondWeights[x]) * second[x];
    counts[x] = static_cast<uint16_t>(counts[x] + firstWeights[x] + secondWeights[x]);
  }
}

template <class Sample>
[[gnu::always_inline]] inline void Move(const Sample* from, const int32_t* sums, const uint16_t* counts,
                                        const BlendTable& blend, Sample* to, int count) {
  constexpr int kTop = static_cast<Sample>(-1), kShift = sizeof(Sample) == 1 ? 0 : 8;
  for (int x = 0; x < count; ++x) {
    const int own = from[x], alike = counts[x] + 1;
    // Puts back the centre that was taken from each partner, and half the divisor to round. Own
    // 100 with partners 104 and 106 gives 311 / 3, a mean of 103; a share of 0.5 then moves it to
    // 102.
    const int total = sums[x] + kSampleCenter<Sample> * counts[x] + own + alike / 2;
    const int mean = static_cast<int>(double{1} * total / alike);  // exact: both have few enough digits
    const float share = blend[mean >> kShift];
    const int moved = static_cast<int>(static_cast<float>(mean - own) * share + 0.5F) + own;
    // A full share takes the mean itself, since for -3 the conversion would cut -2.5 to -2 and
    // stop one short.
    to[x] = static_cast<Sample>(std::min(std::max(share == 1 ? mean : moved, 0), kTop));
  }
}
WIDE void MoveSamples(const uint8_t* from, const int32_t* sums, const uint16_t* counts,
                      const BlendTable& blend, uint8_t* to, int count) {
  Move(from, sums, counts, blend, to, count);
}
WIDE void MoveSamples(const WORD* from, const int32_t* sums, const uint16_t* counts, const BlendTable& blend,
                      WORD* to, int count) {
  Move(from, sums, counts, blend, to, count);
}
