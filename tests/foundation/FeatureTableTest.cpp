/*
 * Checks the built-in feature flags and a table whose flags can be set, both with indices from 0
 * to 105; outside that range reading gives 0 and setting fails.
 */
#include "foundation/FeatureTable.h"

#include <gtest/gtest.h>

TEST(FeatureTable, DefaultsAndTheEndsOfTheTable) {
  struct {
    int index, value;
  } rows[] = {{0, 1}, {3, 1}, {88, 1}, {94, 0}, {103, 0}, {105, 1}, {106, 0}, {-1, 0}};
  for (auto& row : rows) EXPECT_EQ(IsFeatureEnabled(row.index), row.value) << row.index;
  int off = 0;
  for (int i = 0; i < 106; ++i) off += !IsFeatureEnabled(i);
  EXPECT_EQ(off, 10);
  EXPECT_EQ(IsExtraFeatureEnabled(4), 1);
  EXPECT_EQ(IsExtraFeatureEnabled(5), 0);
  EXPECT_EQ(IsExtraFeatureEnabled(6), 0);
}

TEST(FeatureTable, ApplyDefaultsLeavesWhatItDoesNotName) {
  CFeatureTable table;
  // Any value but 0 is stored as 1.
  EXPECT_EQ(table.SetFlag(94, 7), 1);
  EXPECT_EQ(table.Flag(94), 1);
  EXPECT_EQ(table.SetFlag(3, 0), 1);
  EXPECT_EQ(table.SetFlag(106, 1), 0);
  // Resets flag 94 but leaves flag 3 at the 0 set above.
  table.ApplyDefaults();
  EXPECT_EQ(table.Flag(94), 0);
  EXPECT_EQ(table.Flag(3), 0);
}
