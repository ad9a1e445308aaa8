/*
 * Computes missing colours for rows of samples, several lanes at a time. Green is estimated along
 * a direction, the difference between it and another colour is taken and smoothed over 17 places,
 * and the row's and the column's results are fused by how much signal and noise their lines hold.
 * Further colours then come from green plus the mean of neighbouring differences. Nothing is kept
 * between calls, so the caller has to run the steps in an order that fills the rows a later one
 * loads.
 */
#include "develop/detail/LmmseRows.h"

#include <cmath>

#include "develop/detail/Lanes.h"
#include "platform/Wide.h"

// The weight at distance k is exp(-k * k / spread), scaled so that the middle and both sides add
// up to 1. Reach 1 and spread 1 give 0.576 in the middle and 0.212 on either side. Reach must not
// exceed 8; distances beyond it keep weight 0.
LowPass MakeLowPass(int reach, float spread) {
  LowPass filter = {};
  float sum = 0;
  for (int k = 1; k <= reach; ++k) sum += filter.weights[k] = std::exp(static_cast<float>(-k * k) / spread);
  filter.weights[0] = 1 / (1 + 2 * sum);
  for (int k = 1; k <= reach; ++k) filter.weights[k] *= filter.weights[0];
  return filter;
}

// Quotients are found in floats and are exact all the same: sums stay below 2^24, and no quotient that counts
// lies nearer below a whole number than floats can tell.

WIDE void EstimateGreenCells(const GreenSources& sources, int32_t* green, CellRange cells) {
  for (int i = cells.first; i < cells.end; i += kLanes) {
    // The bounds start from the first green, so there must be at least one.
    IntLanes sum = {}, low = Load(sources.samples[sources.firstGreen] + i), high = low;
    for (int k = 0; k < sources.firstGreen; ++k) sum += Load(sources.samples[k] + i) * sources.weights[k];
    for (int k = sources.firstGreen; k < sources.count; ++k) {
      IntLanes sample = Load(sources.samples[k] + i);
      sum += sample * sources.weights[k];
      low = Smaller(low, sample), high = Larger(high, sample);
    }
    // The weighted sum can overshoot: 840 by a divisor of 4 is 210, which greens of 100 and 120
    // hold down to 120.
    Store(green + i, Larger(low, Smaller(ToInt(ToFloat(sum) / sources.divisor), high)));
  }
}

WIDE void SubtractColor(const NeighbourSources& sources, float* difference, CellRange cells) {
  const int count = sources.count;
  for (int i = cells.first; i < cells.end; i += kLanes) {
    IntLanes green = Load(sources.green + i), color;
    if (count == 0) {
      color = Load(sources.own + i);
    } else {
      // Own green plus the neighbours' mean of colour minus green, with a single division. Green
      // 500 and neighbours at -100 and -60 give (1000 - 160) / 2 = 420.
      IntLanes sum = green * count;
      for (int k = 0; k < count; ++k) sum += Load(sources.samples[k] + i) - Load(sources.greens[k] + i);
      color = ToInt(ToFloat(sum) / static_cast<float>(count));
      color = Smaller(Larger(color, IntLanes{}), IntLanes{} + 65535);
    }
    Store(difference + i, ToFloat(green - color) * kSampleScale);
  }
}

WIDE void SmoothCells(const LowPass& filter, const float* const* places, float* smooth, float* error,
                      CellRange cells) {
  const float* at[17];
  for (int k = 0; k < 17; ++k) at[k] = places[k];
  const LowPass own = filter;
  for (int i = cells.first; i < cells.end; i += kLanes) {
    FloatLanes value = Load(at[8] + i), sum = value * own.weights[0];
#pragma GCC unroll 8
    // Places beyond the filter's reach are loaded too, so all 17 pointers must be valid.
    for (int k = 1; k <= 8; ++k) sum += (Load(at[8 - k] + i) + Load(at[8 + k] + i)) * own.weights[k];
    Store(smooth + i, sum);
    Store(error + i, (value - sum) * (value - sum));
  }
}

namespace {

// How much the differences of a line vary, and how much of that is noise.
struct Variances {
  FloatLanes signal, noise;
};
LANES Variances Measure(const LineSources& line, int i) {
  FloatLanes smooth[9], mean = {}, signal = {}, noise = {};
#pragma GCC unroll 9
  for (int k = 0; k < 9; ++k) mean += smooth[k] = Load(line.smooth[k] + i);
  mean *= 0.11111111f;
#pragma GCC unroll 9
  // Neither sum is divided by nine, since only their proportions matter to the fusion.
  for (int k = 0; k < 9; ++k) signal += (smooth[k] - mean) * (smooth[k] - mean);
#pragma GCC unroll 9
  for (int k = 0; k < 9; ++k) noise += Load(line.error[k] + i);
  // Keeps the divisors in FuseDirections above 0 where a line is flat.
  return {signal + 1e-7f, noise + 1e-7f};
}

}  // namespace

WIDE void FuseDirections(const FuseSources& sources, const FuseTargets& targets, CellRange cells) {
  const FuseSources from = sources;
  const FuseTargets to = targets;
  for (int i = cells.first; i < cells.end; i += kLanes) {
    Variances row = Measure(from.lines[0][0], i), column = Measure(from.lines[0][1], i);
    const Variances blueRow = Measure(from.lines[1][0], i), blueColumn = Measure(from.lines[1][1], i);
    // The noisier colour counts.
    const IntLanes isBlue = row.noise + column.noise <= blueRow.noise + blueColumn.noise;
    row = {isBlue ? blueRow.signal : row.signal, isBlue ? blueRow.noise : row.noise};
    column = {isBlue ? blueColumn.signal : column.signal, isBlue ? blueColumn.noise : column.noise};

    FloatLanes estimates[2], errors[2];
    const Variances* variances[2] = {&row, &column};
    for (int k = 0; k < 2; ++k) {
      const FloatLanes &signal = variances[k]->signal, &noise = variances[k]->noise, all = signal + noise;
      const FloatLanes own = Load(from.own[k] + i), smooth = Load(from.lines[from.color][k].smooth[4] + i);
      // The noisier the line, the more its smoothed value counts. Signal 3 and noise 1 turn 0.2
      // and a smooth 0.1 into 0.175, with an error of 0.75.
      estimates[k] = (own * signal + smooth * noise) / all;
      errors[k] = signal * noise / all;
    }
    // Weights are crossed: each estimate is multiplied by the other's error, so the surer one
    // prevails.
    const FloatLanes difference =
        (errors[1] * estimates[0] + errors[0] * estimates[1]) / (errors[1] + errors[0]);
    const FloatLanes green = (column.noise * (ToFloat(Load(from.green[0] + i)) * kSampleScale) +
                              row.noise * (ToFloat(Load(from.green[1] + i)) * kSampleScale)) /
                             (column.noise + row.noise);
    const FloatLanes own = green - difference;
    Store(to.green + i, green);
    Store(to.own + i, own);
    // The sign turns here: the inputs were green minus colour, while AddDifferences needs colour
    // minus green.
    Store(to.difference + i, own - green);
  }
}

WIDE void AddDifferences(const float* const* differences, int count, const float* green, float* color,
                         CellRange cells) {
  for (int i = cells.first; i < cells.end; i += kLanes) {
    // Needs a count of at least 1.
    FloatLanes sum = Load(differences[0] + i);
    for (int k = 1; k < count; ++k) sum += Load(differences[k] + i);
    Store(color + i, sum / static_cast<float>(count) + Load(green + i));
  }
}

WIDE void ScaleSamples(const int32_t* samples, float* scaled, CellRange cells) {
  for (int i = cells.first; i < cells.end; i += kLanes)
    Store(scaled + i, ToFloat(Load(samples + i)) * kSampleScale);
}

WIDE void ToWords(const float* color, int32_t* words, CellRange cells) {
  for (int i = cells.first; i < cells.end; i += kLanes) {
    FloatLanes value = Load(color + i) * 65535.0f + 0.5f;
    // What is no number becomes 0.
    value = value > 0.0f ? value : FloatLanes{};
    // Capped before the conversion, as 1.0 has become 65535.5.
    Store(words + i, ToInt(Smaller(value, FloatLanes{} + 65535.0f)));
  }
}
