// Which source pixels make up each pixel of a resampled line, and how much each of them counts.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/scaling/ResampleKernels.h"

struct Contribution {
  int32_t pixel;
  int32_t weight;  // 65536 is 1
};

// In the order of their places; a pixel that is mirrored at the edge occurs twice.
using ContributionList = std::span<const Contribution>;

struct ResampledLine {
  int length, sourceLength;
  ResampleKernel kernel;
  double support;  // of the kernel, in source pixels at full size
};

// For the line's pixels from `first` on, which is number 0 here.
class ContributionTable {
 public:
  ContributionTable(const ResampledLine& line, int first, int end);
  explicit ContributionTable(const ResampledLine& line) : ContributionTable(line, 0, line.length) {}

  int GetLength() const { return static_cast<int>(m_ranges.size()); }
  ContributionList operator[](int i) const { return {&m_entries[m_begins[i]], &m_entries[m_begins[i + 1]]}; }

  // The pixels that contribute: all from the first to the last.
  struct Range {
    int first, last;
  };
  const Range& GetRange(int i) const { return m_ranges[i]; }

 private:
  std::vector<Contribution> m_entries;
  std::vector<size_t> m_begins;
  std::vector<Range> m_ranges;
};
