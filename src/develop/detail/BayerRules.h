// What the missing colours of one pixel of a mosaic follow from. All values are whole numbers; shifts go
// towards minus infinity.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

namespace bayer {

// A value and what lies around it at some distance.
struct Cross {
  int up, down, left, right;
};

inline int ToSample(int value) { return std::clamp(value, 0, 65535); }

// Green where the sensor saw `own`, a red or blue sample: along the smoother of the two directions.
// `samples` are the direct neighbours, `same` those of the pixel's colour, two pixels away.
inline int EstimateGreen(int own, const Cross& samples, const Cross& same) {
  int bendAcross = 2 * own - same.left - same.right, bendDown = 2 * own - same.up - same.down;
  int across = std::abs(samples.left - samples.right) + std::abs(bendAcross);
  int down = std::abs(samples.up - samples.down) + std::abs(bendDown);
  int sumAcross = samples.left + samples.right, sumDown = samples.up + samples.down;
  int alongRow = (sumAcross >> 1) + (bendAcross >> 1);
  int alongColumn = (sumDown >> 1) + (bendDown >> 1);
  int both = ((bendAcross + bendDown) >> 3) + ((sumAcross + sumDown) >> 2);
  return ToSample(across < down ? alongRow : down < across ? alongColumn : both);
}

// The difference of a pixel from those of two opposite pairs of neighbours: without the outermost two, and
// where one pair lies above the other the closer pair alone.
inline int BlendDifferences(int a1, int a2, int b1, int b2) {
  int sum = a1 + a2 + b1 + b2, mean = sum >> 2;
  int lowA = std::min(a1, a2), highA = std::max(a1, a2), lowB = std::min(b1, b2), highB = std::max(b1, b2);
  int closer = highA - lowA < highB - lowB ? a1 + a2 : b1 + b2;
  int inner = sum - std::min(lowA, lowB) - std::max(highA, highB);
  bool apart = ((lowA > mean) & (highB < mean)) | ((highA < mean) & (lowB > mean));
  return (apart ? closer : inner) >> 1;
}

// Green once more, now that every pixel has all colours: each direction counts the more, the less changes
// that way. `colors` are the neighbours' values in the pixel's own colour.
inline int RefineGreen(int own, const Cross& samples, const Cross& colors, const Cross& same) {
  int down = std::abs(samples.up - samples.down) + 1, across = std::abs(samples.left - samples.right) + 1;
  auto weigh = [own](int far, int near, int change) {
    return 1.0 / (std::abs(far - own) + std::abs(near - own) + change);
  };
  auto estimate = [own](int sample, int far) { return static_cast<double>(sample + ((own - far) >> 1)); };
  double north = weigh(same.up, colors.up, down), south = weigh(same.down, colors.down, down);
  double west = weigh(same.left, colors.left, across), east = weigh(same.right, colors.right, across);
  double sum = estimate(samples.up, same.up) * north + estimate(samples.down, same.down) * south +
               estimate(samples.left, same.left) * west + estimate(samples.right, same.right) * east;
  return ToSample(static_cast<int>(sum / (north + south + west + east)));
}

inline int MedianOfThree(int a, int b, int c) {
  return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

// The median of an odd number of values, which change their places; they may be lanes. Of more than half of
// the values the smallest and the largest can't be it: they make room for the next one, until three are left.
template <size_t N, class Value>
[[gnu::always_inline]] inline void TakeMedian(Value (&values)[N], Value& median) {
  constexpr int kCount = N, kLast = kCount / 2 + 1;
  auto order = [](Value & low, Value & high) __attribute__((always_inline)) {
    Value smaller = high < low ? high : low;
    high = high < low ? low : high;
    low = smaller;
  };
#pragma GCC unroll 12
  for (int first = 0; first < kLast - 1; ++first) {
    const int pairs = (kLast - first + 1) / 2;
    for (int i = 0; i < pairs; ++i) order(values[first + i], values[kLast - i]);
    for (int i = first + 1; i <= kLast - pairs; ++i) order(values[first], values[i]);
    for (int i = first + pairs; i < kLast; ++i) order(values[i], values[kLast]);
    if (kLast + 1 + first < kCount) values[kLast] = values[kLast + 1 + first];
  }
  median = values[kLast - 1];
}

// The value, limited to what the medians of the four lines through it span. `ends` are the lines' other
// points.
struct LineEnds {
  int column, row, falling, rising;
};
inline int LimitToLines(int value, const LineEnds& a, const LineEnds& b) {
  int medians[] = {MedianOfThree(a.row, value, b.row), MedianOfThree(a.column, value, b.column),
                   MedianOfThree(a.falling, value, b.falling), MedianOfThree(a.rising, value, b.rising)};
  int low = std::min(std::min(medians[0], medians[1]), std::min(medians[2], medians[3]));
  int high = std::max(std::max(medians[0], medians[1]), std::max(medians[2], medians[3]));
  return std::min(std::max(value, low), high);
}

// The colours of a pixel from its green and the filtered differences, green minus red and green minus blue.
struct Colors {
  int red, green, blue;
};
inline Colors Rebuild(int green, int redDifference, int blueDifference) {
  int red = ToSample(green - redDifference), blue = ToSample(green - blueDifference);
  return {red, ToSample((red + blue + redDifference + blueDifference) >> 1), blue};
}

}  // namespace bayer
