#include "imaging/processing/ValueCurves.h"

#include <gtest/gtest.h>

#include <array>

#include "imaging/processing/HighlightRolloff.h"

namespace {

TEST(ValueCurves, ABellStandsAtItsCentre) {
  float bell[5];
  FillGaussianCurve(2, 10, 3, 1, bell);
  for (int i = 0; i < 5; ++i) EXPECT_NEAR(bell[i], 10 + 3 * std::exp(-(i - 2) * (i - 2) / 2.0), 1e-5);
}

TEST(ValueCurves, StrengthBeginsGently) {
  struct {
    double fraction;
    int maximum, strength;
  } rows[] = {{-1, 1000, 0},   {0.005, 1000, 0},    {0.01, 1000, 1}, {0.25, 1000, 100},
              {1, 1000, 1000}, {1e300, 1000, 1000}, {0.25, 200, 50}};
  for (auto& r : rows) EXPECT_EQ(EvaluateStrengthCurve(r.fraction, r.maximum), r.strength) << r.fraction;
}

TEST(ValueCurves, TablesAreReadBeforeTheyChange) {
  std::array table = {5, 1, 2};
  RemapTableByIndex(table, std::array{0, 0, 9});
  EXPECT_EQ(table, (std::array{3, 3, 2}));
  RemapTableByIndex({}, {});
}

TEST(ValueCurves, ClippedChannelsPullTheirPixel) {
  using Pixel = std::array<int, 3>;
  struct {
    Pixel before, after;
    int target, low, high;
  } rows[] = {{{65535, 65535, 65535}, {65535, 0, 0}, 65535, 0, 65535},
              {{0, 10, 20}, {0, 92, 13}, 255, 0, 65535},
              {{0, 255, 30}, {85, 170, 20}, 255, 0, 255},
              {{1, 2, 3}, {1, 2, 3}, 255, 0, 255}};
  for (auto& r : rows) {
    Pixel pixel = r.before;
    BlendPixelByClipCount(pixel[0], pixel[1], pixel[2], r.target, r.low, r.high);
    EXPECT_EQ(pixel, r.after);
  }
}

TEST(ValueCurves, TheGainSparesTheHighlights) {
  struct {
    double value, gain, result;
  } rows[] = {{0, 3, 0}, {0.7, 1, 0.7}, {1.2, 1, 1.2}, {0.1, 2, 0.2}, {1, 2, 1.101}};
  for (auto& r : rows)
    EXPECT_NEAR(GainWithHighlightRolloffDefault(r.value, r.gain), r.result, 2e-3)
        << r.value << " by " << r.gain;
}

}  // namespace
