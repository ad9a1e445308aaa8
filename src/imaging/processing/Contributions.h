// Which source pixels make up each pixel of a resampled line, and how much each of them counts.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/processing/ResampleKernels.h"

struct Contribution {
  int32_t pixel;
  int32_t weight;  // 65536 is 1
};

// In the order of their places; a pixel that is mirrored at the edge occurs twice.
using ContributionList = std::span<const Contribution>;

class ContributionTable {
 public:
  ContributionTable(int outputLength, int sourceLength, ResampleKernel kernel, double support);

  int GetLength() const { return static_cast<int>(m_counts.size()); }
  int GetSourceLength() const { return m_sourceLength; }
  // The pixels from the first to the last that contribute; all between them do.
  struct Range {
    int first, last;
  };
  Range GetRange(int i) const;
  ContributionList operator[](int i) const { return {&m_entries[i * m_room], m_counts[i]}; }

 private:
  void Fill(int i, double scale, ResampleKernel kernel, double support);

  int m_sourceLength;
  size_t m_room;  // entries for each pixel
  std::vector<Contribution> m_entries;
  std::vector<size_t> m_counts;
};
