#include "filters/blur/Median.h"

#include <algorithm>

#include "filters/blur/Medians.h"
#include "filters/framework/ForRows.h"
#include "imaging/core/Pixels.h"
#include "platform/Wide.h"

enum : int { kSquare = 0, kPlus = 1, kDiagonal = 2 };

// Neighbours are `step` samples apart. All rows are read from -step to count - 1 + step.
template <class Sample>
struct MedianRows {
  const Sample *below, *own, *above;
  int step;
};

// The middle one of nine lies between the largest of the columns' smallest and the smallest of their largest.
template <class Sample>
[[gnu::always_inline]] inline void WriteMediansOfNine(const MedianRows<Sample>& from, Sample* __restrict to,
                                                      int count) {
  struct Column {
    Sample low, middle, high;
  };
  auto sort = [](Sample a, Sample b, Sample c) __attribute__((always_inline)) {
    const Sample less = Least(a, b), more = Most(a, b);
    return Column{Least(less, c), Most(less, Least(more, c)), Most(more, c)};
  };
  const int step = from.step;
  const Sample *below = from.below, *own = from.own, *above = from.above;
  for (int x = 0; x < count; ++x) {
    const Column a = sort(below[x - step], own[x - step], above[x - step]),
                 b = sort(below[x], own[x], above[x]),
                 c = sort(below[x + step], own[x + step], above[x + step]);
    to[x] = Median(Most(Most(a.low, b.low), c.low), Median(a.middle, b.middle, c.middle),
                   Least(Least(a.high, b.high), c.high));
  }
}

template <class Sample>
[[gnu::always_inline]] inline void WriteMediansOfFive(const MedianRows<Sample>& from, bool isDiagonal,
                                                      Sample* __restrict to, int count) {
  const int aside = isDiagonal ? from.step : 0;
  const Sample *a = from.below - aside, *b = from.above + aside, *own = from.own;
  const Sample* c = isDiagonal ? from.below + from.step : own - from.step;
  const Sample* d = isDiagonal ? from.above - from.step : own + from.step;
  for (int x = 0; x < count; ++x) to[x] = Median(a[x], b[x], c[x], d[x], own[x]);
}

WIDE void WriteMedians(const MedianRows<uint8_t>& from, int pattern, uint8_t* to, int count) {
  if (pattern == kSquare) return WriteMediansOfNine(from, to, count);
  WriteMediansOfFive(from, pattern == kDiagonal, to, count);
}
WIDE void WriteMedians(const MedianRows<WORD>& from, int pattern, WORD* to, int count) {
  if (pattern == kSquare) return WriteMediansOfNine(from, to, count);
  WriteMediansOfFive(from, pattern == kDiagonal, to, count);
}

namespace {

bool IsNeighbor(int pattern, int dx, int dy) {
  const bool isBeside = dx == 0 || dy == 0, isSelf = dx == 0 && dy == 0;
  return pattern == kSquare || isSelf || isBeside == (pattern == kPlus);
}

// A row of the source between its neighbours, which are missing at the edges.
template <class Pixel>
struct Neighborhood {
  const Pixel* rows[3];
  int width;
};

// Those neighbours count that there are; of an even number the lower one of the middle.
template <class Pixel>
void WriteEdgePixel(const Neighborhood<Pixel>& from, int pattern, int x, Pixel& to) {
  using Sample = typename Pixel::Channel;
  constexpr int channels = sizeof(Pixel) / sizeof(Sample);
  const Pixel* around[6];
  int count = 0;
  for (int dy = -1; dy <= 1; ++dy) {
    const Pixel* row = from.rows[dy + 1];
    for (int column = std::max(x - 1, 0); row && column <= std::min(x + 1, from.width - 1); ++column)
      if (IsNeighbor(pattern, column - x, dy)) around[count++] = row + column;
  }
  for (int i = 0; i < channels; ++i) {
    // Sorted without a branch; what is missing comes last.
    Sample samples[6];
    for (int j = 0; j < 6; ++j)
      samples[j] = j < count ? reinterpret_cast<const Sample*>(around[j])[i] : Sample{kFull<Pixel>};
    for (int j = 0; j < 5; ++j) {
      for (int k = j + 1; k < 6; ++k) {
        const Sample less = Least(samples[j], samples[k]);
        samples[k] = Most(samples[j], samples[k]);
        samples[j] = less;
      }
    }
    reinterpret_cast<Sample*>(&to)[i] = samples[(count - 1) / 2];
  }
}

template <class Pixel>
void WriteRow(const Neighborhood<Pixel>& from, int pattern, Pixel* to) {
  using Sample = typename Pixel::Channel;
  constexpr int channels = sizeof(Pixel) / sizeof(Sample);
  const auto [below, own, above] = from.rows;
  const int width = from.width;
  if (pattern < kSquare || pattern > kDiagonal || width < 2 || (!below && !above)) {
    std::copy_n(own, width, to);
    return;
  }
  const bool isOutermost = !below || !above;
  for (int x = 0; x < width; x += isOutermost || x == width - 1 ? 1 : width - 1) {
    // Corners have one diagonal neighbour only.
    if (pattern == kDiagonal && isOutermost && (x == 0 || x == width - 1))
      to[x] = own[x];
    else
      WriteEdgePixel(from, pattern, x, to[x]);
  }
  if (!isOutermost) {
    auto samplesOf = [](auto* row) { return reinterpret_cast<const Sample*>(row + 1); };
    WriteMedians({samplesOf(below), samplesOf(own), samplesOf(above), channels}, pattern,
                 reinterpret_cast<Sample*>(to + 1), (width - 2) * channels);
  }
  if constexpr (channels == 4)
    for (int x = 0; x < width; ++x) to[x].alpha = own[x].alpha;
}

}  // namespace

bool CMedian::Render(const CDIB& source, const CDIB& output, const CMedianParams& params) {
  return WithPixels<Grey8, Grey16, Bgr24, Rgba64>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&](int y) {
      // Null beyond the edges.
      auto rowAt = [&](int row) { return PixelRow<Pixel>(source, row); };
      WriteRow<Pixel>({{rowAt(y - 1), rowAt(y), rowAt(y + 1)}, source.GetWidth()}, params.m_nPattern,
                      PixelRow<Pixel>(output, y));
    });
  });
}
