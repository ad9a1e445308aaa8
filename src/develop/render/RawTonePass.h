// The loop over a raw picture: first from the camera's channels to colours of the working space, then tones
// and colours of these, on to the picture's own space.
#pragma once

#include "develop/render/CameraRows.h"
#include "develop/render/ColorSteps.h"
#include "develop/render/ToneRows.h"

struct RawToneJob {
  const ToneFrame& frame;
  const CDevelopParams& params;
  const DevelopRenderRequest& request;
  const RawColorRenderer& renderer;
  const CAdvancedColorProcessor* colors;  // null: they stay
  const ToneCurveTables* toneCurves;      // null: there are none
  const LocalLight* light;                // null: it stays
  CDIBHandle edgeMask;                    // where fringes may be; covers what the source does
  bool rendersCamera, finishes;
  bool leavesOutputSpace;  // to a later filter
};

// False when it was stopped.
bool RunRawTonePass(const RawToneJob& job);
