#include "develop/light/LCELightCurve.h"

#include <cmath>

void CLCELightCurve::MakeGaussianCurve(double center, double base, double height, double sigma,
                                       bool flatBelow, bool flatAbove, std::span<double> curve) {
  const double last = curve.size() > 1 ? static_cast<double>(curve.size() - 1) : 1;
  for (size_t i = 0; i < curve.size(); ++i) {
    const double x = static_cast<double>(i) / last, away = x - center;
    const bool isFlat = (flatBelow && x < center) || (flatAbove && x > center);
    curve[i] = base + height * (isFlat ? 1 : std::exp(-(away * away) / (2 * sigma * sigma)));
  }
}
