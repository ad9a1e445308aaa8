/*
 * Checks that a rectangle with swapped sides is turned upright, then cut to given bounds, both in
 * place.
 */
#include "foundation/drawing/Rects.h"

#include <gtest/gtest.h>

#include <array>

namespace {

std::array<int, 4> Sides(const RECT& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }

TEST(Rects, AreTurnedUprightBeforeTheyAreCut) {
  RECT rect{90, 5, -10, 40};
  EXPECT_EQ(Sides(NormalizeRect(rect)), (std::array{-10, 5, 90, 40}));
  EXPECT_EQ(Sides(ClampRect(rect, 0, 10, 80, 30)), (std::array{0, 10, 80, 30}));
  EXPECT_EQ(Sides(rect), (std::array{0, 10, 80, 30}));
  // Wider bounds must not make the rectangle grow again.
  EXPECT_EQ(Sides(ClampRect(rect, -5, -5, 99, 99)), (std::array{0, 10, 80, 30}));
}

}  // namespace
