// Where a picture is to be sharpened more or less than elsewhere. The settings of a development tell: they
// lie above the filters, so the answer comes from there.
#pragma once

#include <vector>

#include "imaging/core/Pixels.h"

class CDevelopParams;

struct LocalSharpness {
  struct Adjustment {
    CDIBHandle mask;  // 8 bits, as large as it likes
    int sharpness;    // three times as many per cent are added where the mask is white
  };

  bool isActive = false;  // else there is one strength for all
  std::vector<Adjustment> adjustments;
  SIZE maskSize = {};    // by which positions are scaled
  RECT updateRect = {};  // only this part of the whole picture is wanted, unless it is empty;
  RECT maskRect = {};    // it lies here in the masks

  CDIBHandle shownMask;  // is painted over the result
  Bgr24 color8 = {};
  Rgba64 color16 = {};
};

LocalSharpness GetLocalSharpness(const CDevelopParams& params, bool showMask);
