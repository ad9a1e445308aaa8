// Fractions for numbers, as metadata stores them.
#pragma once

// The best fraction for `value` with a denominator of at most `maxDenominator` (1 or more). A value that no
// 32-bit numerator can hold gives 0/1.
void ApproximateRational(double value, int maxDenominator, int& numerator, int& denominator);
