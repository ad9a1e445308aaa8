// The outline of a picture as its development turns and bends it, for whoever draws it.
#pragma once

#include <vector>

#include "platform/Types.h"

class CDevelopParams;
struct DevelopRenderRequest;

// Five corners, of which the last is the first again; a border that bulges has a point for each pixel. No
// points for a picture without pixels.
struct DevelopedOutline {
  std::vector<POINT> points;
  POINT centre = {};
  SIZE size = {};
};

// The scale is that of the outline against the picture.
DevelopedOutline ComputeDevelopedOutline(SIZE size, const CDevelopParams& params,
                                         const DevelopRenderRequest& request, double scale);
// The same, but a bulging border has as many points as its outline has pixels.
DevelopedOutline ComputeScaledDevelopedOutline(SIZE size, const CDevelopParams& params,
                                               const DevelopRenderRequest& request, double scale);
