// An aged photograph: its brightness on brown, cloudy, grainy paper.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

class COld : public TFilter<COld, COldParams> {
 public:
  static constexpr FilterInfo kInfo = {.name = 8180};

  bool Render(const CDIB& source, const CDIB& output, const COldParams& params) override;

 private:
  CDIBHandle MakePaper(const Progress& progress);
};
