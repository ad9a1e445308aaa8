#include "imaging/scaling/Contributions.h"

#include <algorithm>
#include <cmath>

namespace {

// Places outside the line mirror its pixels: -1 reads pixel 1, and the place behind the last one reads the
// last. Lines shorter than the kernel's reach need the limits.
int MirrorIntoLine(int place, int length) {
  int pixel = std::abs(place);
  if (pixel >= length) pixel = std::abs(2 * length - pixel - 1);
  return std::min(pixel, length - 1);
}

}  // namespace

ContributionTable::ContributionTable(const ResampledLine& line, int first, int end) {
  m_begins.reserve(end - first + 1);
  m_ranges.reserve(end - first);
  for (int i = first; i < end; ++i) Add(line, i);
}

void ContributionTable::Add(const ResampledLine& line, int i) {
  double scale = static_cast<double>(line.length) / line.sourceLength, step = 1 / scale;
  bool reduces = scale < 1;
  // Only an enlargement looks at the middles of pixels.
  double center = reduces ? i / scale : i * step + (step - 1) * 0.5;
  double reach = reduces ? line.support / scale : line.support;

  double sum = 0;
  Range range = {line.sourceLength, 0};
  int last = static_cast<int>(std::floor(center + reach));
  for (int place = static_cast<int>(std::ceil(center - reach)); place <= last; ++place) {
    double weight = reduces ? line.kernel((center - place) * scale) * scale : line.kernel(center - place);
    sum += weight;
    int pixel = MirrorIntoLine(place, line.sourceLength);
    range = {std::min(range.first, pixel), std::max(range.last, pixel)};
    m_entries.push_back({pixel, static_cast<int32_t>(weight * 65536 + 0.5)});
  }
  for (size_t k = m_begins.back(); k < m_entries.size(); ++k)
    m_entries[k].weight = static_cast<int32_t>(m_entries[k].weight * (1 / sum));
  m_begins.push_back(m_entries.size());
  m_ranges.push_back(range);
}
