// The steepness of each channel, as a picture: flat areas become black.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class CSobel : public TFilter<CSobel, CSobelParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 2, .name = 8167, .threads = true, .bands = true};

  bool Render(const CDIB& source, const CDIB& output, const CSobelParams& params) override;
};
