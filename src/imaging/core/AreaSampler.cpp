#include "imaging/core/AreaSampler.h"

#include <cassert>

std::vector<int> MakeCountMap(int larger, int smaller) {
  assert(smaller > 0 && smaller <= larger);
  std::vector<int> counts(static_cast<size_t>(smaller));
  int64_t sum = 0;
  size_t entry = 0;
  for (int unit = 0; unit < larger; ++unit) {
    sum += smaller;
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
  for (int count : MakeCountMap(area.width, width)) {
    m_columns.push_back({x, count, exactX});
    x += count;
    exactX += scaleX;
  }
}

BgrSum CAreaSampler::SampleBilinearQuarter24(const BYTE* row, double x, double y) const {
  auto column = static_cast<int>(x), line = static_cast<int>(y);
  auto right = static_cast<unsigned>(4 * (x - column)), below = static_cast<unsigned>(4 * (y - line));
  const BYTE* upper = row + 3 * column;
  const BYTE* lower = line < m_area.top + m_area.height - 1 ? upper + m_area.stride : upper;
  int next = column < m_lastColumn ? 3 : 0;
  auto mix = [&](int channel) {
    unsigned first = (4 - right) * upper[channel] + right * upper[channel + next];
    unsigned second = (4 - right) * lower[channel] + right * lower[channel + next];
    return ((4 - below) * first + below * second) / 16;
  };
  return {mix(0), mix(1), mix(2)};
}
