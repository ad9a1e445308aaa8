// How much a neighbour counts that differs by so much from the sample in the middle.
#pragma once

#include <cstdint>
#include <vector>

// Weights are fixed-point numbers with so many bits behind the point. A width of 0 lets only equal samples
// count, and so does what is no number.
class RangeWeightTable {
 public:
  explicit RangeWeightTable(int range);  // the largest difference: 255 or 65535; all weights are 0

  void FillCauchy(int bits, double width);
  void FillGaussian(int bits, double base, double sigma);
  void FillPower(int bits, double width, double power);
  void FillBox(int width);  // 1 or 0, whatever the bits
  // Weights that fall with the distance as well, one table for each offset up to the radius.
  void FillSpatialRange(int bits, double base, double rangeSigma, double spatialSigma, int radius);

  // The weights for a neighbour at the offset, from -range to range. Without a spatial fill any offset has
  // the same.
  const uint32_t* GetWeights(int dx, int dy) const;
  uint32_t GetLargest() const;

 private:
  template <class WeightAt>
  void Fill(int radius, const WeightAt& weightAt);

  const int m_range;
  int m_radius = 0;  // 0: one table for all
  std::vector<uint32_t> m_weights;
};
