/*
 * Makes two tables of weights by hue, one for rises of saturation and one for falls. In each, a
 * hue takes the lowest weight that three dips around red and orange leave it.
 */
#include "develop/color/AdvancedColorTables.h"

#include <algorithm>

#include "imaging/processing/ValueCurves.h"

namespace {

std::vector<float> MakeWeights(const AdvancedColorTables::Shape& shape, float depth, int count) {
  const auto hues = static_cast<float>(count);
  struct {
    float centre;
    int height, width;
  } dips[] = {{hues * 0.054F, shape.heightA, shape.widthA},
              {hues * 0.001F, shape.heightB, shape.widthB},
              {hues * 0.999F, shape.heightB, shape.widthB}};
  std::vector<float> weights(count, 1), curve(count);
  for (auto& dip : dips) {
    FillGaussianCurve(dip.centre, 0, static_cast<float>(dip.height) * 0.01F * depth,
                      static_cast<float>(dip.width) * 0.01F * 20, curve);
    for (int i = 0; i < count; ++i) weights[i] = std::min(weights[i], 1 - curve[i]);
  }
  return weights;
}

}  // namespace

void AdvancedColorTables::Build(const Shape& shape, int count) {
  // A fresh object already holds the default shape, so without IsBuilt() the tables for that shape
  // would never be made.
  if (shape == m_shape && IsBuilt()) return;
  // Both are finished before either is stored, so a failed allocation leaves the old pair whole.
  std::vector<float> forMore = MakeWeights(shape, 1, count), forLess = MakeWeights(shape, 0.33333334F, count);
  m_forMore = std::move(forMore), m_forLess = std::move(forLess);
  m_shape = shape;
}
