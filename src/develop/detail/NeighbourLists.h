// Which samples around a pixel an interpolation could combine, for every pattern. Offsets count words of
// pixels of four, from the pixel's first word.
#pragma once

#include <climits>
#include <cstdint>
#include <span>
#include <vector>

struct NeighbourTerm {
  int offset, weight;
  bool operator==(const NeighbourTerm&) const = default;
};
using NeighbourList = std::vector<NeighbourTerm>;
constexpr int kEndOfNeighbours = INT_MAX;

// The pixel whose neighbours are looked for.
struct NeighbourOrigin {
  uint32_t code;
  int row, column;
  int rowLength;  // in pixels
};

struct GradientPair {
  int first, second;  // offsets
  int weight;
  bool operator==(const GradientPair&) const = default;
};
struct VNGLists {
  std::vector<GradientPair> gradients;
  NeighbourList colors[3];  // each ends with kEndOfNeighbours
};

// All of these add to the lists and answer how many entries they have added. Colours are 0 to 3, as cells
// have them; the two greens count as one.

// What a variable number of gradients looks at in a direction, 0 to 7 from up to the right.
int addVNGToList(const NeighbourOrigin& origin, int direction, VNGLists& lists);
// The direct and diagonal neighbours of a colour, each weighing their number times the weight.
int addBilinearToList(const NeighbourOrigin& origin, int color, int weight, NeighbourList& list);
// How a colour bends in a direction.
int addLaplacianToList(const NeighbourOrigin& origin, int color, int dy, int dx, NeighbourList& list);
// The nearest samples of a colour at one side, and at two opposite sides with the sum of their weights.
int add_laplacian_side(const NeighbourOrigin& origin, int color, int dy, int dx, NeighbourList& list);
int add_laplacian_pair(const NeighbourOrigin& origin, int color, int dy, int dx, NeighbourList& list,
                       int& weights);

// Sorts the indices from the first to the last one, so that their keys rise.
void sort_indices_by_key(std::span<const int> keys, std::span<int> indices, int first, int last);
