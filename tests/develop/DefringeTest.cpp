#include "develop/render/Defringe.h"

#include <gtest/gtest.h>

namespace {

TEST(Defringe, PurpleFadesAlongEdges) {
  const Rgba64 purple = {48000, 10000, 60000, 0}, green = {10000, 60000, 10000, 0},
               grey = {9000, 9000, 9000, 0};
  struct {
    const char* name;
    Rgba64 pixel;
    int strength, edge;
    bool fades;
  } rows[] = {{"purple", purple, 10, 255, true}, {"a weak edge", purple, 10, 60, true},
              {"no edge", purple, 10, 0, false}, {"another colour", green, 10, 255, false},
              {"grey", grey, 10, 255, false},    {"far too much", purple, INT32_MAX, 255, true}};
  for (const auto& row : rows) {
    const Defringer defringer({.bActive = 1, .nDefringeStrength = row.strength}, 1);
    const Rgba64 result = defringer(row.pixel, row.edge);
    const int before = row.pixel.blue - row.pixel.green, after = result.blue - result.green;
    EXPECT_TRUE(row.fades ? after < before * 0.9 : std::abs(after - before) < 3) << row.name;
    EXPECT_GE(row.fades ? after : 0, 0) << row.name;
  }
}

}  // namespace
