// Local contrast for callers that walk through a picture themselves and know the levels around each pixel.
// Its brightening is milder than that of the filter.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "develop/light/LocalContrastGains.h"

class CLCEProcessor {
 public:
  virtual ~CLCEProcessor() = default;

  // The gains go by the levels of the bright and of the dark surroundings, 256 each. `colorShare` is that of
  // the gains that each channel gets by itself, `full` a channel's largest value. False when a curve is
  // shorter.
  bool Setup(std::span<const double> brightening, std::span<const double> darkening, double colorShare,
             int full, bool usesCurveTable);

  // `dark` and `bright` are the levels of the surroundings; all levels beyond the range count as the nearest.
  // Without a Setup everything is black.
  uint8_t ApplyGrey8(int level, int dark, int bright) const;
  uint16_t ApplyGrey16(int level, int dark, int bright) const;
  void ApplyRGB8(int& red, int& green, int& blue, int dark, int bright) const;
  void ApplyRGB16(int& red, int& green, int& blue, int dark, int bright) const;

 private:
  template <class Channel>
  Channel ApplyGrey(int level, int dark, int bright) const;
  template <class Channel>
  void ApplyColors(int& red, int& green, int& blue, int dark, int bright) const;

  std::optional<LocalContrastGains> m_gains;
};
