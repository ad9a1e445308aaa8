// The counts of one image, kept for whoever looks for its levels more than once.
#pragma once

#include "imaging/analysis/LevelCounts.h"

class CHistogramCache {
 public:
  // Empty bins, 256 or 65536 for each channel; false without memory.
  bool Allocate(int bins);
  // 16-bit channels are counted at full depth. Greys of 8 and 16 bits only have a luminance, those of 1 and 4
  // bits fail.
  bool Compute(const CDIBHandle& image, const Progress& progress = {});
  // Whether there are counts, and of an image of this size.
  bool IsValidFor(int width, int height, bool ignoreSize = false) const;
  // Whether the bins are as many as the image has levels.
  bool HasLevelsOf(const CDIBHandle& image) const;
  void Free() { m_counts = {}; }

  const LevelCounts& GetCounts() const { return m_counts; }

 private:
  LevelCounts m_counts;
  int m_width = 0, m_height = 0;
};
