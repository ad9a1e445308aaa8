// Local contrast for rows of pixels: the gains, and what comes behind them.
#pragma once

#include "develop/light/LocalContrastGains.h"
#include "filters/framework/params/DetailParams.h"
#include "imaging/core/Pixels.h"

class LocalContrastRows {
 public:
  // Both curves of the settings have 256 entries. `full` is the largest value of a channel.
  LocalContrastRows(const LCEFields& settings, int full);

  // How dark and how bright the surroundings are, for each pixel of a row.
  struct Surroundings {
    const uint8_t *dark, *bright;
  };
  // `counts` gets the levels of the result where somebody wants them: all greys, and the luminance of 64-bit
  // pixels that didn't go through the curve table.
  template <class Pixel>
  void Enhance(const Pixel* from, Pixel* to, int count, const Surroundings& around, uint32_t* counts) const;

 private:
  int Finish(int level) const { return m_finish.empty() ? level : m_finish[level]; }

  LocalContrastGains m_gains;
  std::vector<uint16_t> m_finish;  // what strength and S-curve make of a level; empty without them
  const int m_full;
  const bool m_showsClipping, m_countsColors;
};
