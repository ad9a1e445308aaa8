// Curves, tables and mixes of plain numbers that filters and raw development share.
#pragma once

#include <cmath>
#include <span>

inline float LerpFloat(float a, float b, float t) { return a + (b - a) * t; }

// A bell over the places 0, 1, 2 and so on of `out`, that rises from `offset` by `amplitude` at the centre.
void FillGaussianCurve(float centre, float offset, float amplitude, float sigma, std::span<float> out);
void FillGaussianCurve(double centre, double offset, double amplitude, double sigma, std::span<double> out);

// How strong a setting is at a share of its range: gentle over the first quarter, `maximum` from 1 on. Below
// 0.01 it is 0.
int EvaluateStrengthCurve(double fraction, int maximum);

// Each entry becomes the one that the index names. Indices stay inside the table, values between 0 and its
// length. Both have the same length.
void RemapTableByIndex(std::span<int> table, std::span<const int> index);

// Marks a pixel by how many of its channels reach a limit: a third for each. High ones pull the first channel
// towards the target and the others towards 0, low ones do so with the second, and high ones win.
inline void BlendPixelByClipCount(int& first, int& second, int& third, int target, int lowLimit,
                                  int highLimit) {
  int high = (first >= highLimit) + (second >= highLimit) + (third >= highLimit);
  int low = (first <= lowLimit) + (second <= lowLimit) + (third <= lowLimit);
  if (high == 0 && low == 0) return;
  float weight = static_cast<float>(high > 0 ? high : low) * 0.33333334f;
  auto blend = [=](int& value, bool toTarget) {
    float rest = static_cast<float>(value) * (1 - weight);
    value = static_cast<int>(std::lrint(toTarget ? rest + static_cast<float>(target) * weight : rest));
  };
  blend(first, high > 0);
  blend(second, high == 0);
  blend(third, false);
}
