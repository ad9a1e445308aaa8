#include "imaging/scaling/TargetSizes.h"

#include <gtest/gtest.h>

namespace {

std::string Text(SIZE size) { return std::to_string(size.cx) + " x " + std::to_string(size.cy); }

TEST(TargetSizes, NeverGrowInABox) {
  struct {
    SIZE image, box;
    const char* size;
  } rows[] = {
      {{3000, 2000}, {1000, 1000}, "1000 x 667"}, {{3000, 2000}, {0, 1000}, "1500 x 1000"},
      {{3000, 2000}, {4000, 0}, "3000 x 2000"},   {{50000, 50000}, {45000, 40000}, "40000 x 40000"},
      {{60000, 2}, {100, 100}, "100 x 1"},        {{0, 0}, {100, 100}, "0 x 0"},
  };
  for (auto& r : rows) EXPECT_EQ(Text(FitSizeKeepingAspect(r.box, r.image)), r.size);
  EXPECT_EQ(Text(ScaleSizeToPixelCount(1000000, {4000, 3000})), "1154 x 866");
  EXPECT_EQ(Text(ScaleSizeToPixelCount(4, {100, 1})), "20 x 1");
}

TEST(TargetSizes, FollowTheBox) {
  struct {
    const char* name;
    SIZE image, box;
    int mode;
    bool keepShape;
    const char* size;
  } rows[] = {
      {"fit, wide", {4000, 3000}, {800, 800}, kTargetFit, true, "800 x 600"},
      {"fit, tall", {3000, 4000}, {800, 600}, kTargetFit, true, "450 x 600"},
      {"the box", {3000, 4000}, {800, 600}, kTargetFit, false, "800 x 600"},
      {"short sides", {4000, 3000}, {900, 600}, kTargetShortSide, true, "800 x 600"},
      {"turned box", {3000, 4000}, {800, 600}, kTargetShortSide, false, "600 x 800"},
      {"square takes a wide box", {3000, 3000}, {600, 800}, kTargetShortSide, false, "800 x 600"},
      {"longer side", {4000, 3000}, {0, 1000}, kTargetLongerSide, true, "1000 x 750"},
      {"longer side, tall", {3000, 4000}, {0, 1000}, kTargetLongerSide, true, "750 x 1000"},
      {"shorter side", {4000, 3000}, {0, 1000}, kTargetShorterSide, true, "1333 x 1000"},
      {"shorter side, tall", {3000, 4000}, {0, 1000}, kTargetShorterSide, true, "1000 x 1333"},
      {"no pixels", {0, 0}, {800, 600}, kTargetShortSide, true, "0 x 0"},
      {"unknown", {4000, 3000}, {7, 9}, 4, true, "7 x 9"},
  };
  for (auto& row : rows)
    EXPECT_EQ(Text(ComputeTargetSize(row.image, row.box, row.mode, row.keepShape)), row.size) << row.name;

  const char* scaled[] = {"800 x 600", "1067 x 800", "800 x 600", "1067 x 800", "0 x 0"};
  for (int mode = 0; mode < 5; ++mode)
    EXPECT_EQ(Text(ComputeScaledSize({4000, 3000}, {800, 800}, mode)), scaled[mode]) << mode;
}

TEST(TargetSizes, ConvertUnits) {
  EXPECT_DOUBLE_EQ(UnitsToPixels({2, 0}, kCentimetres, {300, kPerInch}).x, 236.22048);
  EXPECT_DOUBLE_EQ(UnitsToPixels({1, 0}, kInches, {100, kPerCentimetre}).x, 254);
  EXPECT_DOUBLE_EQ(PixelsToUnits({0, 508}, kInches, {100, kPerCentimetre}).y, 2);
  EXPECT_DOUBLE_EQ(ConvertSizeUnits({2, 0}, kInches, {300, kPerInch}, kPixels, {1, kPerInch}).x, 600);
}

}  // namespace
