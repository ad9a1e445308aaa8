#include "imaging/scaling/Contributions.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/ParallelRows.h"

namespace {

// Places outside the line mirror its pixels: -1 reads pixel 1, and the place behind the last one reads the
// last. Lines shorter than the kernel's reach need the limits.
int MirrorIntoLine(int place, int length) {
  int pixel = std::abs(place);
  if (pixel >= length) pixel = std::abs(2 * length - pixel - 1);
  return std::min(pixel, length - 1);
}

// Where the kernel lies over the line for one of the new pixels.
struct Window {
  double scale, center;
  int first, last;  // places with a weight

  Window(const ResampledLine& line, int i) : scale(static_cast<double>(line.length) / line.sourceLength) {
    double step = 1 / scale;
    // Only an enlargement looks at the middles of pixels.
    center = Reduces() ? i / scale : i * step + (step - 1) * 0.5;
    double reach = Reduces() ? line.support / scale : line.support;
    first = static_cast<int>(std::ceil(center - reach));
    last = static_cast<int>(std::floor(center + reach));
  }
  bool Reduces() const { return scale < 1; }
};

}  // namespace

ContributionTable::ContributionTable(const ResampledLine& line, int first, int end) : m_ranges(end - first) {
  m_begins.reserve(m_ranges.size() + 1);
  m_begins.push_back(0);
  for (int i = first; i < end; ++i) {
    Window window(line, i);
    m_begins.push_back(m_begins.back() + std::max(window.last - window.first + 1, 0));
  }
  m_entries.resize(m_begins.back());

  constexpr int kWeightsPerThread = 4096;  // kernels take their time
  int threads = static_cast<int>(m_entries.size() / kWeightsPerThread) + 1;
  ParallelRows({.count = end - first, .threads = threads}, [&](int i, int) {
    const Window window(line, first + i);
    std::span<Contribution> entries(&m_entries[m_begins[i]], m_begins[i + 1] - m_begins[i]);
    Range& range = m_ranges[i] = {line.sourceLength, 0};
    double sum = 0;
    int place = window.first;
    for (auto& [pixel, weight] : entries) {
      double part = window.Reduces() ? line.kernel((window.center - place) * window.scale) * window.scale
                                     : line.kernel(window.center - place);
      sum += part;
      pixel = MirrorIntoLine(place++, line.sourceLength);
      weight = static_cast<int32_t>(part * 65536 + 0.5);
      range = {std::min(range.first, pixel), std::max(range.last, pixel)};
    }
    for (auto& entry : entries) entry.weight = static_cast<int32_t>(entry.weight * (1 / sum));
  });
}
