/*
 * Fills bell curves, reads a strength off a spline and looks up a table through indices, with no
 * state kept between calls.
 */
#include "imaging/processing/ValueCurves.h"

#include <algorithm>
#include <cassert>
#include <vector>

#include "foundation/drawing/SplineCurve.h"
#include "imaging/core/SaturateToInt.h"

void FillGaussianCurve(float centre, float offset, float amplitude, float sigma, std::span<float> out) {
  // Sigma must not be 0, or the entry at a whole centre becomes 0 / 0. One sigma away, about 0.61
  // of the amplitude is left.
  const float spread = 2 * sigma * sigma;
  for (size_t i = 0; i < out.size(); ++i) {
    float distance = static_cast<float>(i) - centre;
    out[i] = offset + amplitude * std::pow(2.7182817f, -(distance * distance) / spread);
  }
}

void FillGaussianCurve(double centre, double offset, double amplitude, double sigma, std::span<double> out) {
  const double spread = 2 * sigma * sigma;
  for (size_t i = 0; i < out.size(); ++i) {
    double distance = static_cast<double>(i) - centre;
    out[i] = offset + amplitude * std::exp(-(distance * distance) / spread);
  }
}

int EvaluateStrengthCurve(double fraction, int maximum) {
  // The middle point is capped: a maximum of 200 passes through 50 at 25 per cent, one of 1000
  // through 100 instead of 250.
  const POINT points[] = {{1, 1}, {25, static_cast<int>(std::min(maximum * 0.25, 100.0))}, {100, maximum}};
  CSplineCurve curve;
  curve.SetPoints(points, 3);
  curve.ComputeCoefficients();
  return SaturateToInt(curve.Evaluate(std::clamp(SaturateToInt(fraction * 100), 0, 100)));
}

void RemapTableByIndex(std::span<int> table, std::span<const int> index) {
  assert(table.size() == index.size());
  // The copy is needed because entries are overwritten while later ones still read them. {2, 0, 9}
  // with the indices {2, 0, 7} becomes {3, 2, 3}.
  const std::vector<int> old(table.begin(), table.end());
  const int count = static_cast<int>(old.size());
  std::transform(index.begin(), index.end(), table.begin(),
                 [&](int i) { return std::clamp(old[std::clamp(i, 0, count - 1)], 0, count); });
}
