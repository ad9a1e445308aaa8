/*
 * Works out once, in the constructor, which source columns each pixel of a row draws on and how
 * many source rows fall to each row. PlaceRow then turns a row of the result into a place in the
 * source. Whole-number shares set the size of the blocks, while the exact scale places the single
 * samples.
 */
#include "imaging/scaling/AreaSampler.h"

#include <cassert>

std::vector<int> MakeCountMap(int larger, int smaller) {
  assert(smaller > 0 && smaller <= larger);
  std::vector<int> counts(static_cast<size_t>(smaller));
  int64_t sum = 0;
  size_t entry = 0;
  for (int unit = 0; unit < larger; ++unit) {
    sum += smaller;
    // Five units for two: the sum runs 2, 4, 6 and wraps to 1, which gives counts of 2 and 3. It
    // ends exactly on `larger`, so `entry` stops at the last count.
    if (sum > larger) {
      sum -= larger;
      ++entry;
    }
    ++counts[entry];
  }
  return counts;
}

CAreaSampler::CAreaSampler(const SampledArea& area, int width, int height)
    : m_area(area),
      m_lastColumn(area.left + area.width - 1),
      m_scaleY(static_cast<double>(area.height) / height),
      m_rowCounts(MakeCountMap(area.height, height)) {
  double scaleX = static_cast<double>(area.width) / width, exactX = area.left;
  int x = area.left;
  m_columns.reserve(width);
  for (int count : MakeCountMap(area.width, width)) {
    auto sample = static_cast<int>(exactX);
    // The last pixel has no neighbour but itself.
    int right = sample < m_lastColumn ? static_cast<int>(4 * (exactX - sample)) : 0;
    m_columns.push_back({x, count, sample, right});
    x += count;
    exactX += scaleX;
  }
}

SampledRow CAreaSampler::PlaceRow(int y) const {
  double exactY = m_area.top + y * m_scaleY;
  auto line = static_cast<int>(exactY);
  // Counts the line itself, so at 1 there is no row below to mix in.
  int left = m_area.top + m_area.height - line;
  int below = left > 1 ? static_cast<int>(4 * (exactY - line)) : 0;
  return {m_area.bits + m_area.stride * line, std::min(m_rowCounts[y], left), left, below};
}

BgrSum CAreaSampler::SampleBilinearQuarter24(const SampledRow& row, const SampledColumn& column) const {
  unsigned right = column.right, below = row.below;
  const uint8_t* upper = row.bits + 3 * column.sample;
  const uint8_t* lower = below ? upper + m_area.stride : upper;
  int next = right ? 3 : 0;
  auto mix = [&](int channel) {
    // All four weights make 16: with `right` 1 and `below` 2 they are 6 and 2 in both rows.
    unsigned first = (4 - right) * upper[channel] + right * upper[channel + next];
    unsigned second = (4 - right) * lower[channel] + right * lower[channel + next];
    return ((4 - below) * first + below * second) / 16;
  };
  return {mix(0), mix(1), mix(2)};
}
