// Filters that mix the channels of a pixel.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

// Greys, of as much of each channel as is asked for.
class CChannelMixer : public TFilter<CChannelMixer, CChannelMixerParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 26, .name = 8139, .formats = {kFormat24, kFormat32, kFormat64}};

  bool Render(const CDIB& source, const CDIB& output, const CChannelMixerParams& params) override;
};

// Stronger or weaker colours.
class CSaturation : public TFilter<CSaturation, CSaturationParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 29, .name = 8165, .formats = {kFormat24, kFormat64}, .ignoresAlpha = true, .threads = true};

  bool Render(const CDIB& source, const CDIB& output, const CSaturationParams& params) override;
};
