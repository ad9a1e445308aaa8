#include "filters/blur/Median.h"

#include <cstring>

#include "filters/blur/Medians.h"
#include "filters/framework/ForRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/core/Wide.h"

enum : int { kSquare = 0, kPlus = 1, kDiagonal = 2 };

// Neighbours are `step` samples apart. All rows are read from -step to count - 1 + step.
template <class Sample>
struct MedianRows {
  const Sample *below, *own, *above;
  int step;
};

static constexpr int kBlock = 1024, kMostStep = 4;

// Each column of three is sorted once and serves its neighbours as well.
template <class Sample>
[[gnu::always_inline]] inline void WriteMediansOfNine(const MedianRows<Sample>& from, Sample* __restrict to,
                                                      int count) {
  const int step = from.step, columns = count + 2 * step;
  const Sample *below = from.below - step, *own = from.own - step, *above = from.above - step;
  Sample low[kBlock + 2 * kMostStep], middle[kBlock + 2 * kMostStep], high[kBlock + 2 * kMostStep];
  for (int x = 0; x < columns; ++x) {
    const Sample less = std::min(below[x], own[x]), more = std::max(below[x], own[x]);
    low[x] = std::min(less, above[x]);
    middle[x] = std::max(less, std::min(more, above[x]));
    high[x] = std::max(more, above[x]);
  }
  const Sample *low1 = low + step, *low2 = low1 + step, *middle1 = middle + step, *middle2 = middle1 + step,
               *high1 = high + step, *high2 = high1 + step;
  for (int x = 0; x < count; ++x) {
    to[x] = Median(std::max(std::max(low[x], low1[x]), low2[x]), Median(middle[x], middle1[x], middle2[x]),
                   std::min(std::min(high[x], high1[x]), high2[x]));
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

WIDE void WriteMedians(const MedianRows<BYTE>& from, int pattern, BYTE* to, int count) {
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

// At the edges those neighbours count that there are; of an even number the lower one of the middle.
template <class Pixel>
void WriteEdgePixel(const CDIB& source, int pattern, int x, int y, Pixel& to) {
  using Sample = typename Pixel::Channel;
  constexpr int channels = sizeof(Pixel) / sizeof(Sample);
  const int width = source.GetWidth(), height = source.GetHeight();
  Sample samples[channels][6];
  int count = 0;
  for (int row = std::max(y - 1, 0); row <= std::min(y + 1, height - 1); ++row) {
    for (int column = std::max(x - 1, 0); column <= std::min(x + 1, width - 1); ++column) {
      if (!IsNeighbor(pattern, column - x, row - y)) continue;
      auto* pixel = reinterpret_cast<const Sample*>(PixelRow<Pixel>(source, row) + column);
      for (int i = 0; i < channels; ++i) samples[i][count] = pixel[i];
      ++count;
    }
  }
  auto* result = reinterpret_cast<Sample*>(&to);
  for (int i = 0; i < channels; ++i) {
    std::nth_element(samples[i], samples[i] + (count - 1) / 2, samples[i] + count);
    result[i] = samples[i][(count - 1) / 2];
  }
}

template <class Pixel>
void WriteRow(const CDIB& source, int pattern, int y, Pixel* to) {
  using Sample = typename Pixel::Channel;
  constexpr int channels = sizeof(Pixel) / sizeof(Sample);
  const int width = source.GetWidth(), height = source.GetHeight();
  const auto* own = PixelRow<Pixel>(source, y);
  if (pattern < kSquare || pattern > kDiagonal || width < 2 || height < 2) {
    std::copy_n(own, width, to);
    return;
  }
  const bool isOutermost = y == 0 || y == height - 1;
  for (int x = 0; x < width; x += isOutermost || x == width - 1 ? 1 : width - 1) {
    // Corners have one diagonal neighbour only.
    if (pattern == kDiagonal && isOutermost && (x == 0 || x == width - 1)) {
      to[x] = own[x];
    } else {
      WriteEdgePixel(source, pattern, x, y, to[x]);
    }
  }
  if (!isOutermost) {
    auto samplesOf = [&](int row) { return reinterpret_cast<const Sample*>(PixelRow<Pixel>(source, row)); };
    for (int i = channels, end = (width - 1) * channels; i < end; i += kBlock) {
      WriteMedians({samplesOf(y - 1) + i, samplesOf(y) + i, samplesOf(y + 1) + i, channels}, pattern,
                   reinterpret_cast<Sample*>(to) + i, std::min(kBlock, end - i));
    }
  }
  if constexpr (channels == 4) {
    for (int x = 0; x < width; ++x) to[x].alpha = own[x].alpha;
  }
}

}  // namespace

bool CMedian::Render(const CDIB& source, const CDIB& output, const CMedianParams& params) {
  return WithPixels<Grey8, Grey16, Bgr24, Rgba64>(source, [&]<class Pixel>() {
    return ForRows(params, output,
                   [&](int y) { WriteRow(source, params.m_nPattern, y, PixelRow<Pixel>(output, y)); });
  });
}
