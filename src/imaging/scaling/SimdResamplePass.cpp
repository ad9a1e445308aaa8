// Brings a picture to its new size, a column or a row of the result at a time.
#include <algorithm>
#include <vector>

#include "imaging/core/Pixels.h"
#include "imaging/scaling/RefineRows.h"
#include "imaging/scaling/SimdPasses.h"
#include "imaging/scaling/SimdTables.h"

namespace {

// Along one axis, the pixels of the source that go into each of the result, and what they weigh.
template <class Sum>
struct Taps {
  int count;  // for each pixel of the result
  std::vector<int> places;
  std::vector<Sum> weights;

  Taps(int length, int count) : count(count), places(length * count), weights(length * count) {}
  float Total(int at) const {
    float total = 0;
    for (int i = 0; i < count; ++i) total += static_cast<float>(weights[at * count + i]);
    return total;
  }
};

// Cubics from the softest, which blurs, to the one that keeps every pixel in its place.
class CrispCubic {
 public:
  explicit CrispCubic(float sharpness) : c(sharpness / 3), b(1 - 2 * c) {}

  float operator()(float t) const {
    if (t < 1) return ((12 - 9 * b - 6 * c) * t * t * t + (-18 + 12 * b + 6 * c) * t * t + (6 - 2 * b)) / 6;
    if (t >= 2) return 0;
    return ((-b - 6 * c) * t * t * t + (6 * b + 30 * c) * t * t + (-12 * b - 48 * c) * t + (8 * b + 24 * c)) /
           6;
  }

 private:
  float c, b;
};

template <class Sum>
Taps<Sum> MakeCrispTaps(int length, int sourceLength, float sharpness) {
  const CrispCubic cubic(sharpness);
  const float scale = static_cast<float>(sourceLength) / static_cast<float>(length);
  Taps<Sum> taps(length, 5);
  for (int at = 0; at < length; ++at) {
    SourcePlace place(at, scale, sourceLength);
    const float distances[] = {place.before + 1, place.before, place.here, place.after, place.after + 1};
    for (int i = 0; i < 5; ++i) {
      float weight = cubic(distances[i]);
      taps.places[at * 5 + i] = std::clamp(place.nearest - 2 + i, 0, sourceLength - 1);
      taps.weights[at * 5 + i] = std::is_same_v<Sum, int> ? ToFixedWeight(weight) : weight;
    }
  }
  return taps;
}

// For strong reductions: the cubic that keeps pixels in their place, stretched over all that go into one.
Taps<float> MakeWideTaps(int length, int sourceLength) {
  const float scale = static_cast<float>(sourceLength) / static_cast<float>(length);
  // Where the other axis alone is reduced, the cubic isn't pressed below its own width.
  const double radius = std::clamp(std::min(2.0 * sourceLength / length, sourceLength / 2.0 - 1), 2.0, 16.0);
  auto first = [&](int at) { return std::max(static_cast<int>(at * scale - radius) + 1, 0); };
  auto last = [&](int at) { return std::min(static_cast<int>(at * scale + radius), sourceLength - 1); };
  int count = 0;
  for (int at = 0; at < length; ++at) count = std::max(count, last(at) - first(at) + 1);
  Taps<float> taps(length, count);
  const auto& cubic = InitSimdResampleTables().SimdCubicTable;
  for (int at = 0; at < length; ++at) {
    for (int i = 0; i < count; ++i) {
      int place = first(at) + i;
      auto distance = static_cast<float>(std::abs(place - static_cast<double>(at * scale)) * 2 / radius);
      // Those behind the last one weigh nothing and may be any pixel.
      taps.places[at * count + i] = std::min(place, last(at));
      if (place <= last(at)) taps.weights[at * count + i] = static_cast<float>(cubic.At<int>(distance));
    }
  }
  return taps;
}

// The source's rows as they are when resampled across, as long as they are of use.
template <class Pixel, class Sum>
class RowsAcross {
 public:
  static constexpr int kChannels = sizeof(Pixel) / sizeof(typename Pixel::Channel);

  const Sum* Get(const CDIB& source, const Taps<Sum>& taps, int y, int slots) {
    const int width = static_cast<int>(taps.places.size()) / taps.count;
    if (m_held.empty()) m_held.assign(slots, -1), m_sums.resize(size_t{1} * slots * width * kChannels);
    const int slot = y % slots;
    Sum* sums = &m_sums[size_t{1} * slot * width * kChannels];
    if (std::exchange(m_held[slot], y) == y) return sums;
    const Pixel* from = PixelRow<Pixel>(source, y);
    const int* place = taps.places.data();
    const Sum* weight = taps.weights.data();
    for (Sum *to = sums, *end = sums + width * kChannels; to < end; to += kChannels) {
      Sum mixed[kChannels] = {};
      for (int i = 0; i < taps.count; ++i, ++place, ++weight) {
        auto* channels = reinterpret_cast<const typename Pixel::Channel*>(from + *place);
        for (int c = 0; c < kChannels; ++c) mixed[c] += *weight * channels[c];
      }
      std::copy_n(mixed, kChannels, to);
    }
    return sums;
  }

 private:
  std::vector<int> m_held;
  std::vector<Sum> m_sums;
};

// `finish` makes a row of the output of its sums.
template <class Pixel, class Sum, class Finish>
bool Resample(const CDIB& source, const CDIB& output, const Taps<Sum>& across, const Taps<Sum>& down,
              const RowLoop& loop, const Finish& finish) {
  constexpr int kChannels = RowsAcross<Pixel, Sum>::kChannels;
  const int values = output.GetWidth() * kChannels;
  struct Scratch {
    RowsAcross<Pixel, Sum> rows;
    std::vector<Sum> sums;
  };
  std::vector<Scratch> scratch(GetOmpMaxThreads());
  return ParallelRows(loop, [&](int y, int thread) {
    auto& [rows, sums] = scratch[thread];
    sums.assign(values, 0);
    for (int i = y * down.count; i < (y + 1) * down.count; ++i) {
      const Sum* row = rows.Get(source, across, down.places[i], down.count);
      AddWeighted(row, down.weights[i], sums.data(), values);
    }
    finish(sums.data(), y, reinterpret_cast<typename Pixel::Channel*>(output.GetRow(y)));
  });
}

template <class Pixel>
bool ResamplePass(const CDIB& source, const CDIB& output, float sharpness, const Progress& progress) {
  using Channel = typename Pixel::Channel;
  constexpr int kChannels = sizeof(Pixel) / sizeof(Channel);
  constexpr bool kIsDeep = sizeof(Channel) == 2;
  const int width = output.GetWidth(), height = output.GetHeight(), values = width * kChannels;
  const bool isMild =
      width > source.GetWidth() * 0.6666666666666666 && height > source.GetHeight() * 0.6666666666666666;
  const RowLoop loop = ReportInOrder(LoopOver(output), progress, [&](int y, int) {
    return progress.Report(y, isMild ? 5 * height : height);
  });
  if (isMild) {
    using Sum = std::conditional_t<kIsDeep, float, int>;
    const auto across = MakeCrispTaps<Sum>(width, source.GetWidth(), sharpness),
               down = MakeCrispTaps<Sum>(height, source.GetHeight(), sharpness);
    return Resample<Pixel>(source, output, across, down, loop, [&](const Sum* sums, int, Channel* to) {
      for (int i = 0; i < values; ++i) {
        Sum value = kIsDeep ? sums[i] : sums[i] / (1 << 20);
        // Opaque stays opaque.
        if (kIsDeep && i % 4 == 3) value += 0.5f;
        to[i] = static_cast<Channel>(std::clamp<Sum>(value, 0, kFull<Pixel>));
      }
    });
  }
  const auto across = MakeWideTaps(width, source.GetWidth()), down = MakeWideTaps(height, source.GetHeight());
  std::vector<float> totals(width);
  for (int x = 0; x < width; ++x) totals[x] = across.Total(x);
  return Resample<Pixel>(source, output, across, down, loop, [&](const float* sums, int y, Channel* to) {
    const float total = down.Total(y);
    for (int i = 0; i < values; ++i) {
      float value = sums[i] / (total * totals[i / kChannels]) + 0.5f;
      to[i] = static_cast<Channel>(std::clamp<float>(value, 0, kFull<Pixel>));
    }
  });
}

}  // namespace

bool SimdResamplePass24(const CDIB& source, const CDIB& output, float sharpness, const Progress& progress) {
  return ResamplePass<Bgr24>(source, output, sharpness, progress);
}
bool SimdResamplePass64(const CDIB& source, const CDIB& output, float sharpness, const Progress& progress) {
  return ResamplePass<Rgba64>(source, output, sharpness, progress);
}
