// Cuts the picture into tiles with a rim and moves each by chance; a seed gives the same tiles every time.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CScatteredTiles : public TFilter<CScatteredTiles, CScatteredTilesParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 34, .name = 8186};

  bool Render(const CDIB& source, const CDIB& output, const CScatteredTilesParams& params) override;
};
