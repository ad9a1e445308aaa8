// The loop over a picture that isn't raw: exposure, light, levels and white balance, then its colours.
#pragma once

#include "develop/render/ColorSteps.h"
#include "develop/render/LocalLight.h"
#include "develop/render/ToneCurveTables.h"
#include "develop/render/ToneRows.h"
#include "develop/render/ToneTables.h"

struct ToneJob {
  const ToneFrame& frame;
  const CDevelopParams& params;
  const LocalExposureTable* localExposures = nullptr;  // null: all places get the same
  const CAdvancedColorProcessor* colors = nullptr;     // null: they stay
  const ToneCurveTables* toneCurves = nullptr;         // null: there are none
  const LocalLight* light = nullptr;                   // null: it stays
};

// False when it was stopped.
bool RunTonePass(const ToneJob& job);
