/*
 * Pins down the term lists built from a colour pattern: a call appends pairs of word offset and
 * weight for one pixel and returns a count. The expected lists are compared as vectors, so the
 * order of the terms matters too.
 */
#include "develop/detail/NeighbourLists.h"

#include <gtest/gtest.h>

#include "develop/detail/CFAPattern.h"

std::ostream& operator<<(std::ostream& out, const NeighbourTerm& term) {
  return out << term.offset << " x " << term.weight;
}

namespace {

constexpr int kWidth = 100;
constexpr uint32_t kRggb = 0x94949494;  // red at row 0, column 0

// Four words per pixel: At(-2, 1, 1) is (-200 + 1) * 4 + 1 = -795.
constexpr int At(int dy, int dx, int word) { return (dy * kWidth + dx) * 4 + word; }

TEST(NeighbourLists, GradientsRunAlongLinesOfOneColor) {
  VNGLists lists;
  ASSERT_EQ(addVNGToList({kRggb, 2, 2, kWidth}, 0, lists), 3);
  EXPECT_EQ(lists.gradients, (std::vector<GradientPair>{{At(0, 0, 0), At(-2, 0, 0), 3},
                                                        {At(0, 1, 1), At(-2, 1, 1), 6},
                                                        {At(0, -1, 1), At(-2, -1, 1), 6}}));
  const NeighbourTerm end = {kEndOfNeighbours, 0};
  EXPECT_EQ(lists.colors[0], (NeighbourList{{At(0, 0, 0), 2}, {At(-2, 0, 0), 2}, end}));
  // Green gets its weight of 2 from one sample, blue from two diagonal ones of 1 each.
  EXPECT_EQ(lists.colors[1], (NeighbourList{{At(-1, 0, 1), 2}, end}));
  EXPECT_EQ(lists.colors[2], (NeighbourList{{At(-1, 1, 2), 1}, {At(-1, -1, 2), 1}, end}));
}

TEST(NeighbourLists, NeighboursOfAColorShareTheWeight) {
  // The term already there must stay, and the returned 4 counts only the added ones.
  NeighbourList list = {{1, 1}};
  EXPECT_EQ(addBilinearToList({kRggb, 2, 2, kWidth}, kCFASecondGreen, 2, list), 4);
  EXPECT_EQ(list, (NeighbourList{
                      {1, 1}, {At(-1, 0, 1), 8}, {At(0, -1, 1), 8}, {At(0, 1, 1), 8}, {At(1, 0, 1), 8}}));
}

TEST(NeighbourLists, LaplaciansTakeTheNearestSamplesThereAre) {
  struct {
    const char* name;
    uint32_t code;
    int row, column, color, dy, dx;
    NeighbourList expected;
  } rows[] = {
      {"green beside red", kRggb, 2, 2, 1, 0, 1, {{At(0, 1, 1), 2}}},
      {"green beyond blue", kCFA6x6, 2, 5, 1, 0, -1, {{At(-1, -1, 1), 4}, {At(1, -1, 1), 4}}},
      {"red beside green", kRggb, 2, 1, 0, 0, 1, {{At(0, 2, 1), -4}, {At(0, 1, 0), 2}, {At(0, 0, 1), 4}}},
      {"blue before two reds",
       kCFA6x6,
       0,
       2,
       2,
       1,
       0,
       {{At(2, 1, 0), -8}, {At(2, -1, 0), -8}, {At(1, 0, 2), 2}, {At(0, 0, 0), 4}}},
  };
  // Offsets count from the pixel at row and column, not from the neighbour that dy and dx name.
  for (auto& row : rows) {
    NeighbourList list;
    int count = addLaplacianToList({row.code, row.row, row.column, kWidth}, row.color, row.dy, row.dx, list);
    EXPECT_EQ(list, row.expected) << row.name;
    EXPECT_EQ(count, static_cast<int>(list.size())) << row.name;
  }

  // The two blues on the right come first, then the two on the left; weights adds up 4 * 4 = 16.
  NeighbourList list;
  int weights = 0;
  EXPECT_EQ(add_laplacian_pair({kRggb, 2, 2, kWidth}, kCFABlue, 0, 1, list, weights), 4);
  EXPECT_EQ(list,
            (NeighbourList{{At(1, 1, 2), 4}, {At(-1, 1, 2), 4}, {At(-1, -1, 2), 4}, {At(1, -1, 2), 4}}));
  EXPECT_EQ(weights, 16);
}

TEST(NeighbourLists, IndicesAreSortedInTheirRangeAlone) {
  const int keys[] = {5, 3, 9, 1};
  // Positions 1 to 3, both included, hold indices with the keys 9, 3 and 1 and become 3, 1, 2; the
  // zeros around them keep their places.
  int indices[] = {0, 2, 1, 3, 0};
  sort_indices_by_key(keys, indices, 1, 3);
  EXPECT_EQ(std::vector(indices, indices + 5), (std::vector{0, 3, 1, 2, 0}));
}

}  // namespace
