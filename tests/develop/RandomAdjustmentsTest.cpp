#include "develop/settings/RandomAdjustments.h"

#include <algorithm>

#include "tests/imaging/ImagingTest.h"

namespace {

class RandomAdjustments : public ImagingTest {
 protected:
  std::vector<LocalAdjustment> Randomize(CDevelopParams& params, int state) {
    CDevelopParams::GroupList groups;
    params.CollectLocalAdjustmentGroups(&groups);
    for (LocalAdjustmentGroup& group : groups) {
      group.Active = state;
      for (LocalAdjustment& entry : group.Entries) entry.Enabled = entry.Active = state;
    }
    EXPECT_TRUE(RandomizeLocalAdjustments(&params, {40, 30}));
    std::vector<LocalAdjustment> entries;
    for (LocalAdjustmentGroup& group : groups)
      entries.insert(entries.end(), group.Entries.begin(), group.Entries.end());
    return entries;
  }
};

TEST_F(RandomAdjustments, WhatIsOnGetsAMaskAndAmounts) {
  CDevelopParams params;
  LocalAdjustmentValues least = {.Exposure = 1, .FillLight = 1, .Clarity = 100},
                        most = {.Exposure = -1, .Clarity = -100};
  for (int i = 0; i < 20; ++i) {
    for (const LocalAdjustment& entry : Randomize(params, 1)) {
      ASSERT_TRUE(entry.Mask);
      EXPECT_EQ(entry.Mask->GetSize(), (SIZE{40, 30}));
      int noisy = 0;
      for (int y = 0; y < 30; ++y)
        noisy += 40 - static_cast<int>(std::count(entry.Mask->GetRow(y), entry.Mask->GetRow(y) + 40, 0));
      EXPECT_TRUE(noisy > 20 && noisy < 120) << "a tenth of the black pixels may get brighter";
      least.Exposure = std::min(least.Exposure, entry.Exposure),
      most.Exposure = std::max(most.Exposure, entry.Exposure);
      least.FillLight = std::min(least.FillLight, entry.FillLight),
      most.FillLight = std::max(most.FillLight, entry.FillLight);
      least.Clarity =
          std::min({least.Clarity, entry.Clarity, entry.Contrast, entry.Saturation, entry.Sharpness});
      most.Clarity =
          std::max({most.Clarity, entry.Clarity, entry.Contrast, entry.Saturation, entry.Sharpness});
    }
  }
  EXPECT_TRUE(least.Exposure >= -1 && least.Exposure < -0.95 && most.Exposure > 0.95 && most.Exposure <= 1);
  EXPECT_TRUE(least.FillLight >= 0 && least.FillLight < 0.05 && most.FillLight > 0.95 && most.FillLight <= 1);
  EXPECT_TRUE(least.Clarity >= -100 && least.Clarity < -95 && most.Clarity > 95 && most.Clarity <= 100);
}

TEST_F(RandomAdjustments, WhatIsOffMayStayOff) {
  int masked = 0, inUse = 0, count = 0;
  for (int i = 0; i < 100; ++i) {
    CDevelopParams params;
    for (const LocalAdjustment& entry : Randomize(params, 0))
      ++count, masked += !entry.Mask.IsNull(), inUse += entry.IsInUse();
  }
  EXPECT_EQ(masked, inUse);
  EXPECT_NEAR(1.0 * masked / count, 1.0 / 8, 0.03) << "three draws";
}

TEST_F(RandomAdjustments, FailsWithoutMasks) {
  CDevelopParams params;
  Randomize(params, 1);
  EXPECT_FALSE(RandomizeLocalAdjustments(&params, {0, 30}));
}

}  // namespace
