#include "develop/corrections/ManualDistortion.h"

#include <algorithm>
#include <cmath>

#include "develop/settings/DevelopSettings.h"
#include "filters/geometry/DistortionModel.h"
#include "imaging/core/SaturateToInt.h"

ManualDistortion GetManualDistortion(const LensDistortionSettings& settings, SIZE size) {
  const int correction = settings.nCorrection;
  if (correction < 0) {
    return {.amount = SaturateToInt(std::abs(double{1} * correction)),
            .mode = kDistortionPincushion,
            .scale = 100 - correction / 10};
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
