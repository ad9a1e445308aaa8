// Takes the colour of the light out of a photo, by temperature and tint.
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ColorParams.h"

class CWhiteBalanceTintTemp : public TFilter<CWhiteBalanceTintTemp, CWhiteBalanceTintTempParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormat32, kFormat64}};

  // What each channel is divided by, for offsets from -1 to 1: a colder or warmer light, and more or less
  // green.
  static void GetChannelFactors(float temperatureOffset, float tintOffset, float& red, float& green,
                                float& blue);

  // Highlights keep their colour.
  bool Render(const CDIB& source, const CDIB& output, const CWhiteBalanceTintTempParams& params) override;
};
