// The weights of a resampled line in the form that wide registers take: for four neighbouring pixels at a
// time.
#pragma once

#include <cstdint>
#include <vector>

#include "imaging/scaling/Contributions.h"

constexpr int kQuad = 4;  // pixels

// The source pixels that one output pixel is made of, in their own order.
struct Taps {
  int start;        // of the first quad
  int lead, count;  // the pixels that contribute: the first one's place in its quad, and how many
  int quads;
  int parts = 1;  // a weight that is too large for 16 bits comes in parts
  int total = 0;  // of the weights
};

class PackedTaps {
 public:
  // Quads begin at the first pixel or, when they are `aligned`, at every fourth one of the source.
  PackedTaps(const ContributionTable& table, bool aligned);

  int GetLength() const { return static_cast<int>(m_taps.size()); }
  const Taps& operator[](int i) const { return m_taps[i]; }
  // For each quad four weights, and as many more for each further part.
  const int16_t* GetWeights(int i) const { return &m_weights[m_begins[i]]; }

 private:
  std::vector<Taps> m_taps;
  std::vector<size_t> m_begins;
  std::vector<int16_t> m_weights;
};
