#include "foundation/Rational.h"

#include <cmath>
#include <cstdint>

// Continued fractions: each whole part leads from the last two convergents to the next one.
void ApproximateRational(double value, int maxDenominator, int& numerator, int& denominator) {
  struct Fraction {
    int64_t numerator, denominator;
  };
  Fraction before = {0, 1}, last = {1, 0};
  numerator = 0;
  denominator = 1;

  double rest = std::fabs(value);
  while (rest < 0x1p31) {  // false for a NaN
    auto whole = static_cast<int64_t>(rest);
    Fraction next = {whole * last.numerator + before.numerator,
                     whole * last.denominator + before.denominator};
    if (next.denominator > maxDenominator || next.numerator > INT32_MAX) break;
    numerator = static_cast<int>(value < 0 ? -next.numerator : next.numerator);
    denominator = static_cast<int>(next.denominator);
    if (rest == static_cast<double>(whole)) break;
    rest = 1 / (rest - static_cast<double>(whole));
    before = last;
    last = next;
  }
}
