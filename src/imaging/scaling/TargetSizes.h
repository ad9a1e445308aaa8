// Decides how large pictures become, in pixels and on paper.
#pragma once

#include "platform/Types.h"

enum TargetSizeMode : int {
  kTargetFit = 0,          // inside the box; without `keepShape` the box itself
  kTargetShortSide = 1,    // the shorter sides become equal; without `keepShape` the box, turned as the image
  kTargetLongerSide = 2,   // the box's height becomes the longer side
  kTargetShorterSide = 3,  // the box's height becomes the shorter side
};

// The size for an image and a box; the box for any other mode.
SIZE ComputeTargetSize(SIZE image, SIZE box, int mode, bool keepShape);

enum ScaledSizeMode : int {
  kScaledToWidth = 0,
  kScaledToHeight = 1,
  kScaledInside = 2,
  kScaledCover = 3,
};

// The image's shape by one side of the box or both; 0 x 0 for any other mode.
SIZE ComputeScaledSize(SIZE image, SIZE box, int mode);

// The image's shape inside the box, never larger than the image. A side of 0 puts no limit.
SIZE FitSizeKeepingAspect(SIZE box, SIZE image);
// The image's shape with so many pixels.
SIZE ScaleSizeToPixelCount(int pixels, SIZE image);

enum LengthUnit : int { kPixels = 0, kInches = 1, kCentimetres = 2 };
enum ResolutionUnit : int { kPerInch = 2, kPerCentimetre = 3 };

struct Resolution {
  double pixels;
  int unit;
};

struct Lengths {
  double x, y;
};

Lengths UnitsToPixels(Lengths lengths, int unit, Resolution resolution);
Lengths PixelsToUnits(Lengths pixels, int unit, Resolution resolution);
Lengths ConvertSizeUnits(Lengths lengths, int fromUnit, Resolution from, int toUnit, Resolution to);
