// Strokes of paint: every pixel becomes the average of those around it whose brightness is the most frequent.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class COilPaint : public TFilter<COilPaint, COilPaintParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 17, .name = 8156, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const COilPaintParams& params) override;
  int GetStripOverlap(int /*height*/, const CFilterParams* params) const override {
    return std::max(0, Own(params).m_nRadius);
  }
};
