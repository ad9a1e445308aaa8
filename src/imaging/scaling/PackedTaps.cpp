#include "imaging/scaling/PackedTaps.h"

#include <algorithm>
#include <cstdlib>

PackedTaps::PackedTaps(const ContributionTable& table, bool aligned) {
  m_taps.reserve(table.GetLength());
  m_begins.reserve(table.GetLength());
  size_t quads = 0;
  for (int i = 0; i < table.GetLength(); ++i)
    quads += (table.GetRange(i).last - table.GetRange(i).first) / kQuad + 2;
  m_weights.reserve(quads * kQuad);
  std::vector<int32_t> sums;
  for (int i = 0; i < table.GetLength(); ++i) {
    auto [first, last] = table.GetRange(i);
    int lead = aligned ? first % kQuad : 0;
    Taps taps = {.start = first - lead, .lead = lead, .count = last - first + 1};
    taps.quads = (lead + taps.count + kQuad - 1) / kQuad;
    sums.assign(taps.quads * kQuad, 0);
    for (auto [pixel, weight] : table[i]) {
      int32_t& sum = sums[pixel - taps.start];
      sum += weight;  // a mirrored pixel comes twice
      taps.total += weight;
      taps.parts = std::max(taps.parts, (std::abs(sum) + INT16_MAX - 1) / INT16_MAX);
    }
    m_taps.push_back(taps);
    m_begins.push_back(m_weights.size());
    for (int quad = 0; quad < taps.quads; ++quad) {
      for (int part = taps.parts; part > 0; --part) {
        for (int32_t* sum = &sums[quad * kQuad]; sum < &sums[quad * kQuad] + kQuad; ++sum) {
          m_weights.push_back(static_cast<int16_t>(*sum / part));
          *sum -= *sum / part;
        }
      }
    }
  }
}
