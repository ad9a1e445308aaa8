/*
 * Blurs an image in two passes, first along the rows into a buffer and then down the columns into
 * the result, with weights that are the squares of a tent's heights. Blur checks the arguments and
 * picks the pixel type for BlurPixels, which does both passes. Since the second pass takes its
 * colours from the buffer alone, the result may be the source.
 */
#include "imaging/processing/SquaredTentBlur.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <vector>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "platform/Wide.h"

namespace {

// At radius 248 the weights add up to 10292249, so sums of bytes stay below 2^32, while those of
// 16-bit values need 64 bits.
WIDE void AddWeighted(const uint8_t* samples, uint32_t weight, uint32_t* sums, int count) {
  for (int i = 0; i < count; ++i) sums[i] += samples[i] * weight;
}
WIDE void AddWeighted(const uint16_t* samples, uint32_t weight, uint64_t* sums, int count) {
  for (int i = 0; i < count; ++i) sums[i] += uint64_t{samples[i]} * weight;
}

// Radius 1 weighs the offsets -1, 0 and 1 as 1, 4 and 1. Offsets must stay within the radius, as
// the square would grow again further out.
uint32_t Weigh(int radius, int offset) {
  uint32_t height = radius + 1 - std::abs(offset);
  return height * height;
}

// The weights of all offsets that lead from a place to one of `length`.
uint32_t WeighInside(int radius, int place, int length) {
  // Near an edge fewer offsets count: radius 1 gives 5 at the first place of a row and 6 inside
  // it. Dividing by this sum keeps the borders from darkening.
  uint32_t sum = 0;
  for (int i = std::max(-radius, -place); i <= std::min(radius, length - 1 - place); ++i)
    sum += Weigh(radius, i);
  return sum;
}

template <class Pixel>
bool BlurPixels(const CDIB& source, const CDIB& result, int radius, const Progress& progress) {
  using Channel = typename Pixel::Channel;
  using Sum = std::conditional_t<sizeof(Channel) == 1, uint32_t, uint64_t>;
  constexpr int kStep = sizeof(Pixel) / sizeof(Channel);
  const int width = source.GetWidth(), height = source.GetHeight(), values = width * kStep;
  std::vector<Channel> across(size_t{1} * values * height);
  std::vector<std::vector<Sum>> scratch(GetOmpMaxThreads());
  std::vector<uint32_t> totals(width);
  for (int x = 0; x < width; ++x) totals[x] = WeighInside(radius, x, width);
  auto loop = [&](int before) {
    return ReportInOrder(LoopOver(source), progress, [&progress, before, height](int y, int) {
      return progress.ReportShare(before + y, 2 * height, PerCents::kDown);
    });
  };

  bool done = ParallelRows(loop(0), [&](int y, int thread) {
    auto* from = reinterpret_cast<const Channel*>(PixelRow<Pixel>(source, y));
    auto& sums = scratch[thread];
    sums.assign(values, 0);
    // Each turn adds the whole row shifted by i. For i = -2 and three channels, the sums from
    // index 6 on take the samples from index 0 on. Offsets of the row's width or more reach no
    // pixel.
    for (int i = -std::min(radius, width - 1); i <= std::min(radius, width - 1); ++i) {
      const int first = std::max(-i, 0) * kStep, behind = std::max(i, 0) * kStep;
      AddWeighted(from + behind, Weigh(radius, i), &sums[first], values - first - behind);
    }
    Channel* to = &across[size_t{1} * y * values];
    for (int i = 0; i < values; ++i) to[i] = static_cast<Channel>(sums[i] / totals[i / kStep]);
  });

  // A stop during the first pass leaves the result untouched.
  return done && ParallelRows(loop(height), [&](int y, int thread) {
           auto* to = PixelRow<Pixel>(result, y);
           auto& sums = scratch[thread];
           sums.assign(values, 0);
           for (int i = std::max(-radius, -y); i <= std::min(radius, height - 1 - y); ++i)
             AddWeighted(&across[size_t{1} * (y + i) * values], Weigh(radius, i), sums.data(), values);
           const uint32_t total = WeighInside(radius, y, height);
           const Pixel* from = PixelRow<Pixel>(source, y);
           for (int x = 0; x < width; ++x) {
             Pixel pixel;
             for (int c = 0; c < kStep; ++c)
               reinterpret_cast<Channel*>(&pixel)[c] = static_cast<Channel>(sums[x * kStep + c] / total);
             // Alpha is read before to[x] is written, which matters when both images are the same.
             if constexpr (kStep == 4) pixel.alpha = from[x].alpha;
             to[x] = pixel;
           }
         });
}

template <class... Pixels>
bool Blur(const CDIBHandle& source, const CDIBHandle& result, int radius, const Progress& progress) try {
  if (!source || !result || !result->HasShape(source->GetShape()) || radius < 1 || radius > 248) return false;
  return WithPixels<Pixels...>(
      *source, [&]<class Pixel>() { return BlurPixels<Pixel>(*source, *result, radius, progress); });
} catch (const std::bad_alloc&) {
  return false;
}

}  // namespace

bool IP_SquaredTentBlur8(const CDIBHandle& source, const CDIBHandle& result, int radius,
                         const Progress& progress) {
  return Blur<Grey8, Bgr24>(source, result, radius, progress);
}
bool IP_SquaredTentBlur16(const CDIBHandle& source, const CDIBHandle& result, int radius,
                          const Progress& progress) {
  return Blur<Grey16, Rgba64>(source, result, radius, progress);
}
