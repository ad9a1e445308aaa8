// Between linear light and the levels of sRGB, both from 0 to 1, in the precision of the argument.
#pragma once

#include <cmath>

template <class Number>
Number DecodeSrgb(Number level) {
  return level > Number(0.04045) ? std::pow((level + Number(0.055)) * Number(0.9478672985781991), Number(2.4))
                                 : level * Number(0.07739938080495357);
}

// Up to the limit levels are in proportion to light.
template <class Number>
Number EncodeSrgb(Number light, Number limit = Number(0.0031308)) {
  return light > limit ? Number(1.055) * std::pow(light, Number(0.4166666666666667)) - Number(0.055)
                       : light * Number(12.92);
}
