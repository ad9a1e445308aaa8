// One pixel from red, green and blue to hue, saturation and lightness, and back. All in single precision:
// filters, blend modes and stored looks share these results to the last bit.
#pragma once

#include <algorithm>
#include <type_traits>

#include "platform/Types.h"

// Greys have no hue.
inline constexpr float kNoHue = -1;

// Channels of whole or real numbers go up to `full`. Hue, saturation and lightness run from 0 to 1; pure red
// has the hue 1, not 0.
template <int full, class Number = int>
inline void RGBToHSL(std::type_identity_t<Number> red, std::type_identity_t<Number> green,
                     std::type_identity_t<Number> blue, float& hue, float& saturation, float& lightness) {
  auto max = std::max({red, green, blue}), min = std::min({red, green, blue});
  auto sum = max + min, range = max - min;
  lightness = static_cast<float>(sum) * static_cast<float>(1.0 / (2 * full));
  if (range == 0) {
    hue = kNoHue;
    saturation = 0;
    return;
  }
  saturation = static_cast<float>(range) / static_cast<float>(lightness <= 0.5f ? sum : 2 * full - sum);

  auto part = [&](auto channel) { return static_cast<float>(max - channel) / static_cast<float>(6 * range); };
  if (max == red)
    hue = green != min ? 0.16666667f - part(green) : 0.8333333f + part(blue);
  else if (max == green)
    hue = blue != min ? 0.5f - part(blue) : 0.16666667f + part(red);
  else
    hue = red != min ? 0.8333333f - part(red) : 0.5f + part(green);
}

template <int full, class Channel>
inline void HSLToRGB(float hue, float saturation, float lightness, Channel& red, Channel& green,
                     Channel& blue) {
  auto channel = [](float value) { return static_cast<Channel>(static_cast<int>(value * full + 0.5f)); };
  if (saturation == 0 || hue == kNoHue) {
    red = green = blue = channel(lightness);
    return;
  }
  float high =
      lightness <= 0.5f ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  float low = 2 * lightness - high;
  int sextant = static_cast<int>(6 * hue);
  float way = (6 * hue - static_cast<float>(sextant)) * (high - low);
  auto set = [&](float r, float g, float b) {
    red = channel(r);
    green = channel(g);
    blue = channel(b);
  };
  switch (sextant) {
    case 1: return set(high - way, high, low);
    case 2: return set(low, high, low + way);
    case 3: return set(low, high - way, high);
    case 4: return set(low + way, low, high);
    case 5: return set(high, low, high - way);
    default: return set(high, low + way, low);  // a hue of 1 is red again
  }
}

inline void RGBToHSL8(int red, int green, int blue, float& hue, float& saturation, float& lightness) {
  RGBToHSL<255>(red, green, blue, hue, saturation, lightness);
}
inline void RGBToHSL16(int red, int green, int blue, float& hue, float& saturation, float& lightness) {
  RGBToHSL<65535>(red, green, blue, hue, saturation, lightness);
}
inline void RGBToHSLFloat(float red, float green, float blue, float& hue, float& saturation,
                          float& lightness) {
  RGBToHSL<1, float>(red, green, blue, hue, saturation, lightness);
}
inline void HSLToRGB8(float hue, float saturation, float lightness, uint8_t& red, uint8_t& green,
                      uint8_t& blue) {
  HSLToRGB<255>(hue, saturation, lightness, red, green, blue);
}
inline void HSLToRGB16(float hue, float saturation, float lightness, WORD& red, WORD& green, WORD& blue) {
  HSLToRGB<65535>(hue, saturation, lightness, red, green, blue);
}
