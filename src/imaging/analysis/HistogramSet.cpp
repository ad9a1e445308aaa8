#include "imaging/analysis/HistogramSet.h"

#include <algorithm>

#include "imaging/core/DIB.h"
#include "imaging/core/SaturateToInt.h"

namespace {

std::optional<LevelCounts> CountLevels(const CDIBHandle& image) {
  if (!image->IsGrey() || image->GetBitCount() < 8) return ComputeHistograms(image);
  auto greys = image->Is16BitPerChannel() ? ComputeGrey16Histogram(image) : ComputeLuminanceHistogram(image);
  if (!greys) return {};
  LevelCounts counts(256);
  counts.luminance = std::move(*greys);
  return counts;
}

}  // namespace

int CHistogramSet::FindHistogram(int index) const {
  auto number = index == kActive ? m_active : static_cast<unsigned>(index);
  return number <= 2 ? static_cast<int>(number) : 0;
}

const LevelBins& CHistogramSet::GetBins(int channel) const {
  switch (channel) {
    case kHistogramRed: return GetRedBins();
    case kHistogramBlue: return GetBlueBins();
    case kHistogramGreen: return GetGreenBins();
    default: return GetLuminanceBins();
  }
}

bool CHistogramSet::Fill(CHistogram& target, std::optional<LevelCounts> counts) {
  int levels = counts ? counts->GetLevels() : 0;
  if (levels != 256 && levels != 65536) {
    target.SetValid(0);
    return false;
  }
  target.SetCounts(std::move(*counts));
  if (levels == 65536) target.ReduceTo256Bins();
  target.ComputePeaks();
  return true;
}

bool CHistogramSet::Compute(const CDIBHandle& image, int index) {
  CHistogram& target = m_histograms[FindHistogram(index)];
  if (!image) return Fill(target, {});
  m_pixelCount = static_cast<int>(int64_t{image->GetWidth()} * image->GetHeight());
  if (!Fill(target, CountLevels(image))) return false;
  m_isGrey = target.GetPeaks()[0] == 0 && target.GetPeaks()[1] == 0;
  return true;
}

bool CHistogramSet::ComputeFromImage(const CDIBHandle& image) {
  m_active = 0;
  if (Compute(image, 0)) return true;
  for (CHistogram& histogram : m_histograms) histogram.SetValid(0);
  return false;
}

bool CHistogramSet::SetFromArrays(LevelCounts counts, int pixelCount, int index) {
  m_pixelCount = pixelCount;
  return Fill(m_histograms[FindHistogram(index)], std::move(counts));
}

void CHistogramSet::SetValid(int index, int valid) {
  auto number = index == kActive ? m_active : static_cast<unsigned>(index);
  if (number <= 2) m_histograms[number].SetValid(valid);
}

int CHistogramSet::GetPeak(bool red, bool green, bool blue, bool luminance) const {
  const auto& peaks = GetHistogram().GetPeaks();
  return std::max({red ? peaks[0] : 0, green ? peaks[1] : 0, blue ? peaks[2] : 0, luminance ? peaks[3] : 0});
}

void CHistogramSet::GetClippedFractions(double* top, double* bottom) const {
  if (!IsValid()) return;
  const LevelCounts& counts = GetHistogram().GetCounts();
  auto getShare = [&](int level) {
    if (m_pixelCount <= 0) return 0.0;
    if (m_isGrey) return double{1} * counts.luminance[level] / m_pixelCount;
    return (double{1} * counts.red[level] + counts.green[level] + counts.blue[level]) / (3.0 * m_pixelCount);
  };
  *top = getShare(GetBinCount() - 1);
  *bottom = getShare(0);
}

CHistogramSet::Statistics CHistogramSet::GetStatistics(int channel, int low, int high) const {
  const LevelBins& bins = GetBins(channel);
  const int count = static_cast<int>(bins.size());
  low = std::clamp(low, 0, count);
  high = std::clamp(high, low, count);
  Statistics result;
  int64_t weighted = 0, running = 0;
  for (int i = 0; i < count; ++i) {
    (i < low ? result.below : i > high ? result.above : result.inside).count += bins[i];
    weighted += int64_t{i} * bins[i];
    running += bins[i];
    if (running < m_pixelCount / 2) result.median = i;
  }
  if (running == 0) return {};
  for (Range* range : {&result.below, &result.inside, &result.above})
    range->percent = static_cast<double>(range->count) / static_cast<double>(running) * 100;
  result.mean = static_cast<int>(weighted / running);
  return result;
}

int CHistogramSet::FindLevelAtFraction(int channel, double fraction, bool fromLowEnd) const {
  const LevelBins& bins = GetBins(channel);
  const int count = static_cast<int>(bins.size()), threshold = SaturateToInt(m_pixelCount * fraction);
  int64_t running = 0;
  for (int i = 0; i < count; ++i) {
    int level = fromLowEnd ? i : count - 1 - i;
    running += bins[level];
    if (running > threshold) return level;
  }
  return 0;
}

void CHistogramSet::Assign(const CHistogramSet& other) {
  m_pixelCount = other.m_pixelCount;
  m_active = other.m_active;
  m_isGrey = other.m_isGrey;
  for (int i = 0; i < 3; ++i) m_histograms[i].CopyFrom(other.m_histograms[i]);
}

bool CHistogramSet::IsEqual(const CHistogramSet& other) const {
  return m_pixelCount == other.m_pixelCount && m_isGrey == other.m_isGrey &&
         std::equal(m_histograms.begin(), m_histograms.end(), other.m_histograms.begin(),
                    [](const CHistogram& a, const CHistogram& b) { return a.IsEqual(b); });
}
