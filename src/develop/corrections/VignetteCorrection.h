// Brightens the corners that a lens has left dark, or darkens them.
//   CVignetteCorrectionParams params({.m_nRadius = 60, .m_nStrength = 30});
//   CDIBHandle even = CVignetteCorrection().Run(image, &params);
#pragma once

#include "develop/corrections/VignetteGains.h"
#include "develop/settings/RawParams.h"
#include "filters/framework/FilterOf.h"

// Keeps what depends on the size and the settings, so that the next picture of that kind takes less time.
class CVignetteCorrection : public TFilter<CVignetteCorrection, CVignetteCorrectionParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormat24, kFormat64}};

  void EnableCache(bool enable) override;

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;

 private:
  // What each level becomes, for each of the 256 gains.
  template <class Level>
  struct Levels {
    static constexpr int kPerGain = 257;  // the last one stands twice, for those between two
    int top = 0;
    bool darkens = false;
    std::vector<Level> table;  // empty until it is asked for

    void Fill(int newTop, bool newDarkens);
  };

  bool Render(const CDIB& source, const CDIB& output, const CVignetteCorrectionParams& params) override;

  VignetteGainsShape m_shape;
  CDIBHandle m_gains;
  Levels<uint8_t> m_levels8;
  Levels<uint16_t> m_levels16;
};
