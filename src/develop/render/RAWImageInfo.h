// What is known of a raw picture besides its samples.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "develop/render/RAWRenderParams.h"

// Numbers and texts with numbers in place of names are only passed on.
struct RAWImageInfo {
  int scaleFactor = 1;
  int blackLevel = 0;
  int colorPlanes = 3;
  int whiteLevel = 4095;
  uint32_t patternCode = 0;  // of the colours on the sensor; 0: none, 9: 6 x 6, others 2 x 2
  int decimation = 1;        // how often rows are repeated,
  int columnDecimation = 1;  // and columns
  int halfSizeLevel = -1;    // decoded at 1 / 2^n of the size; -1: no raw picture

  std::array<uint32_t, 2> values1 = {};
  std::array<uint32_t, 5> values2 = {};
  std::u16string text1, text2, text3;
  std::array<double, 4> factors = {};
  uint32_t value3 = 0;
  int rotation = 0;  // in degrees
  int flip = 0;
  std::array<uint32_t, 4> values4 = {};
  std::array<double, 4> multipliers = {};  // of the four colours of a pattern
  CRAWRenderParams renderParams;
};
