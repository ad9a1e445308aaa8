// How far the settings straighten a picture without a lens profile, in the terms of CDistortionCorrection.
#pragma once

#include "platform/Types.h"

struct LensDistortionSettings;

struct ManualDistortion {
  int amount, mode;  // DistortionMode
  int scale;         // per cent: as large as it can be without showing what lies outside
};

ManualDistortion GetManualDistortion(const LensDistortionSettings& settings, SIZE size);
