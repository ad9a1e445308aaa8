#include "filters/blur/PyramidLevels.h"

#include <cstdlib>
#include <numbers>
#include <vector>

#include "filters/blur/GreyRows.h"
#include "filters/blur/RangeWeightTable.h"
#include "imaging/core/SaturateToInt.h"
#include "platform/Wide.h"

namespace {

// What becomes of a sample that differs from the band's centre by so much.
double ShrinkSample(int64_t difference, int center, int64_t threshold, double strength, Shrink mode) {
  int64_t size = std::abs(difference), sign = difference < 0 ? -1 : 1;
  double value = static_cast<double>(center + difference), rest = 1 - strength;
  if (mode == Shrink::kByThreshold) {
    auto less = static_cast<double>(center + sign * std::max<int64_t>(size - threshold, 0));
    return less * strength + rest * value;
  }
  if (size >= threshold) return value;
  if (mode == Shrink::kToCenter) return rest * value + strength * center;
  int64_t square = (difference * difference + threshold / 2) / threshold;
  return strength * static_cast<double>(center + sign * square) + rest * value;
}

// Adds one neighbour of each sample: its weight, and its value by that.
template <class Sample, class Sum>
[[gnu::always_inline]] inline void Add(const uint32_t* weights, const Sample* own, const Sample* neighbor,
                                       Sum* __restrict totals, Sum* __restrict sums, int count) {
  for (int x = 0; x < count; ++x) {
    Sum weight = weights[own[x] - neighbor[x]];
    totals[x] += weight;
    sums[x] += weight * neighbor[x];
  }
}

WIDE void AddNeighbors(const uint32_t* weights, const uint8_t* own, const uint8_t* neighbor, uint32_t* totals,
                       uint32_t* sums, int count) {
  Add(weights, own, neighbor, totals, sums, count);
}
WIDE void AddNeighbors(const uint32_t* weights, const uint8_t* own, const uint8_t* neighbor, uint64_t* totals,
                       uint64_t* sums, int count) {
  Add(weights, own, neighbor, totals, sums, count);
}
WIDE void AddNeighbors(const uint32_t* weights, const WORD* own, const WORD* neighbor, uint64_t* totals,
                       uint64_t* sums, int count) {
  Add(weights, own, neighbor, totals, sums, count);
}

// The neighbours that can lie in the picture, whatever the radius.
std::vector<POINT> GetRoundWindow(const RangeWeighting& weighting, SIZE size) {
  int64_t radius = std::max(weighting.radius, 0);
  int reachX = static_cast<int>(std::min<int64_t>(radius, size.cx - 1)),
      reachY = static_cast<int>(std::min<int64_t>(radius, size.cy - 1));
  std::vector<POINT> window;
  for (int dy = -reachY; dy <= reachY; ++dy) {
    for (int dx = -reachX; dx <= reachX; ++dx) {
      bool isCenter = dx == 0 && dy == 0;
      if (isCenter ? weighting.countsCenter : int64_t{dx} * dx + int64_t{dy} * dy <= radius * radius)
        window.push_back({dx, dy});
    }
  }
  return window;
}

template <class Pixel, class Sum>
bool WriteMeans(const CDIB& source, const CDIB& target, const RangeWeightTable& table,
                const std::vector<POINT>& window, uint32_t weight, const Progress& progress) {
  using Sample = typename Pixel::Channel;
  SIZE size = source.GetSize();
  return ForGreyBlocks(source, progress, [&](int y, int first, int count) {
    Sum totals[kGreyBlock], sums[kGreyBlock];
    std::fill_n(totals, count, 0);
    std::fill_n(sums, count, 0);
    const Sample* own = GreyRow<Pixel>(source, y) + first;
    for (POINT offset : window) {
      if (y + offset.y < 0 || y + offset.y >= size.cy) continue;
      int begin = std::max(0, -offset.x - first), end = std::min(count, size.cx - offset.x - first);
      if (begin >= end) continue;
      const Sample* neighbor = GreyRow<Pixel>(source, y + offset.y) + (first + offset.x + begin);
      AddNeighbors(table.GetWeights(offset.x, offset.y), own + begin, neighbor, totals + begin, sums + begin,
                   end - begin);
    }
    Sample* to = GreyRow<Pixel>(target, y) + first;
    for (int x = 0; x < count; ++x)
      to[x] = totals[x] == 0 ? own[x] : static_cast<Sample>((sums[x] + totals[x] / 2) / totals[x]);
    MixRow(own, to, count, weight);
  });
}

}  // namespace

void ShrinkBandPass(const CDIB& level, double threshold, double strength, Shrink mode) {
  if (!(threshold > 0 && strength > 0)) return;
  WithPixels<Grey8, Grey16>(level, [&]<class Pixel>() {
    using Sample = typename Pixel::Channel;
    constexpr int kCenter = kFull<Pixel> / 2;
    int64_t limit = int64_t{SaturateToInt(threshold + 0.5)} * (kFull<Pixel> == 255 ? 1 : 256);
    std::vector<Sample> shrunk(kFull<Pixel> + 1);
    for (int i = 0; i <= kFull<Pixel>; ++i)
      shrunk[i] =
          static_cast<Sample>(ShrinkSample(i - kCenter, kCenter, limit, std::min(strength, 1.0), mode));
    return ForGreyBlocks(level, {}, [&](int y, int first, int count) {
      Sample* row = GreyRow<Pixel>(level, y) + first;
      for (int x = 0; x < count; ++x) row[x] = shrunk[row[x]];
    });
  });
}

bool RangeWeightedMean(const CDIB& source, const CDIB& target, const RangeWeighting& weighting,
                       const Progress& progress) {
  if (!target.HasShape(source.GetShape())) return false;
  return WithPixels<Grey8, Grey16>(source, [&]<class Pixel>() {
    constexpr int kBits = 12;
    RangeWeightTable table(kFull<Pixel>);
    if (weighting.spatialWidth > 0)
      table.FillSpatialRange(kBits, std::numbers::e, weighting.rangeWidth * 0.5, weighting.spatialWidth * 2,
                             weighting.radius);
    else
      table.FillCauchy(kBits, weighting.rangeWidth);
    std::vector<POINT> window = GetRoundWindow(weighting, source.GetSize());
    uint32_t weight = GetMixingWeight(weighting.blend);
    if constexpr (std::is_same_v<Pixel, Grey8>) {
      // With usual widths the sums fit into 32 bits.
      if (double{1} * table.GetLargest() * kFull<Pixel> * static_cast<double>(window.size()) < INT32_MAX)
        return WriteMeans<Pixel, uint32_t>(source, target, table, window, weight, progress);
    }
    return WriteMeans<Pixel, uint64_t>(source, target, table, window, weight, progress);
  });
}
