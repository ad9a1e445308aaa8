// A gain that spares the highlights: dark and middle values are multiplied by it, those near the top are
// pressed together instead of clipped. 1 is white, and higher values continue the curve.
#pragma once

#include <cmath>

// A gain of 1 changes nothing, whatever k and p are.
inline double GainWithHighlightRolloff(double x, double gain, double k, double p) {
  double share = (std::pow(k, std::pow(x, p)) - 1) / (k - 1);
  double raised = share * std::pow(gain, p) * (k - 1) + 1;
  return std::pow(std::log(raised) / std::log(k), 1 / p);
}

inline double GainWithHighlightRolloffDefault(double x, double gain) {
  return GainWithHighlightRolloff(x, gain, 500, 3);
}
