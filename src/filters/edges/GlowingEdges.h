// Draws the edges in a colour over the picture.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CGlowingEdges : public TFilter<CGlowingEdges, CGlowingEdgesParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 16, .name = 8176, .overlap = 3};

  bool Render(const CDIB& source, const CDIB& output, const CGlowingEdgesParams& params) override;
};
