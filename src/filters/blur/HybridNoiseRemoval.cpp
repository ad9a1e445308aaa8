/*
 * Replaces samples by hybrid medians taken at up to four distances, where the two differ by less
 * than a limit. Render makes one schedule of distances and limits for brightness and one for the
 * colour differences. Greys go straight through SmoothRow; colours are split into three planes,
 * smoothed one by one and joined again. Medians are always made from unsmoothed rows, so the
 * result of one step never feeds the next.
 */
#include "filters/blur/HybridNoiseRemoval.h"

#include <algorithm>
#include <array>
#include <vector>

#include "filters/blur/HybridMedian.h"
#include "imaging/conversion/LumaPlanes.h"
#include "imaging/core/SaturateToInt.h"
#include "platform/Wide.h"

// A median replaces its sample when the two differ, by less than the threshold.
template <class Sample>
[[gnu::always_inline]] inline void Take(const Sample* own, const Sample* medians, Sample* __restrict to,
                                        int count, int threshold) {
  for (int x = 0; x < count; ++x) {
    const int change = own[x] > medians[x] ? own[x] - medians[x] : medians[x] - own[x];
    // An own sample of 100 takes a median of 104 with a threshold of 5, but not with 4. Where
    // nothing is taken, `to` keeps what an earlier step has put there, which need not be the own
    // sample.
    to[x] = change != 0 && change < threshold ? medians[x] : to[x];
  }
}
WIDE void TakeCloseMedians(const uint8_t* own, const uint8_t* medians, uint8_t* to, int count,
                           int threshold) {
  Take(own, medians, to, count, threshold);
}
WIDE void TakeCloseMedians(const WORD* own, const WORD* medians, WORD* to, int count, int threshold) {
  Take(own, medians, to, count, threshold);
}

namespace {

struct Step {
  int distance, threshold;
};
using Schedule = std::array<Step, 4>;

// The further away, the less a median may change. Distances that reach past the picture on both sides change
// nothing, and are left out.
Schedule MakeSchedule(int radius, double strength, int levels, SIZE size) {
  // Limits count in levels of 8 bits; `levels` is 256 for 16-bit samples and scales them to match.
  const int64_t threshold = int64_t{SaturateToInt(strength * 100 + 0.5)} * levels;
  auto step = [=](int distance, int64_t limit) {
    // A distance fits if at least one sample has neighbours that far on both sides: 9 columns
    // allow 4, which leaves only the middle one. Others become 0, which SmoothRow skips.
    const bool fits = distance > 0 && distance <= (std::min(size.cx, size.cy) - 1) / 2;
    // 65536 is above any difference of two 16-bit samples, so a limit cut to it still lets every
    // change through.
    return Step{fits ? distance : 0, static_cast<int>(std::clamp<int64_t>(limit, 0, 65536))};
  };
  radius = std::max(radius, 0);
  // A radius of 20 and a threshold of 12 give the distances 10, 4, 2 and 1 with the limits 4, 6,
  // 24 and 120.
  return {step(radius / 2, threshold / 3), step(radius / 5, threshold / 2), step(radius / 9, 2 * threshold),
          step(1, 10 * threshold)};
}

int GetReach(const Schedule& schedule) {
  int reach = 0;
  for (const Step& step : schedule) reach = std::max(reach, step.distance);
  return reach;
}

// `rowAt` answers the samples of a row of the plane.
template <class Sample, class RowAt>
void SmoothRow(RowAt&& rowAt, int y, SIZE size, const Schedule& schedule, Sample* to) {
  const Sample* own = rowAt(y);
  // Samples that no step changes keep this copy, as do those too close to the edges.
  std::copy_n(own, size.cx, to);
  // The largest distance has the last word.
  for (auto step = schedule.rbegin(); step != schedule.rend(); ++step) {
    // The nearer neighbours stand at half the distance, rounded up: 5 gives 3. At a distance of 1
    // both are the same samples, and each median of five comes to that of three.
    const int far = step->distance, near = (far + 1) / 2, end = size.cx - far;
    // Rows and columns closer to an edge than `far` are left out of this step, so the reads below
    // need no clamping.
    if (far == 0 || y < far || y >= size.cy - far) continue;
    constexpr int kBlock = 1024;
    Sample medians[kBlock];
    for (int x = far; x < end; x += kBlock) {
      const int count = std::min(kBlock, end - x);
      WriteHybridMedians(
          {{rowAt(y - far) + x, rowAt(y - near) + x, own + x, rowAt(y + near) + x, rowAt(y + far) + x},
           near,
           far},
          medians, count);
      // Compares with the source's samples, not with `to`, so that changes from several steps
      // don't add up beyond a limit.
      TakeCloseMedians(own + x, medians, to + x, count, step->threshold);
    }
  }
}

// The rows of a plane that are in use, each in place of one that no longer is.
template <class Sample>
struct RowRing {
  // Both sizes must be declared before the samples, whose initial value is made from them.
  int width, count;
  std::vector<Sample> samples = std::vector<Sample>(size_t{1} * width * count);

  // With 5 rows, row 7 takes the place of row 2. That is free by then: row 5 with a reach of 2
  // needs only rows 3 to 7.
  Sample* operator()(int y) { return samples.data() + size_t{1} * width * (y % count); }
};

template <class Pixel>
bool SmoothColors(const CDIB& source, const CDIB& output, const Schedule& luma, const Schedule& chroma,
                  const Progress& progress) {
  using Sample = typename Pixel::Channel;
  const SIZE size = source.GetSize();
  const int reach = std::max(GetReach(luma), GetReach(chroma));
  // The ring holds a row and its reach to both sides. A ring of one row serves as a plain buffer
  // for the results.
  const RowRing<Sample> ring = {size.cx, 2 * reach + 1}, row = {size.cx, 1};
  std::array planes = {ring, ring, ring}, results = {row, row, row};
  for (int next = 0, y = 0; y < size.cy; ++y) {
    // `next` goes on from row to row, so each source row is split once, and the rows up to y +
    // reach are there before SmoothRow asks for them.
    for (; next <= std::min(y + reach, size.cy - 1); ++next)
      SplitPixels(PixelRow<Pixel>(source, next), planes[0](next), planes[1](next), planes[2](next), size.cx);
    for (int i = 0; i < 3; ++i) SmoothRow(planes[i], y, size, i == 0 ? luma : chroma, results[i](0));
    JoinPixels(results[0](0), results[1](0), results[2](0), PixelRow<Pixel>(source, y),
               PixelRow<Pixel>(output, y), size.cx);
    if (!progress.ReportShare(y + 1, size.cy)) return false;
  }
  return true;
}

template <class Pixel>
bool SmoothGreys(const CDIB& source, const CDIB& output, const Schedule& schedule, const Progress& progress) {
  const SIZE size = source.GetSize();
  for (int y = 0; y < size.cy; ++y) {
    // Reads rows from the source directly and needs no ring, so the output must not share its
    // pixels.
    SmoothRow([&](int row) { return &PixelRow<Pixel>(source, row)->grey; }, y, size, schedule,
              &PixelRow<Pixel>(output, y)->grey);
    if (!progress.ReportShare(y + 1, size.cy)) return false;
  }
  return true;
}

}  // namespace

int CHybridNoiseRemoval::GetStripOverlap(int /*height*/, const CFilterParams* params) const {
  const int radius = std::max(Own(params).m_nRadius, 0);
  // One row more than half the radius: 20 gives 11, while the largest distance is 10. With a
  // radius of 1 the half is 0, but the schedule's last step still reaches one row.
  return radius == 0 ? 0 : radius / 2 + 1;
}

bool CHybridNoiseRemoval::Render(const CDIB& source, const CDIB& output,
                                 const CHybridNoiseRemovalParams& params) {
  auto schedule = [&](double strength) {
    return MakeSchedule(params.m_nRadius, strength, source.Is16BitPerChannel() ? 256 : 1, source.GetSize());
  };
  const Schedule luma = schedule(params.m_dThreshold1), chroma = schedule(params.m_dThreshold2);
  return WithPixels<Bgr24, Rgba64, Grey8, Grey16>(source, [&]<class Pixel>() {
    // Pixel types with a `grey` member have a single plane, and only the schedule for brightness
    // applies to them.
    if constexpr (requires(Pixel pixel) { pixel.grey; })
      return SmoothGreys<Pixel>(source, output, luma, params);
    else
      return SmoothColors<Pixel>(source, output, luma, chroma, params);
  });
}
