// Takes out single pixels: each channel becomes the median of a small neighbourhood.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/DetailParams.h"

class CMedian : public TFilter<CMedian, CMedianParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 31,
                                       .name = 8155,
                                       .formats = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat64},
                                       .threads = true,
                                       .bands = true,
                                       .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CMedianParams& params) override;
};
