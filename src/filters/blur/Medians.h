// The middle one of a few values, in steps that the compiler makes wide.
#pragma once

#include <algorithm>

template <class Sample>
[[gnu::always_inline]] inline Sample Median(Sample a, Sample b, Sample c) {
  return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

// Neither the smallest nor the largest of four can be the middle one of five.
template <class Sample>
[[gnu::always_inline]] inline Sample Median(Sample a, Sample b, Sample c, Sample d, Sample e) {
  return Median(e, std::max(std::min(a, b), std::min(c, d)), std::min(std::max(a, b), std::max(c, d)));
}
