// Takes noise out and leaves lines and corners: hybrid medians at several distances, each taken only where it
// changes little. Colours are filtered as brightness and two differences of colour.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/DetailParams.h"

class CHybridNoiseRemoval : public TFilter<CHybridNoiseRemoval, CHybridNoiseRemovalParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 9, .name = 8154, .formats = {kFormat24, kFormat64}, .ignoresAlpha = true, .threads = true};

  // Greys of 8 and 16 bits as well, for callers that want no conversion.
  bool Render(const CDIB& source, const CDIB& output, const CHybridNoiseRemovalParams& params) override;
  int GetStripOverlap(int height, const CFilterParams* params) const override;
};
