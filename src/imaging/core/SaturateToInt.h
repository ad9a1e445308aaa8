// Turns numbers that come from outside into integers, whatever they are.
#pragma once

#include <cstdint>

// Cut off towards zero. What lies beyond 32 bits becomes the nearest integer, what is no number the lowest.
constexpr int SaturateToInt(double value) {
  if (value >= INT32_MAX) return INT32_MAX;
  return value > INT32_MIN ? static_cast<int>(value) : INT32_MIN;
}
