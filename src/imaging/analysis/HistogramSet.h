// Three histograms, one of them active, with what is asked of them: peaks, clipped shares, statistics of a
// range of levels.
#pragma once

#include "imaging/analysis/Histogram.h"

// Blue comes before green.
enum HistogramChannel { kHistogramRed, kHistogramBlue, kHistogramGreen, kHistogramLuminance };

class CHistogramSet {
 public:
  static constexpr int kActive = -1;

  // Computing and setting mark the histogram invalid when they fail. Numbers other than 1, 2 and kActive
  // stand for the first one.
  bool Compute(const CDIBHandle& image, int index = kActive);
  // The first one, which becomes active; when it fails, all three are invalid.
  bool ComputeFromImage(const CDIBHandle& image);
  // Counts of 256 or 65536 levels, of so many pixels.
  bool SetFromArrays(LevelCounts counts, int pixelCount, int index = kActive);

  // Only for 0, 1, 2 and kActive.
  void SetValid(int index, int valid);
  bool IsValid() const { return m_active <= 2 && m_histograms[m_active].IsValid(); }
  void SetActive(unsigned index) { m_active = index; }
  const CHistogram& GetHistogram(int index = kActive) const { return m_histograms[FindHistogram(index)]; }

  const LevelBins& GetRedBins() const { return GetHistogram().GetCounts().red; }
  const LevelBins& GetGreenBins() const { return GetHistogram().GetCounts().green; }
  const LevelBins& GetBlueBins() const { return GetHistogram().GetCounts().blue; }
  const LevelBins& GetLuminanceBins() const { return GetHistogram().GetCounts().luminance; }

  // The largest count of the chosen channels.
  int GetPeak(bool red, bool green, bool blue, bool luminance) const;

  // The shares of the highest and of the lowest level. Untouched without a valid histogram.
  void GetClippedFractions(double* top, double* bottom) const;

  struct Range {
    double percent = 0;
    int64_t count = 0;
  };
  struct Statistics {
    Range below, inside, above;
    int mean = 0, median = 0;
  };
  // How the pixels lie about the levels from `low` to `high`, both inside. Mean and median are those of all.
  Statistics GetStatistics(int channel, int low, int high) const;

  // The level, counted from one of the ends, up to which more than that share of the pixels lies; 0 if none.
  int FindLevelAtFraction(int channel, double fraction, bool fromLowEnd) const;

  void Assign(const CHistogramSet& other);
  // All but which one is active.
  bool IsEqual(const CHistogramSet& other) const;

  int GetPixelCount() const { return m_pixelCount; }
  int GetBinCount() const { return 256; }

 private:
  int FindHistogram(int index) const;
  const LevelBins& GetBins(int channel) const;
  bool Fill(CHistogram& target, std::optional<LevelCounts> counts);

  std::array<CHistogram, 3> m_histograms;
  int m_pixelCount = 0;
  bool m_isGrey = false;  // only the luminance was counted
  unsigned m_active = 0;
};
