/*
 * Finds, for each cell of a colour filter pattern, which nearby samples yield its missing colours,
 * and applies these lists to a range of pixels. The table from build_pattern_lists holds only
 * offsets, colours and weights, so one table serves any samples with that pattern.
 * directional_front_end fills two planes independently, one with green estimated along rows, one
 * along columns. Its first pass writes own samples and green; the second builds red and blue on
 * the green of the same plane, so it can't start before the first has finished.
 */
#include "develop/detail/PatternLists.h"

#include <algorithm>

namespace {

class CellBuilder {
 public:
  // Moving the cell on by a whole period keeps its colour and stops offsets down to -2 from going
  // negative: with a period of 2, row 0 becomes 2, and two rows up is 0.
  CellBuilder(uint32_t code, const PatternListTable& table, int row, int column)
      : m_code(code), m_row(row + table.rows), m_column(column + table.columns), m_own(ColorAt(0, 0)) {}

  int GetColor() const { return m_own; }
  GreenTerms BuildGreen(bool isVertical) const;
  TermList BuildNeighbours(int color) const;

 private:
  // Places along the direction and across it.
  struct Place {
    int dy, dx;
  };
  static Place Along(bool isVertical, int along, int across) {
    return isVertical ? Place{along, across} : Place{across, along};
  }
  int ColorAt(int dy, int dx) const { return cfa_colour_at(m_code, m_row + dy, m_column + dx); }

  // ColorAt reads these members while m_own is being initialised, so m_own must stay declared
  // after them.
  const uint32_t m_code;
  const int m_row, m_column, m_own;
};

// A sample straight ahead stands for its side, else those beside it.
GreenTerms CellBuilder::BuildGreen(bool isVertical) const {
  GreenTerms result;
  // Answers whether the colour was found there, which lets the callers fall back on places further
  // off or to the side.
  auto add = [&](TermList& list, int color, int weight, int along, int across) {
    auto [dy, dx] = Along(isVertical, along, across);
    if (ColorAt(dy, dx) != color) return false;
    list.Add({dy, dx, color, weight});
    return true;
  };
  auto addPair = [&](TermList& list, int color, int weight, int along) {
    add(list, color, weight, along, -1);
    add(list, color, weight, along, 1);
  };

  // The own sample goes in first with a weight of 0. Its real weight is set once the others are
  // counted, so that all weights in this list sum to 0 and an even area adds nothing to green.
  result.same.Add({0, 0, m_own, 0});
  for (int side : {-1, 1})
    if (!add(result.same, m_own, -2, 2 * side, 0)) addPair(result.same, m_own, -2, 2 * side);
  const int others = result.same.GetCount() - 1;
  result.same.begin()->weight = 2 * others;

  for (int side : {-1, 1})
    if (!add(result.greens, kCFAGreen, 4, side, 0) && !add(result.greens, kCFAGreen, 2, 2 * side, 0))
      addPair(result.greens, kCFAGreen, 2, side);
  int greenWeight = 0;
  for (const PatternTerm& term : result.greens) greenWeight += term.weight;

  // Brings both lists to one divisor. With two others and two greens straight ahead, the weights
  // 4, -2, -2 and 4, 4 become 32, -16, -16 and 64, 64 over 16 * 8 = 128.
  const int sameWeight = 8 * others;
  if (sameWeight > 0 && greenWeight > 0) {
    for (PatternTerm& term : result.same) term.weight *= greenWeight;
    for (PatternTerm& term : result.greens) term.weight *= sameWeight;
  }
  result.divisor = std::max(sameWeight, 1) * std::max(greenWeight, 1);
  return result;
}

// Each entry weighs 1, so the count, at most 8, is also the divisor of their mean.
TermList CellBuilder::BuildNeighbours(int color) const {
  TermList list;
  for (int dy = -1; dy <= 1; ++dy) {
    for (int dx = -1; dx <= 1; ++dx)
      if ((dy != 0 || dx != 0) && ColorAt(dy, dx) == color) list.Add({dy, dx, color, 1});
  }
  return list;
}

}  // namespace

PatternListTable build_pattern_lists(uint32_t code) {
  PatternListTable table;
  table.rows = table.columns = code < 1000 ? 6 : 2;
  for (int row = 0; row < table.rows; ++row) {
    for (int column = 0; column < table.columns; ++column) {
      CellBuilder builder(code, table, row, column);
      PatternCell& cell = table.cells[row][column];
      cell.color = builder.GetColor();
      if (cell.color != kCFAGreen && cell.color != kCFASecondGreen)
        cell.vertical = builder.BuildGreen(true), cell.horizontal = builder.BuildGreen(false);
      if (cell.color != kCFARed) cell.red = builder.BuildNeighbours(kCFARed);
      if (cell.color != kCFABlue) cell.blue = builder.BuildNeighbours(kCFABlue);
    }
  }
  return table;
}

void directional_front_end(const PatternListTable& table, const CFASamples& samples, const PixelRange& range,
                           const DirectionalPlanes& planes) {
  auto forPixels = [&](const PixelRange& part, auto body) {
    for (int y = part.top; y < part.bottom; ++y) {
      for (int x = part.left; x < part.right; ++x) {
        const PatternCell& cell = table.At(y, x);
        size_t place = size_t(y - range.top) * planes.stride + x - range.left;
        body(y, x, cell, planes.horizontal.data() + place, cell.horizontal);
        body(y, x, cell, planes.vertical.data() + place, cell.vertical);
      }
    }
  };
  using Words = DirectionalPlanes::Words;

  forPixels(range, [&](int y, int x, const PatternCell& cell, Words* words, const GreenTerms& list) {
    const int own = samples.Row(y)[x];
    if (cell.color == kCFAGreen || cell.color == kCFASecondGreen) {
      (*words)[1] = own;
      return;
    }
    // Green is held between the lowest and highest green that was read, so the correction by the
    // own colour can't overshoot at edges. These lists reach two pixels past the range, where
    // samples must be readable too.
    int sum = 0, low = 65535, high = 0;
    for (const PatternTerm& term : list.same) sum += term.weight * samples.Row(y + term.dy)[x + term.dx];
    for (const PatternTerm& term : list.greens) {
      int green = samples.Row(y + term.dy)[x + term.dx];
      sum += term.weight * green, low = std::min(low, green), high = std::max(high, green);
    }
    (*words)[cell.color] = own;
    (*words)[1] = std::max(low, std::min(sum / list.divisor, high));
  });

  // One pixel further inside, because the neighbours' green is read from the plane, which is
  // filled only within the range.
  forPixels(range.Inset(1), [&](int y, int x, const PatternCell& cell, Words* words, const GreenTerms&) {
    for (int color : {kCFARed, kCFABlue}) {
      const TermList& list = color == kCFARed ? cell.red : cell.blue;
      if (list.GetCount() == 0) continue;
      // Averages the difference between colour and green, then adds the green here. With green 100
      // and neighbours of 120 over 90 and 130 over 110, that is (200 + 30 + 20) / 2 = 125.
      int sum = list.GetCount() * (*words)[1];
      for (const PatternTerm& term : list)
        sum += samples.Row(y + term.dy)[x + term.dx] - words[term.dy * planes.stride + term.dx][1];
      (*words)[color] = std::clamp(sum / list.GetCount(), 0, 65535);
    }
  });
}
