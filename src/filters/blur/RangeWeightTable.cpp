/*
 * Computes weights for sample differences ahead of time, so that using one is a mere lookup. Each
 * public fill hands its formula to Fill, which replaces all tables, and GetWeights points into
 * them. Such a pointer must not outlive the next fill, which may move the storage.
 */
#include "filters/blur/RangeWeightTable.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

// So that a window's sum stays within 64 bits. Where a weight would be larger, all others are 0 beside it.
constexpr double kMost = 1 << 28;

}  // namespace

RangeWeightTable::RangeWeightTable(int range) : m_range(range), m_weights(2 * range + 1) {}

// Tables follow each other with dx running fastest. Weights are the same for either sign of an
// offset or difference, so only those from 0 are computed.
template <class WeightAt>
void RangeWeightTable::Fill(int radius, const WeightAt& weightAt) {
  m_radius = radius;
  m_weights.resize((size_t{1} + radius) * (radius + 1) * (2 * m_range + 1));
  uint32_t* middle = m_weights.data() + m_range;
  for (int dy = 0; dy <= radius; ++dy) {
    for (int dx = 0; dx <= radius; ++dx, middle += 2 * m_range + 1)
      for (int i = 0; i <= m_range; ++i)
        middle[i] = middle[-i] = static_cast<uint32_t>(std::min(weightAt(i, dx, dy), kMost));
  }
}

namespace {

// A weight as it is stored; equal samples count fully where the formula says nothing.
double ToFixedPoint(double weight, int bits, int difference) {
  return std::ldexp(weight >= 0 ? weight : difference == 0 ? 1 : 0, bits);
}

}  // namespace

// A difference of half the width, as a share of the range, weighs half the peak, which is 2 / (pi
// * width) and not 1.
void RangeWeightTable::FillCauchy(int bits, double width) {
  Fill(0, [=, this](int i, int, int) {
    double x = static_cast<double>(i) / m_range;
    return ToFixedPoint((width / 2) / ((x * x + width * width / 4) * std::numbers::pi), bits, i);
  });
}

// A difference of sigma, as a share of the range, weighs 1 / base.
void RangeWeightTable::FillGaussian(int bits, double base, double sigma) {
  Fill(0, [=, this](int i, int, int) {
    double x = static_cast<double>(i) / m_range;
    return ToFixedPoint(std::pow(base, -(x * x / (sigma * sigma))), bits, i);
  });
}

// The width counts in sample levels here: at width 10 and power 2, a difference of 10 weighs 0.25.
void RangeWeightTable::FillPower(int bits, double width, double power) {
  Fill(0, [=](int i, int, int) { return ToFixedPoint(std::pow(i / width + 1, -power), bits, i); });
}

void RangeWeightTable::FillBox(int width) {
  Fill(0, [=](int i, int, int) { return i <= std::max(width, 0) ? 1.0 : 0.0; });
}

void RangeWeightTable::FillSpatialRange(int bits, double base, double rangeSigma, double spatialSigma,
                                        int radius) {
  radius = std::max(radius, 0);
  double range = std::max(rangeSigma, 0.000001), spatial = std::max(spatialSigma, 0.000001);
  // Makes the squared distance 1 at the radius along an axis; the minimum avoids 0 / 0 at radius
  // 0.
  double reach = std::max(double{1} * radius * radius, 1.0);
  Fill(radius, [=, this](int i, int dx, int dy) {
    double x = static_cast<double>(i) / m_range, distance = dx * dx + dy * dy;
    double exponent = -distance / reach / (2 * spatial * spatial) - x * x / (range * range);
    return ToFixedPoint(std::pow(base, exponent), bits, i);
  });
}

// At radius 2 the offset (-1, 2) gives table 2 * 3 + 1 = 7. After a spatial fill, offsets must
// stay within the radius.
const uint32_t* RangeWeightTable::GetWeights(int dx, int dy) const {
  size_t table = m_radius == 0 ? 0 : size_t{1} * std::abs(dy) * (m_radius + 1) + std::abs(dx);
  return m_weights.data() + table * (2 * m_range + 1) + m_range;
}

uint32_t RangeWeightTable::GetLargest() const {
  return *std::max_element(m_weights.begin(), m_weights.end());
}
