// Colours, style and split tone of a development, which pictures of every kind go through alike.
#pragma once

#include <optional>

#include "develop/color/AdvancedColorProcessor.h"
#include "develop/color/ColorLUTRows.h"
#include "develop/corrections/LocalAmounts.h"
#include "develop/render/ChannelTables.h"
#include "develop/settings/DevelopParams.h"
#include "filters/tone/SplitToning.h"

// Pixels are Bgr24 or Rgba64.
template <class Pixel>
class ColorSteps {
 public:
  // Without a processor the colours stay. It, and the places, are to stay as they are meanwhile.
  ColorSteps(const CDevelopParams& params, const CAdvancedColorProcessor* colors, const MaskPlaces& places);

  bool IsEmpty() const { return !m_colors && !m_style && !m_splitTone; }

  // The pixels of a row from a column on, counted from the top left.
  void Apply(int y, int first, int count, Pixel* pixels) const;

 private:
  void MapColors(int count, const double* saturations, Pixel* pixels) const;
  void MapHues(int count, const double* saturations, Pixel* pixels) const;
  Pixel MapHue(Pixel pixel, int saturation) const;

  const MaskPlaces& m_places;
  const CAdvancedColorProcessor* m_colors;
  std::optional<ColorLUTRows> m_rows;  // of its table
  LocalAmounts m_saturations;
  std::vector<float> m_lightnessShares;  // by the sum of the largest and the smallest channel
  ChannelTables<Pixel> m_style;
  std::optional<SplitToning<Pixel>> m_splitTone;
};
