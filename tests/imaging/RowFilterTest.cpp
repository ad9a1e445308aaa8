#include "imaging/scaling/RowFilter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// The last row of the output that both tables describe, from rows of noise and flat stretches.
std::vector<uint8_t> LastRow(RowFilter& filter, const RowFilterChoice& choice, int sourceWidth, int bytes) {
  std::mt19937 random(3);
  int y = choice.down.GetLength() - 1;
  auto [first, last] = choice.down.GetRange(y);
  const int atOnce = filter.GetGroupsAtOnce(), firstGroup = first / RowFilter::kGroup;
  std::vector<std::vector<uint8_t>> groups;
  while (firstGroup + static_cast<int>(groups.size()) <= last / RowFilter::kGroup) {
    std::vector<std::vector<uint8_t>> rows(atOnce * RowFilter::kGroup);
    std::vector<const uint8_t*> pointers;
    for (auto& row : rows) {
      row.assign(sourceWidth * bytes + RowFilter::kReadsOn, 90);
      for (size_t x = 0; x < row.size(); ++x)
        if (x / 100 % 2) row[x] = static_cast<uint8_t>(random());
      pointers.push_back(row.data());
    }
    std::vector<uint8_t*> made;
    for (int i = 0; i < atOnce; ++i) groups.emplace_back(filter.GetGroupBytes());
    for (int i = 0; i < atOnce; ++i) made.push_back(groups[groups.size() - atOnce + i].data());
    filter.Across(pointers.data(), made.data());
  }
  std::vector<const uint8_t*> pointers;
  for (auto& group : groups) pointers.push_back(group.data());
  std::vector<uint8_t> result(choice.across.GetLength() * bytes);
  filter.Down(y, pointers.data(), result.data());
  return result;
}

TEST(RowFilter, TheWideOnesEqualThePlainOne) {
  std::pair<ResampleKernel, double> kernels[] = {{Lanczos3Kernel, 3}, {BSplineKernel, 2}, {BoxKernel, 0.5}};
  for (auto [format, bytes] : {std::pair{kFormatGrey8, 1}, {kFormat24, 3}, {kFormat32, 4}, {kFormat64, 8}}) {
    for (auto [length, sourceLength] :
         {std::pair{7, 900}, {50, 400}, {399, 400}, {90, 41}, {30, 2}, {5, 1}}) {
      for (auto [kernel, support] : kernels) {
        ContributionTable table({length, sourceLength, kernel, support});
        RowFilterChoice choice = {format, true, table, table};
        auto plain = LastRow(*MakePlainRowFilter(choice), choice, sourceLength, bytes);
        for (auto* make : {MakeWideRowFilter, MakeRowFilter512}) {
          if (auto wide = make(choice)) {  // where the machine and the format have one
            EXPECT_EQ(LastRow(*wide, choice, sourceLength, bytes), plain)
                << bytes << " bytes, " << sourceLength << " to " << length << ", reach " << support;
          }
        }
      }
    }
  }
}

}  // namespace
