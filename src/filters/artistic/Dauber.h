// Paints the picture anew with short, winding strokes, each in the average colour of what it covers. A seed
// gives the same strokes every time.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CDauber : public TFilter<CDauber, CDauberParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 5, .name = 8146};

  bool Render(const CDIB& source, const CDIB& output, const CDauberParams& params) override;
};
