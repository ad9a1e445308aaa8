// The middle one of a few values, in steps that the compiler makes wide.
#pragma once

// By value: of references it makes comparisons, which take three times as long.
template <class Sample>
[[gnu::always_inline]] inline Sample Least(Sample a, Sample b) {
  return a < b ? a : b;
}
template <class Sample>
[[gnu::always_inline]] inline Sample Most(Sample a, Sample b) {
  return a > b ? a : b;
}

template <class Sample>
[[gnu::always_inline]] inline Sample Median(Sample a, Sample b, Sample c) {
  return Most(Least(a, b), Least(Most(a, b), c));
}

// Neither the smallest nor the largest of four can be the middle one of five.
template <class Sample>
[[gnu::always_inline]] inline Sample Median(Sample a, Sample b, Sample c, Sample d, Sample e) {
  return Median(e, Most(Least(a, b), Least(c, d)), Least(Most(a, b), Most(c, d)));
}
