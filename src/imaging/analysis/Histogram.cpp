/*
 * Keeps the level counts of three channels and the luminance, along with their peaks, a validity
 * mark and a small copy of the image. New counts don't renew the peaks; ComputePeaks has to be
 * called for that.
 */
#include "imaging/analysis/Histogram.h"

#include <algorithm>

#include "imaging/core/DIB.h"
#include "imaging/scaling/ResampleDIB.h"

void CHistogram::Resize(int bins) {
  m_counts = LevelCounts(bins);
  m_peaks = {};
  m_valid = 1;
}

void CHistogram::CopyFrom(const CHistogram& other) {
  if (this == &other) return;
  bool isAlike = GetBinCount() == other.GetBinCount();
  m_counts = other.m_counts;
  m_peaks = other.m_peaks;
  m_valid = other.m_valid;
  if (isAlike) return;
  for (LevelBins* bins : {&m_counts.red, &m_counts.green, &m_counts.blue, &m_counts.luminance})
    bins->resize(256);
}

void CHistogram::SetCounts(LevelCounts counts) {
  m_counts = std::move(counts);
  m_valid = 1;
}

void CHistogram::ReduceTo256Bins() {
  for (LevelBins* bins : {&m_counts.red, &m_counts.green, &m_counts.blue, &m_counts.luminance})
    *bins = GroupByHighByte(*bins);
}

// Peaks and thumbnail don't take part in the comparison.
bool CHistogram::IsEqual(const CHistogram& other) const {
  return m_valid == other.m_valid && m_counts == other.m_counts;
}

void CHistogram::SetValid(int valid) {
  // Resize marks the counts as valid, so the mark is set after it.
  if (!valid) Resize(256);
  m_valid = valid;
}

void CHistogram::ComputePeaks() {
  auto getPeak = [](const LevelBins& bins) {
    return bins.empty() ? 0 : static_cast<int>(*std::max_element(bins.begin(), bins.end()));
  };
  m_peaks = {getPeak(m_counts.red), getPeak(m_counts.green), getPeak(m_counts.blue),
             getPeak(m_counts.luminance)};
}

bool CHistogram::MakeThumbnail(const CDIBHandle& image) {
  constexpr int kSide = 250;
  m_thumbnail = {};
  if (!image) return false;
  SIZE size = image->GetSize();
  int longer = std::max(size.cx, size.cy);
  if (longer > kSide) {
    // The factor 0.004 is 1 / 250: 1000 x 500 gives 500 / 4 = 125 for the shorter side. A very
    // narrow image keeps at least one pixel, and the longer side is set directly, out of reach of
    // rounding.
    auto fit = [=](int side) { return std::max(1, static_cast<int>(side / (longer * 0.004))); };
    size = {size.cx == longer ? kSide : fit(size.cx), size.cy == longer ? kSide : fit(size.cy)};
  }
  m_thumbnail = ResampleDIB(image, size, kResizeNearest);
  return !m_thumbnail.IsNull();
}
