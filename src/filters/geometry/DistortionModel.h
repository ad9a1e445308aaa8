// How a lens bends a picture, and where the correction takes its points. Radii are shares of the diagonal.
#pragma once

#include <memory>

#include "filters/framework/params/LensFunModWrapper.h"
#include "platform/Types.h"

enum DistortionMode : int {
  kDistortionBarrel = 0,
  kDistortionPincushion = 1,  // the reverse
  kDistortionFisheye = 2,
};

// How strong it is; 0 leaves a picture as it is.
double GetDistortionFactor(int amount, int mode);

// From the source's radius to the corrected one, and back.
double DistortRadius(double factor, double radius);
double SolveDistortionRadius(double factor, double corrected);

// The scale, in per cent, that counts for a stored one.
constexpr int LimitDistortionScale(int scale) { return scale < 1 ? 1 : scale; }

// Points of the source become those of the corrected picture, in place, and the other way round. They count
// from the upper left corner. The profile's mapping comes last, or first.
void DistortionCorrectionMapPoints(SIZE size, int amount, int mode, int scale, POINT* points, int count,
                                   std::shared_ptr<CLensFunModWrapper> profile = {});
void DistortionCorrectionUnmapPoints(SIZE size, int amount, int mode, int scale, POINT* points, int count,
                                     std::shared_ptr<CLensFunModWrapper> profile = {});
