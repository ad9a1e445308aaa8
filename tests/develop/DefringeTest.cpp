/*
 * Checks how much of a pixel's purple fringe Defringer removes for a given edge value and
 * strength, taking blue minus green as the measure.
 */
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
    double rest;  // of its colour
  } rows[] = {{"purple", purple, 10, 255, 0}, {"a weak edge", purple, 10, 60, 0.535},
              {"no edge", purple, 10, 0, 1},  {"another colour", green, 10, 255, 1},
              {"grey", grey, 10, 255, 1},     {"far too much", purple, INT32_MAX, 255, 0}};
  for (const auto& row : rows) {
    const Defringer defringer({.bActive = 1, .nDefringeStrength = row.strength}, 1);
    const Rgba64 result = defringer(row.pixel, row.edge);
    // Purple starts 50000 apart; the weak edge keeps 0.535 of that, so 26750 is expected, give or
    // take 100.
    const int before = row.pixel.blue - row.pixel.green, after = result.blue - result.green;
    EXPECT_NEAR(after, before * row.rest, 100) << row.name;
  }
}

}  // namespace
