/*
 * Works out the pixel size of a scaled picture from its own size, a box and a mode, and converts
 * lengths between pixels, inches and centimetres. The functions share no state, so they can be
 * called in any order. ComputeTargetSize hands the fitting mode to ComputeScaledSize, and both
 * divide in floating point: a zero side in the divisor yields infinity or NaN, which Round turns
 * into 0.
 */
#include "imaging/scaling/TargetSizes.h"

#include <algorithm>
#include <cmath>

#include "platform/text/Numbers.h"

namespace {

// A side that no image can have, which comes from images without pixels, becomes 0.
LONG Round(double side) { return side < INT32_MAX ? static_cast<LONG>(side + 0.5) : 0; }

// The order counts: it decides which way halves fall.
LONG Scale(double side, double by, double to) { return Round(side / by * to); }

}  // namespace

SIZE ComputeScaledSize(SIZE image, SIZE box, int mode) {
  SIZE byWidth = {box.cx, Scale(box.cx, image.cx, image.cy)};
  SIZE byHeight = {Scale(box.cy, image.cy, image.cx), box.cy};
  // An image of 400 x 300 (1.33) is wider than a box of 200 x 200 (1), so inside gives 200 x 150
  // and cover 267 x 200.
  bool isWider = static_cast<double>(image.cx) / image.cy >= static_cast<double>(box.cx) / box.cy;
  switch (mode) {
    case kScaledToWidth: return byWidth;
    case kScaledToHeight: return byHeight;
    case kScaledInside: return isWider ? byWidth : byHeight;
    case kScaledCover: return isWider ? byHeight : byWidth;
    default: return {};
  }
}

SIZE FitSizeKeepingAspect(SIZE box, SIZE image) {
  if (image.cx < 1 || image.cy < 1) return image;
  if (!box.cx) box.cx = image.cx;
  if (!box.cy) box.cy = image.cy;
  SIZE size = image;
  // Compares the shapes by cross products, in 64 bits against overflow. For 400 x 300 in 200 x
  // 200, 60000 < 80000, so the width is the limit.
  if (int64_t{box.cx} * image.cy < int64_t{box.cy} * image.cx) {
    if (box.cx < image.cx) size = {box.cx, MulDiv(image.cy, box.cx, image.cx)};
  } else if (box.cy < image.cy) {
    size = {MulDiv(image.cx, box.cy, image.cy), box.cy};
  }
  // MulDiv can round a thin side to 0: 1000 x 1 in 100 x 100 would become 100 x 0.
  return {std::max(size.cx, 1), std::max(size.cy, 1)};
}

SIZE ScaleSizeToPixelCount(int pixels, SIZE image) {
  if (image.cx < 1 || image.cy < 1) return image;
  // The area grows with the square of the scale: 400 x 300 to 30000 pixels gives 0.5, so 200 x
  // 150.
  double scale = std::sqrt(pixels / (double{1} * image.cx * image.cy));
  auto side = [&](LONG of) { return static_cast<LONG>(std::clamp(of * scale, 1.0, double{INT32_MAX})); };
  return {side(image.cx), side(image.cy)};
}

SIZE ComputeTargetSize(SIZE image, SIZE box, int mode, bool keepShape) {
  // Both put the box's height on one side and ignore its width: for 400 x 300 and a height of 200
  // they are 200 x 150 and 267 x 200.
  SIZE fromWidth = {box.cy, Scale(image.cy, image.cx, box.cy)};
  SIZE fromHeight = {Scale(image.cx, image.cy, box.cy), box.cy};
  switch (mode) {
    case kTargetFit: return keepShape ? ComputeScaledSize(image, box, kScaledInside) : box;
    case kTargetShortSide: {
      auto [shorter, longer] = std::minmax({box.cx, box.cy});
      if (!keepShape) return image.cy <= image.cx ? SIZE{longer, shorter} : SIZE{shorter, longer};
      double scale = static_cast<double>(shorter) / std::min(image.cx, image.cy);
      return {Round(image.cx * scale), Round(image.cy * scale)};
    }
    case kTargetLongerSide: return image.cx > image.cy ? fromWidth : fromHeight;
    case kTargetShorterSide: return image.cx < image.cy ? fromWidth : fromHeight;
    default: return box;
  }
}

namespace {

// How many of the resolution's units make one of the length's.
double UnitFactor(int unit, int resolutionUnit) {
  if (unit == kInches && resolutionUnit == kPerCentimetre) return 2.54;
  if (unit == kCentimetres && resolutionUnit == kPerInch) return 0.3937008;
  return 1;
}

}  // namespace

Lengths UnitsToPixels(Lengths lengths, int unit, Resolution resolution) {
  if (unit == kPixels) return lengths;
  double factor = UnitFactor(unit, resolution.unit);
  return {factor * lengths.x * resolution.pixels, factor * lengths.y * resolution.pixels};
}

Lengths PixelsToUnits(Lengths pixels, int unit, Resolution resolution) {
  if (unit == kPixels) return pixels;
  double perUnit = resolution.pixels * UnitFactor(unit, resolution.unit);
  return {pixels.x / perUnit, pixels.y / perUnit};
}

Lengths ConvertSizeUnits(Lengths lengths, int fromUnit, Resolution from, int toUnit, Resolution to) {
  // The pixel count is what stays: 2 inches at 300 per inch are 600 pixels, which at 150 per inch
  // are 4 inches.
  return PixelsToUnits(UnitsToPixels(lengths, fromUnit, from), toUnit, to);
}
