#include "filters/geometry/DistortionModel.h"

#include <cmath>

#include "foundation/drawing/Points.h"
#include "imaging/core/SaturateToInt.h"

namespace {

struct Frame {
  explicit Frame(SIZE size)
      : width(size.cx),
        diagonal(std::sqrt(double{1} * size.cx * size.cx + double{1} * size.cy * size.cy)),
        centerX(size.cx / 2),
        centerY(size.cy / 2) {}

  POINT At(double dx, double dy) const {
    return {SaturateToInt(dx + centerX + 0.5), SaturateToInt(dy + centerY + 0.5)};
  }

  double width, diagonal;
  int centerX, centerY;
};

// A frame without pixels has no lens to correct.
double GetFactor(SIZE size, int amount, int mode) {
  return size.cx > 0 && size.cy > 0 ? GetDistortionFactor(amount, mode) : 0;
}

bool IsRadial(int mode) { return mode == kDistortionBarrel || mode == kDistortionPincushion; }

// Where the profile takes the point; its green where the channels go apart.
FloatPoint MapThrough(CLensFunModWrapper& profile, POINT point) {
  float positions[6] = {};
  profile.MapPositions(static_cast<float>(point.x), static_cast<float>(point.y), 1, 1, positions);
  const float* green = profile.MapsChannelsApart() ? positions + 2 : positions;
  return {green[0], green[1]};
}

}  // namespace

double GetDistortionFactor(int amount, int mode) {
  if (IsRadial(mode)) return (mode == kDistortionBarrel ? 0.01 : -0.01) * amount;
  return amount * 1.8 * 0.0174532925;
}

double DistortRadius(double factor, double radius) { return (factor * radius * radius + 1) * radius; }

// The roots of factor r^3 + r - corrected, by Cardano.
double SolveDistortionRadius(double factor, double corrected) {
  if (factor == 0) return corrected;
  double a = 1 / factor, q = -(a * corrected);
  double discriminant = a * a * a * 0.037037037037037035 + q * q * 0.25;
  if (discriminant > 0) {
    auto cubeRoot = [](double x) { return std::copysign(std::pow(std::abs(x), 0.3333333333333333), x); };
    double root = std::sqrt(discriminant);
    return cubeRoot(-(q * 0.5) - root) + cubeRoot(root - q * 0.5);
  }

  double length = std::sqrt(q * q * 0.25 - discriminant);
  double m = std::pow(length, 0.3333333333333333);
  double angle = std::acos(-(q / (2 * length))) * 0.3333333333333333;
  double c = std::cos(angle), s = std::sin(angle);
  const double roots[] = {m * 2 * c, -m * (c + std::sqrt(3.0) * s), -m * (c - std::sqrt(3.0) * s)};
  // A later root wins with a signed difference, so a larger one always does: stored settings count on it.
  double root = roots[0], distance = std::abs(corrected - root);
  for (int i : {1, 2}) {
    if (!(roots[i - 1] < 0 || (roots[i] > 0 && corrected - roots[i] < distance))) continue;
    root = roots[i], distance = std::abs(corrected - root);
  }
  return root;
}

void DistortionCorrectionMapPoints(SIZE size, int amount, int mode, int scale, POINT* points, int count,
                                   std::shared_ptr<CLensFunModWrapper> profile) {
  const Frame frame(size);
  const double factor = GetFactor(size, amount, mode), zoom = LimitDistortionScale(scale) * 0.01;
  for (POINT* point = points; point < points + count; ++point) {
    double dx = double{1} * point->x - frame.centerX, dy = double{1} * point->y - frame.centerY;
    double distance = std::sqrt(dy * dy + dx * dx);
    if (factor != 0 && IsRadial(mode)) {
      double angle = std::atan2(dy, dx);
      double radius = DistortRadius(factor, distance / frame.diagonal) * frame.diagonal;
      *point = frame.At(std::cos(angle) * radius * zoom, std::sin(angle) * radius * zoom);
    } else if (factor != 0 && mode == kDistortionFisheye) {
      double view = distance * (factor / frame.width);
      double stretch = view == 0 ? 1 : std::tan(view) / view;
      *point = frame.At(stretch * dx * zoom, stretch * dy * zoom);
    }
    if (!profile) continue;
    FloatPoint mapped = MapThrough(*profile, *point);
    *point = {SaturateToInt(mapped.x), SaturateToInt(mapped.y)};
  }
}

void DistortionCorrectionUnmapPoints(SIZE size, int amount, int mode, int scale, POINT* points, int count,
                                     std::shared_ptr<CLensFunModWrapper> profile) {
  const Frame frame(size);
  const double factor = GetFactor(size, amount, mode), zoom = 100.0 / LimitDistortionScale(scale);
  for (POINT* point = points; point < points + count; ++point) {
    DoublePoint from = {double{1} * point->x, double{1} * point->y};
    if (profile) {
      FloatPoint mapped = MapThrough(*profile, *point);
      from = {mapped.x, mapped.y};
      *point = {SaturateToInt(std::nearbyint(from.x)), SaturateToInt(std::nearbyint(from.y))};
    }
    if (factor == 0) continue;
    double dx = (from.x - frame.centerX) * zoom, dy = (from.y - frame.centerY) * zoom;
    if (IsRadial(mode)) {
      double angle = std::atan2(dy, dx);
      double radius = SolveDistortionRadius(factor, std::sqrt(dy * dy + dx * dx) / frame.diagonal);
      *point =
          frame.At(std::cos(angle) * (radius * frame.diagonal), std::sin(angle) * (radius * frame.diagonal));
    } else if (mode == kDistortionFisheye) {
      dx *= zoom, dy *= zoom;
      double view = std::sqrt(dy * dy + dx * dx) * (factor / frame.width);
      double shrink = view == 0 ? 1 : std::atan(view) / view;
      *point = frame.At(shrink * dx, shrink * dy);
    }
  }
}
