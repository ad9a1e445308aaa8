/*
 * Checks that a number becomes the closest fraction with a small denominator, such as 355/113 for
 * pi under a limit of 200, and that 0/1 comes back for NaN, infinity and numbers beyond 32 bits.
 */
#include "foundation/Rational.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Rational, FindsTheBestFraction) {
  const struct {
    double value;
    int numerator, denominator;
  } rows[] = {
      {1.5, 3, 2},        {0.333333333333, 1, 3}, {1.7777777, 16, 9},         {0, 0, 1},
      {M_PI, 355, 113},   {-1.5, -3, 2},          {2147483647, INT32_MAX, 1}, {2147483647.5, INT32_MAX, 1},
      {2147483648, 0, 1}, {1e300, 0, 1},          {-INFINITY, 0, 1},          {NAN, 0, 1}};
  for (auto& row : rows) {
    int numerator, denominator;
    ApproximateRational(row.value, 200, numerator, denominator);
    EXPECT_EQ(numerator, row.numerator) << row.value;
    EXPECT_EQ(denominator, row.denominator) << row.value;
  }
}
