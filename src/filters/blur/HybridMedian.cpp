/*
 * Computes hybrid medians for single samples and for whole images, both through WriteMedians. That
 * loop checks no edges, so its callers first copy the neighbourhood into buffers in which the
 * outermost samples are repeated. HybridMedianBlend does this block by block, writes the medians
 * to the target and then mixes the source into them. The target must therefore be another image:
 * neighbouring blocks still read the source's own samples.
 */
#include "filters/blur/HybridMedian.h"

#include "filters/blur/GreyRows.h"
#include "filters/blur/Medians.h"
#include "platform/Wide.h"

namespace {

constexpr int kReach = 2;

template <class Sample>
[[gnu::always_inline]] inline void WriteMedians(const HybridMedianRows<Sample>& from, Sample* __restrict to,
                                                int count) {
  const Sample *a = from.rows[0], *b = from.rows[1], *own = from.rows[2], *c = from.rows[3],
               *d = from.rows[4];
  int near = from.near, far = from.far;
  for (int x = 0; x < count; ++x) {
    // A lone 200 among 10s has four medians of 10 and becomes 10. On a level line of 200s the
    // row's median is 200, so the first inner median is 200, the second 10, and the sample stays
    // 200.
    Sample sample = own[x];
    Sample column = Median(a[x], b[x], c[x], d[x], sample);
    Sample row = Median(own[x - far], own[x - near], own[x + near], own[x + far], sample);
    Sample falling = Median(a[x - far], b[x - near], c[x + near], d[x + far], sample);
    Sample rising = Median(a[x + far], b[x + near], c[x - near], d[x - far], sample);
    to[x] = Median(sample, Median(sample, column, row), Median(sample, falling, rising));
  }
}

template <class Sample>
Sample MedianOfPixel(const Sample* const* rows, int x, int y, SIZE size) {
  Sample around[5][5];
  for (int i = 0; i < 5; ++i) {
    // `rows` starts at the sample's own row, hence the - y: at y = 3 the first of the five is
    // rows[-2], while at y = 0 it is clamped to rows[0].
    const Sample* row = rows[std::clamp(y + i - kReach, 0, size.cy - 1) - y];
    for (int j = 0; j < 5; ++j) around[i][j] = row[std::clamp(x + j - kReach, 0, size.cx - 1)];
  }
  Sample median;
  // The pointers stand on the middle column, so that the reads at -2 and +2 stay within the five
  // samples.
  WriteMedians<Sample>(
      {{around[0] + 2, around[1] + 2, around[2] + 2, around[3] + 2, around[4] + 2}, 1, kReach}, &median, 1);
  return median;
}

// So many samples of a row from `first` on; its outermost ones go on beyond the edges.
template <class Sample>
void CopyAcrossEdges(const Sample* row, int width, int first, Sample* to, int count) {
  // With a width of 10, 14 samples from -2 on become two copies of the first, the ten of the row
  // and two copies of the last. The range has to touch the row, or the lengths no longer add up.
  int begin = std::max(first, 0), end = std::min(first + count, width);
  to = std::fill_n(to, begin - first, row[0]);
  to = std::copy(row + begin, row + end, to);
  std::fill_n(to, first + count - end, row[width - 1]);
}

}  // namespace

uint8_t HybridMedianPixel8(const uint8_t* const* rows, int x, int y, SIZE size) {
  return MedianOfPixel(rows, x, y, size);
}
WORD HybridMedianPixel16(const WORD* const* rows, int x, int y, SIZE size) {
  return MedianOfPixel(rows, x, y, size);
}

WIDE void WriteHybridMedians(const HybridMedianRows<uint8_t>& from, uint8_t* to, int count) {
  WriteMedians(from, to, count);
}
WIDE void WriteHybridMedians(const HybridMedianRows<WORD>& from, WORD* to, int count) {
  WriteMedians(from, to, count);
}

bool HybridMedianBlend(const CDIB& source, const CDIB& target, double strength, const Progress& progress) {
  if (!target.HasShape(source.GetShape())) return false;
  uint32_t weight = GetMixingWeight(strength);
  return WithPixels<Grey8, Grey16>(source, [&]<class Pixel>() {
    using Sample = typename Pixel::Channel;
    return ForGreyBlocks(source, progress, [&](int y, int first, int count) {
      Sample around[5][kGreyBlock + 2 * kReach];
      HybridMedianRows<Sample> rows = {{}, 1, kReach};
      for (int i = 0; i < 5; ++i) {
        CopyAcrossEdges(GreyRow<Pixel>(source, y + i - kReach), source.GetWidth(), first - kReach, around[i],
                        count + 2 * kReach);
        // Skips the extra samples on the left, so that index 0 is the block's first sample and -2
        // can still be read.
        rows.rows[i] = around[i] + kReach;
      }
      Sample* to = GreyRow<Pixel>(target, y) + first;
      WriteHybridMedians(rows, to, count);
      // The medians already stand in `to` and keep the weight, so this must follow them: a
      // strength of 1 leaves them alone, 0 brings the source back.
      MixRow(GreyRow<Pixel>(source, y) + first, to, count, weight);
    });
  });
}
