#include "develop/corrections/ManualDistortion.h"

#include <algorithm>
#include <cmath>

#include "develop/settings/DevelopSettings.h"
#include "filters/geometry/DistortionModel.h"
#include "imaging/core/SaturateToInt.h"

ManualDistortion GetManualDistortion(const LensDistortionSettings& settings, SIZE size) {
  const int correction = settings.nCorrection;
  if (correction < 0) {
    ManualDistortion distortion = {.amount = SaturateToInt(std::abs(double{1} * correction)),
                                   .mode = kDistortionPincushion,
                                   .scale = 100 - correction / 10};
    if (!settings.bLegacyScaleCalculation) {
      // The corners move inwards the furthest, and are to come back to the frame's. Beyond a certain radius
      // the strongest corrections would turn the picture inside out.
      const double factor = GetDistortionFactor(distortion.amount, distortion.mode);
      const double corner = std::min(0.5, std::sqrt(-1 / (3 * factor)));
      distortion.scale =
          std::max(distortion.scale, SaturateToInt(std::ceil(50 / DistortRadius(factor, corner))));
    }
    return distortion;
  }
  ManualDistortion distortion = {.amount = correction, .mode = kDistortionBarrel, .scale = 100};
  if (settings.bLegacyScaleCalculation) {
    distortion.scale -= correction / 14;
  } else if (correction != 0 && size.cx > 0 && size.cy > 0) {
    // The middle of the longer side is to touch the frame.
    double edge = std::min(size.cx, size.cy) * 0.5 / std::hypot(size.cx, size.cy);
    distortion.scale = SaturateToInt(SolveDistortionRadius(correction * 0.01, edge) * 100 / edge);
  }
  return distortion;
}
