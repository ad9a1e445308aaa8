#include "imaging/analysis/HistogramCache.h"

#include "imaging/core/DIB.h"

bool CHistogramCache::Allocate(int bins) {
  try {
    m_counts = LevelCounts(bins);
    return true;
  } catch (const std::bad_alloc&) {
    Free();
    return false;
  }
}

bool CHistogramCache::Compute(const CDIBHandle& image, const Progress& progress) {
  Free();
  if (!image) return false;
  m_width = image->GetWidth();
  m_height = image->GetHeight();
  if (!image->IsGrey()) {
    auto counts = ComputeHistograms(image, CountWhat::kAll, progress);
    if (counts) m_counts = std::move(*counts);
    return counts.has_value();
  }
  bool isDeep = image->Is16BitPerChannel();
  auto greys = isDeep ? ComputeGrey16Levels(image, progress) : ComputeLuminanceHistogram(image, progress);
  if (!greys || !Allocate(isDeep ? 65536 : 256)) return false;
  m_counts.luminance = std::move(*greys);
  return true;
}

bool CHistogramCache::IsValidFor(int width, int height, bool ignoreSize) const {
  return m_counts.GetLevels() > 0 && (ignoreSize || (width == m_width && height == m_height));
}

bool CHistogramCache::HasLevelsOf(const CDIBHandle& image) const {
  return image && m_counts.GetLevels() == (image->Is16BitPerChannel() ? 65536 : 256);
}
