#include "develop/render/ToneRows.h"

#include <algorithm>

ToneSamples::ToneSamples(SIZE picture, const RECT& area, int step, bool countsTwice)
    : m_area(area),
      m_step(step),
      m_countsTwice(countsTwice),
      m_before(GetOmpMaxThreads()),
      m_after(countsTwice ? GetOmpMaxThreads() : 0) {
  const auto countUpTo = [step](int end) { return (end + step - 1) / step; };
  m_firstRow = countUpTo(picture.cy - area.bottom);
  m_rows = countUpTo(picture.cy - area.top) - m_firstRow;
  m_columns = countUpTo(area.right) - countUpTo(area.left);
}

LevelCounts ToneSamples::Sum(const std::vector<Bins>& threads) {
  LevelCounts counts(256);
  for (const Bins& bins : threads) {
    LevelBins* sums[] = {&counts.red, &counts.green, &counts.blue, &counts.luminance};
    for (int i = 0; i < 4; ++i) std::ranges::transform(*sums[i], bins[i], sums[i]->begin(), std::plus());
  }
  return counts;
}

int ToneSamples::GetPixelCount() const {
  int count = 0;
  for (const Bins& bins : m_before)
    for (uint32_t pixels : bins[3]) count += static_cast<int>(pixels);
  return count;
}
