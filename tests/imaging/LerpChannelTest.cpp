/*
 * Checks that the weight is the share of the first value, out of 65536 or 256, and that fractions
 * are cut off: (255 * 127 + 100 * 129) / 256 gives 176.
 */
#include "imaging/core/LerpChannel.h"

#include <gtest/gtest.h>

namespace {

TEST(LerpChannel, ReachesBothEnds) {
  struct {
    int a, b, weight, result;
  } rows[] = {{65535, 0, 0, 0},     {65535, 0, 65536, 65535}, {65535, 0, 65535, 65534},
              {0, 65535, 65536, 0}, {0, 65535, 65535, 0},     {0, 65535, 1, 65534}};
  for (auto& r : rows) {
    EXPECT_EQ(LerpChannel16(static_cast<WORD>(r.a), static_cast<WORD>(r.b), r.weight), r.result)
        << r.a << ", " << r.weight;
  }
  EXPECT_EQ(LerpChannel8(255, 100, 127), 176);
  EXPECT_EQ(LerpChannel8(0, 255, 256), 0);
}

}  // namespace
