/*
 * Works out for each output pixel which source pixels it reads, with weights in fixed point. The
 * constructor gives every output pixel the same number of slots in m_entries before Fill runs for
 * them in parallel; Fill writes only the slots and the count of its own i, so it needs no lock.
 */
#include "imaging/processing/Contributions.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "imaging/core/ParallelRows.h"

// Places outside the line mirror its pixels: -1 reads pixel 1, and the place behind the last one reads the
// last. Lines shorter than the kernel's reach need the limits.
static int MirrorIntoLine(int place, int length) {
  int pixel = std::abs(place);
  if (pixel >= length) pixel = std::abs(2 * length - pixel - 1);
  return std::min(pixel, length - 1);
}

ContributionTable::ContributionTable(int outputLength, int sourceLength, ResampleKernel kernel,
                                     double support)
    : m_sourceLength(sourceLength), m_counts(outputLength) {
  double scale = static_cast<double>(outputLength) / sourceLength;
  // Room for the most places a window can hold: with support 3, 7 when enlarging and 13 when
  // halving. Both lengths have to be above 0.
  m_room = static_cast<size_t>(2 * support / std::min(scale, 1.0) + 1.5);
  m_entries.resize(m_room * outputLength);
  int threads = ThreadsForPixels(static_cast<int64_t>(m_entries.size()) * 64);  // each is worth many pixels
  if (!ParallelRows({.count = outputLength, .threads = threads},
                    [&](int i, int) { Fill(i, scale, kernel, support); }))
    throw std::bad_alloc();
}

void ContributionTable::Fill(int i, double scale, ResampleKernel kernel, double support) {
  bool reduces = scale < 1;
  // Doubling a line has a step of 0.5, which puts output pixel 0 at -0.25 in the source.
  double step = 1 / scale;
  // Only an enlargement looks at the middles of pixels.
  double center = reduces ? i / scale : i * step + (step - 1) * 0.5;
  double reach = reduces ? support / scale : support;

  Contribution* entry = &m_entries[i * m_room];
  double sum = 0;
  int last = static_cast<int>(std::floor(center + reach));
  for (int place = static_cast<int>(std::ceil(center - reach)); place <= last; ++place) {
    double weight = reduces ? kernel((center - place) * scale) * scale : kernel(center - place);
    sum += weight;
    *entry++ = {MirrorIntoLine(place, m_sourceLength), static_cast<int32_t>(weight * 65536 + 0.5)};
  }
  m_counts[i] = entry - &m_entries[i * m_room];
  // Scaling has to wait for the whole sum. It brings the weights close to 65536 in total, so even
  // areas keep their level.
  for (size_t k = 0; k < m_counts[i]; ++k) {
    int32_t& weight = m_entries[i * m_room + k].weight;
    weight = static_cast<int32_t>(weight * (1 / sum));
  }
}

ContributionTable::Range ContributionTable::GetRange(int i) const {
  // Mirrored entries are out of order: places -2 to 1 read pixels 2, 1, 0 and 1, a range of 0 to
  // 2.
  Range range = {m_sourceLength, 0};
  for (const Contribution& entry : (*this)[i]) {
    range.first = std::min(range.first, entry.pixel);
    range.last = std::max(range.last, entry.pixel);
  }
  return range;
}
