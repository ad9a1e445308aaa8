// Draws the edges as dark strokes on white.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CCrayonDrawing : public TFilter<CCrayonDrawing, CCrayonDrawingParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 3, .name = 8143};

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
