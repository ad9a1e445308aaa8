/*
 * Reduces 24-bit rows to palette indices. Without a given palette, pixels are counted in the cells
 * of a coarse colour grid, and BuildPalette cuts the occupied space into boxes whose mean colours
 * become the palette. MapRow then looks colours up through FindIndex, which has FillBlock work out
 * a whole block of cells when one of them is first met. Both phases share m_cells, first as counts
 * and then as remembered indices, so counting must end before the palette is made and mapping must
 * wait until after it.
 */
#include "imaging/conversion/ColorQuantizer.h"

#include <algorithm>
#include <cassert>
#include <climits>
#include <cstdlib>

namespace {

// How the cells divide blue, green and red.
struct Axis {
  int cells;
  int size;    // values in a cell
  int weight;  // what a step counts when boxes are measured
};
constexpr Axis kAxes[] = {{32, 8, 8}, {64, 4, 12}, {32, 8, 16}};

// Blue takes the upper 5 bits of the number, green the next 6, red the lowest 5. GetCell(32, 0, 0)
// is one past the last cell, 65536, and so serves as the size of m_cells.
constexpr int GetCell(int blue, int green, int red) { return (blue * 64 + green) * 32 + red; }
constexpr int GetCenter(int axis, int cell) { return cell * kAxes[axis].size + kAxes[axis].size / 2; }

// Small errors pass, larger ones count half, or single odd pixels would leave trails.
int LimitError(int error) {
  // An error of 40 passes as 28, and from 48 on it stays at 32.
  int size = std::abs(error);
  int passed = size < 16 ? size : std::min(16 + (size - 16) / 2, 32);
  return error < 0 ? -passed : passed;
}

}  // namespace

// Cells from `low` to `high`, with no empty ones at its sides.
struct CColorQuantizer::Box {
  std::array<int, 3> low, high;
  int used = 0;  // cells that are not empty

  // Counts steps between cells, so a box of a single cell has length and volume 0 and can't be
  // chosen for a cut.
  int GetLength(int axis) const { return (high[axis] - low[axis]) * kAxes[axis].weight; }
  int GetVolume() const {
    int volume = 0;
    for (int axis = 0; axis < 3; ++axis) volume += GetLength(axis) * GetLength(axis);
    return volume;
  }
  // Green wins ties, then red, as another axis has to be strictly longer to replace it.
  int GetLongestAxis() const {
    int longest = 1;
    for (int axis : {2, 0})
      if (GetLength(axis) > GetLength(longest)) longest = axis;
    return longest;
  }
  template <class Use>
  void ForEachCell(const Use& use) const {
    for (int blue = low[0]; blue <= high[0]; ++blue) {
      for (int green = low[1]; green <= high[1]; ++green)
        for (int red = low[2]; red <= high[2]; ++red) use(std::array{blue, green, red});
    }
  }
};

CColorQuantizer::CColorQuantizer(int colors, bool dither, int width, const uint8_t* palette)
    : m_colorCount(colors), m_width(width), m_cells(GetCell(32, 0, 0)) {
  assert(colors >= 1 && colors <= 256);
  if (palette) std::copy_n(palette, 3 * colors, m_palette[0].data());
  if (dither) m_diffusion.emplace(width);
}

void CColorQuantizer::AddRowToHistogram(const uint8_t* row) {
  for (int x = 0; x < m_width; ++x, row += 3) {
    WORD& count = m_cells[GetCell(row[0] >> 3, row[1] >> 2, row[2] >> 3)];
    // Stops at 65535: wrapping round to 0 would make a frequent colour look absent.
    count += count != 65535;
  }
}

CColorQuantizer::Box CColorQuantizer::MakeBox(const std::array<int, 3>& low,
                                              const std::array<int, 3>& high) const {
  // Starts inside out, with low and high swapped, so that the first occupied cell sets both.
  // Without any it stays that way, with `used` at 0.
  Box box = {high, low};
  Box{low, high}.ForEachCell([&](const std::array<int, 3>& cell) {
    if (m_cells[GetCell(cell[0], cell[1], cell[2])] == 0) return;
    ++box.used;
    for (int axis = 0; axis < 3; ++axis) {
      box.low[axis] = std::min(box.low[axis], cell[axis]);
      box.high[axis] = std::max(box.high[axis], cell[axis]);
    }
  });
  return box;
}

// Weighs the centre of each cell by its pixels and rounds to the nearest value. A box without
// pixels gives black.
std::array<uint8_t, 3> CColorQuantizer::GetMeanColor(const Box& box) const {
  int64_t total = 0, sums[3] = {};
  box.ForEachCell([&](const std::array<int, 3>& cell) {
    int64_t count = m_cells[GetCell(cell[0], cell[1], cell[2])];
    total += count;
    for (int axis = 0; axis < 3; ++axis) sums[axis] += GetCenter(axis, cell[axis]) * count;
  });
  std::array<uint8_t, 3> color = {};
  for (int axis = 0; axis < 3 && total > 0; ++axis)
    color[axis] = static_cast<uint8_t>((sums[axis] + total / 2) / total);
  return color;
}

void CColorQuantizer::BuildPalette() {
  std::vector<Box> boxes = {MakeBox({0, 0, 0}, {31, 63, 31})};
  // For 256 colours, the box with the most occupied cells is cut while there are up to 128 boxes,
  // and after that the one with the largest volume.
  while (static_cast<int>(boxes.size()) < m_colorCount) {
    // First where many colours are, then where they lie far apart.
    bool byColors = static_cast<int>(boxes.size()) * 2 <= m_colorCount;
    Box* chosen = nullptr;
    int most = 0;
    for (Box& box : boxes) {
      int size = box.GetVolume();
      if (size > 0 && byColors) size = box.used;
      if (size <= most) continue;
      most = size;
      chosen = &box;
    }
    // With fewer occupied cells than colours asked for, nothing is left to cut and the palette
    // gets shorter.
    if (!chosen) break;

    int axis = chosen->GetLongestAxis();
    // The box fits its cells tightly and is longer than one cell on this axis, so both halves hold
    // occupied cells.
    int split = (chosen->low[axis] + chosen->high[axis]) / 2;
    Box first = *chosen, second = *chosen;
    first.high[axis] = split;
    second.low[axis] = split + 1;
    *chosen = MakeBox(first.low, first.high);
    // This may move the boxes in memory, so `chosen` is written before it and must not be used
    // afterwards.
    boxes.push_back(MakeBox(second.low, second.high));
  }
  for (size_t i = 0; i < boxes.size(); ++i) m_palette[i] = GetMeanColor(boxes[i]);
  m_colorCount = static_cast<int>(boxes.size());
  // From here on 0 means not yet known; counts left behind would be read as indices.
  std::ranges::fill(m_cells, 0);
}

void CColorQuantizer::SetPalette(const RGBQUAD* palette) {
  for (int i = 0; i < m_colorCount; ++i)
    m_palette[i] = {palette[i].rgbBlue, palette[i].rgbGreen, palette[i].rgbRed};
  std::ranges::fill(m_cells, 0);
}

int CColorQuantizer::GetPalette(RGBQUAD* palette) const {
  for (int i = 0; i < m_colorCount; ++i) palette[i] = {m_palette[i][0], m_palette[i][1], m_palette[i][2], 0};
  return m_colorCount;
}

// All colours of a cell get the answer for its centre. The index is stored plus 1, which keeps 0
// free for cells not looked up yet.
int CColorQuantizer::FindIndex(int blue, int green, int red) {
  WORD& known = m_cells[GetCell(blue >> 3, green >> 2, red >> 3)];
  if (known == 0) FillBlock(blue >> 5, green >> 5, red >> 5);
  return known - 1;
}

// Finds the nearest colours for 4 x 8 x 4 cells at once, since only few colours can be near to any of them.
void CColorQuantizer::FillBlock(int blue, int green, int red) {
  constexpr int kDistanceWeights[] = {1, 3, 2};
  const int block[] = {blue, green, red};
  int nearest[256], leastFarthest = INT_MAX;
  for (int i = 0; i < m_colorCount; ++i) {
    int near = 0, far = 0;
    for (int axis = 0; axis < 3; ++axis) {
      // These are the outermost cell centres of the block, 4 and 28 for blue in block 0. A palette
      // blue of 100 is then 72 from the near end and 96 from the far one.
      int low = block[axis] * 32 + kAxes[axis].size / 2;
      int high = low + 32 - kAxes[axis].size;
      int value = m_palette[i][axis];
      int toNear = std::max({low - value, value - high, 0}) * kDistanceWeights[axis];
      int toFar = (value <= (low + high) / 2 ? high - value : value - low) * kDistanceWeights[axis];
      near += toNear * toNear;
      far += toFar * toFar;
    }
    nearest[i] = near;
    leastFarthest = std::min(leastFarthest, far);
  }
  std::vector<int> candidates;
  // A colour whose nearest distance exceeds another's farthest can't win anywhere in the block.
  // The one that set leastFarthest passes this test itself, so the list is not empty.
  for (int i = 0; i < m_colorCount; ++i)
    if (nearest[i] <= leastFarthest) candidates.push_back(i);

  Box{{blue * 4, green * 8, red * 4}, {blue * 4 + 3, green * 8 + 7, red * 4 + 3}}.ForEachCell(
      [&](const std::array<int, 3>& cell) {
        int best = 0, least = INT_MAX;
        for (int i : candidates) {
          int distance = 0;
          for (int axis = 0; axis < 3; ++axis) {
            int way = (GetCenter(axis, cell[axis]) - m_palette[i][axis]) * kDistanceWeights[axis];
            distance += way * way;
          }
          if (distance >= least) continue;
          least = distance;
          best = i;
        }
        m_cells[GetCell(cell[0], cell[1], cell[2])] = static_cast<WORD>(best + 1);
      });
}

void CColorQuantizer::MapRow(const uint8_t* row, uint8_t* indices) {
  if (!m_diffusion) {
    for (int x = 0; x < m_width; ++x, row += 3)
      indices[x] = static_cast<uint8_t>(FindIndex(row[0], row[1], row[2]));
    return;
  }
  m_diffusion->MapRow(row, indices, m_backwards, LimitError,
                      [&](const std::array<int, 3>& color, std::array<int, 3>& shown) {
                        int index = FindIndex(color[0], color[1], color[2]);
                        std::ranges::copy(m_palette[index], shown.begin());
                        return index;
                      });
  // Rows alternate in direction by the number of calls, not by a row number, so skipping or
  // repeating a row would turn all later ones.
  m_backwards = !m_backwards;
}
