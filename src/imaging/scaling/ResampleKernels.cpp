#include "imaging/scaling/ResampleKernels.h"

#include <cmath>
#include <numbers>

double BoxKernel(double x) { return x > -0.5 && x <= 0.5 ? 1 : 0; }

double TriangleKernel(double x) {
  double t = std::abs(x);
  return t < 1 ? 1 - t : 0;
}

double HermiteKernel(double x) {
  double t = std::abs(x);
  return t < 1 ? (2 * t - 3) * t * t + 1 : 0;
}

double QuadraticKernel(double x) {
  double t = std::abs(x);
  if (t < 0.5) return 0.75 - t * t;
  return t < 1.5 ? 0.5 * (t - 1.5) * (t - 1.5) : 0;
}

double BSplineKernel(double x) {
  double t = std::abs(x);
  if (t < 1) return 0.5 * t * t * t - t * t + 2.0 / 3;
  return t < 2 ? (2 - t) * (2 - t) * (2 - t) / 6 : 0;
}

namespace {

double Sinc(double u) {
  if (u == 0) return 1;
  u *= std::numbers::pi;
  return std::sin(u) / u;
}

}  // namespace

double Lanczos3Kernel(double x) {
  double t = std::abs(x);
  return t < 3 ? Sinc(t) * Sinc(t / 3) : 0;
}

double MitchellKernel(double x) {
  double t = std::abs(x);
  if (t < 1) return (7 * t * t * t - 12 * t * t + 16.0 / 3) / 6;
  return t < 2 ? (-7.0 / 3 * t * t * t + 12 * t * t - 20 * t + 32.0 / 3) / 6 : 0;
}
