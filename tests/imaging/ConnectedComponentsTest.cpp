/*
 * Checks region labelling on masks small enough to count by hand, and on one big enough to strain
 * the sums. SetMask comes first, then Label finds the regions, and the queries give their answers
 * after that. Labels start at 1 and follow the order in which regions are met from the top row
 * down.
 */
#include "imaging/analysis/ConnectedComponents.h"

#include <gtest/gtest.h>

#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace {

using Components = CConnectedComponents;

// Joined diagonally, the pixel at (0, 4) falls in with the block, and three regions become two.
// The centre is the mean, cut down: 18 / 10 gives x = 1 and 22 / 10 gives y = 2.
TEST(ConnectedComponents, FindsRegionsInTheOrderOfTheirFirstRows) {
  const int mask[] = {
      0, 0, 0, 0, 0, 7,  //
      0, 1, 1, 1, 0, 0,  //
      0, 1, 1, 1, 0, 0,  //
      0, 1, 1, 1, 0, 0,  //
      1, 0, 0, 0, 0, 0,
  };
  struct {
    bool eightConnected;
    std::vector<std::array<int, 9>> regions;  // left, right, top, bottom, width, height, centre, pixels
  } rows[] = {
      {false, {{5, 5, 0, 0, 1, 1, 5, 0, 1}, {1, 3, 1, 3, 3, 3, 2, 2, 9}, {0, 0, 4, 4, 1, 1, 0, 4, 1}}},
      {true, {{5, 5, 0, 0, 1, 1, 5, 0, 1}, {0, 3, 1, 4, 4, 4, 1, 2, 10}}}};
  for (auto& r : rows) {
    Components found;
    ASSERT_TRUE(found.SetMask(mask, 6, 5));
    // There is no answer before labelling, even inside the mask. Background gives 0 later, so -1
    // can't be confused with it.
    EXPECT_EQ(found.GetLabelAt(2, 2), -1);
    // The second time there is nothing left to do.
    for (int time = 0; time < 2; ++time) {
      ASSERT_TRUE(found.Label(r.eightConnected));
      ASSERT_EQ(found.GetComponentCount(), static_cast<int>(r.regions.size()));
      for (int label = 1; label <= found.GetComponentCount(); ++label) {
        const auto& c = *found.GetComponent(label);
        EXPECT_EQ((std::array{c.left, c.right, c.top, c.bottom, c.width, c.height, c.centerX, c.centerY,
                              c.pixelCount}),
                  r.regions[label - 1]);
        EXPECT_EQ(c.label, label);
      }
    }
    EXPECT_EQ(found.GetLabelAt(2, 2), 2);
    EXPECT_EQ(found.GetLabelAt(0, 0), 0);
    for (POINT outside : {POINT{-1, 0}, {0, -1}, {6, 0}, {0, 5}})
      EXPECT_EQ(found.GetLabelAt(outside.x, outside.y), -1);
    EXPECT_FALSE(found.GetComponent(0));
    EXPECT_FALSE(found.GetComponent(4));
  }
}

// A refused SetMask leaves the object without a mask, and the later calls have to report that.
TEST(ConnectedComponents, WithoutAMaskThereIsNothing) {
  Components none;
  const int set = 1;
  EXPECT_FALSE(none.SetMask(nullptr, 1, 1));
  EXPECT_FALSE(none.SetMask(&set, 0, 1));
  EXPECT_FALSE(none.Label(true));
  EXPECT_EQ(none.GetLabelAt(0, 0), -1);
  EXPECT_FALSE(none.VisitNeighbours({0, 0}, {}, 1));
}

// The centre's sums go beyond 32 bits here.
TEST(ConnectedComponents, AWholePictureIsOneRegion) {
  // The x values add up to 1700 * 1444150 = 2455055000, beyond the 2147483647 of a signed 32-bit
  // integer. The mean of 849.5 is cut to 849.
  constexpr int kSide = 1700;
  std::vector<int> mask(kSide * kSide, 1);
  Components found;
  ASSERT_TRUE(found.SetMask(mask.data(), kSide, kSide));
  ASSERT_TRUE(found.Label(true));
  ASSERT_EQ(found.GetComponentCount(), 1);
  EXPECT_EQ(found.GetComponent(1)->centerX, (kSide - 1) / 2);
  EXPECT_EQ(found.GetComponent(1)->centerY, (kSide - 1) / 2);
  EXPECT_EQ(found.GetComponent(1)->pixelCount, kSide * kSide);
}

TEST(ConnectedComponents, AreShownAsAMap) {
  std::string text;
  platform::SetDebugSink([&](const std::u16string& line) { text += platform::Utf8(line); });
  Components found;
  found.DumpComponents();
  // The map starts with the last row, so 0, 0, 1 is printed first, as ..B, with A for label 1 and
  // B for 2.
  const int mask[] = {1, 0, 1, 0, 0, 1};
  found.SetMask(mask, 3, 2);
  found.Label(false);
  found.DumpComponents();
  // The sink refers to the local text, so it has to go before the test ends.
  platform::SetDebugSink(nullptr);
  EXPECT_EQ(text,
            "CConnectedComponents - Error : m_pBits == NULL\n"
            "CConnectedComponents - ..B\n"
            "CConnectedComponents - A.B\n"
            "CConnectedComponents - Component[1]: [0,0]-[0,0] : 1 Pixels]\n"
            "CConnectedComponents - Component[2]: [2,0]-[2,1] : 2 Pixels]\n");
}

}  // namespace
