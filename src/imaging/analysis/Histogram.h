// A histogram that lasts: its counts, their peaks, and whether they are those of a picture.
#pragma once

#include <array>

#include "imaging/analysis/LevelCounts.h"

class CHistogram {
 public:
  explicit CHistogram(int bins = 256) : m_counts(bins) {}

  // Makes the histogram valid, with so many empty bins for each channel.
  void Resize(int bins);
  // Copies all but the thumbnail. Of a histogram with another number of bins the first 256 are copied.
  void CopyFrom(const CHistogram& other);
  // Makes the histogram valid. Its peaks are those of before until they are computed anew.
  void SetCounts(LevelCounts counts);
  // From 65536 bins.
  void ReduceTo256Bins();
  // Whether bins and validity are the same.
  bool IsEqual(const CHistogram& other) const;

  // 0 empties the histogram.
  void SetValid(int valid);
  int IsValid() const { return m_valid; }

  // The largest count of each channel.
  void ComputePeaks();
  // Red, green, blue, luminance.
  const std::array<int, 4>& GetPeaks() const { return m_peaks; }

  const LevelCounts& GetCounts() const { return m_counts; }
  int GetBinCount() const { return m_counts.GetLevels(); }

  // A copy of the image that fits 250 x 250.
  bool MakeThumbnail(const CDIBHandle& image);
  const CDIBHandle& GetThumbnail() const { return m_thumbnail; }

 private:
  LevelCounts m_counts;
  std::array<int, 4> m_peaks = {};
  int m_valid = 1;
  CDIBHandle m_thumbnail;
};
