#include "imaging/scaling/RowFilter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// The last row of the output that both tables describe, from rows of noise and flat stretches.
std::vector<uint8_t> LastRow(const RowFilter& filter, const RowFilterChoice& choice, int sourceWidth,
                             int bytes) {
  std::mt19937 random(3);
  int y = choice.down.GetLength() - 1;
  auto [first, last] = choice.down.GetRange(y);
  std::vector<std::vector<uint8_t>> groups;
  for (int group = first / RowFilter::kGroup; group <= last / RowFilter::kGroup; ++group) {
    std::vector<uint8_t> rows[RowFilter::kGroup];
    const uint8_t* pointers[RowFilter::kGroup];
    for (int i = 0; i < RowFilter::kGroup; ++i) {
      rows[i].assign(sourceWidth * bytes + RowFilter::kReadsOn, 90);
      for (size_t x = 0; x < rows[i].size(); ++x)
        if (x / 100 % 2) rows[i][x] = static_cast<uint8_t>(random());
      pointers[i] = rows[i].data();
    }
    filter.Across(pointers, groups.emplace_back(filter.GetGroupBytes()).data());
  }
  std::vector<const uint8_t*> pointers;
  for (auto& group : groups) pointers.push_back(group.data());
  std::vector<uint8_t> result(choice.across.GetLength() * bytes);
  filter.Down(y, pointers.data(), result.data());
  return result;
}

TEST(RowFilter, TheWideOneEqualsThePlainOne) {
  std::pair<ResampleKernel, double> kernels[] = {{Lanczos3Kernel, 3}, {BSplineKernel, 2}, {BoxKernel, 0.5}};
  for (auto [format, bytes] : {std::pair{kFormatGrey8, 1}, {kFormat24, 3}, {kFormat32, 4}, {kFormat64, 8}}) {
    for (auto [length, sourceLength] :
         {std::pair{7, 900}, {50, 400}, {399, 400}, {90, 41}, {30, 2}, {5, 1}}) {
      for (auto [kernel, support] : kernels) {
        ContributionTable table({length, sourceLength, kernel, support});
        RowFilterChoice choice = {format, true, table, table};
        auto wide = MakeWideRowFilter(choice);
        if (!wide) GTEST_SKIP() << "this machine has no wide registers";
        EXPECT_EQ(LastRow(*wide, choice, sourceLength, bytes),
                  LastRow(*MakePlainRowFilter(choice), choice, sourceLength, bytes))
            << bytes << " bytes, " << sourceLength << " to " << length << ", reach " << support;
      }
    }
  }
}

}  // namespace
