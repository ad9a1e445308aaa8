// Which samples make up the missing colours of each cell of a pattern that repeats after six rows and
// columns.
#pragma once

#include <array>
#include <span>

#include "develop/detail/CFAPattern.h"
#include "develop/detail/PixelTiles.h"

// A sample near the cell, and how much it counts.
struct PatternTerm {
  int dy, dx;
  int color;
  int weight;
  bool operator==(const PatternTerm&) const = default;
};

class TermList {
 public:
  void Add(const PatternTerm& term) { m_terms[m_count++] = term; }
  int GetCount() const { return m_count; }
  PatternTerm* begin() { return m_terms.data(); }
  PatternTerm* end() { return m_terms.data() + m_count; }
  const PatternTerm* begin() const { return m_terms.data(); }
  const PatternTerm* end() const { return m_terms.data() + m_count; }

 private:
  std::array<PatternTerm, 16> m_terms;
  int m_count = 0;
};

// An estimate of green along one direction: the weighted samples by the divisor, no further than the greens.
struct GreenTerms {
  TermList same, greens;  // samples of the cell's own colour, itself first, and greens
  int divisor = 1;
};

struct PatternCell {
  int color = 0;
  GreenTerms vertical, horizontal;  // empty at green cells
  TermList red, blue;               // the neighbours of these colours, empty at cells that have it
};

struct PatternListTable {
  int rows = 0, columns = 0;  // of one period
  PatternCell cells[8][8];

  const PatternCell& At(int row, int column) const { return cells[row % rows][column % columns]; }
};

PatternListTable build_pattern_lists(uint32_t code);

// Three words for each pixel: with green from its row and from its column.
struct DirectionalPlanes {
  using Words = std::array<uint16_t, 3>;
  int stride;
  std::span<Words> horizontal, vertical;
};

// Fills green in the range and red and blue one pixel further inside. The planes begin at the range's corner.
void directional_front_end(const PatternListTable& table, const CFASamples& samples, const PixelRange& range,
                           const DirectionalPlanes& planes);
