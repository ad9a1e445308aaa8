// Each kind of adjustment, set weakly and strongly, and what it makes of a photo.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "tests/layers/AllKinds.h"

struct AdjustmentCase {
  const char* name;
  std::shared_ptr<const CAdjustmentLayerSettings> weak, strong;
};
// In the order of their numbers. Looks take what ColorCube.h and a table of photo effects tell.
std::vector<AdjustmentCase> MakeAdjustmentCases();

// Through the mask, unless it is empty. Empty when it can't be drawn.
CDIBHandle Adjust(const CDIBHandle& photo, const CAdjustmentLayerSettings& settings,
                  const CDIBHandle& mask = {});
