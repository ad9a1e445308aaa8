#include "imaging/processing/RunLengthBlur.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

template <class Sample>
void GetRunLengths(const Sample* first, RunLength* runs, int n, int step) {
  for (int i = n - 1; i >= 0; --i) {
    int value = first[int64_t{i} * step];
    bool goesOn = i + 1 < n && runs[i + 1].value == value;
    runs[i] = {goesOn ? runs[i + 1].remaining + 1 : 1, value};
  }
}

// Blurs lines of samples.
class LineBlur {
 public:
  explicit LineBlur(int radius) {
    // No picture is as wide as that; the table must not grow with any number that is asked for.
    const double reach = std::min(std::abs(double{1} * radius), 65535.0);
    const std::vector<int> kernel = BuildGaussianKernel255(reach / std::sqrt(2 * std::log(255)));
    m_reach = static_cast<int>(kernel.size()) / 2;
    m_before.push_back(0);
    for (int weight : kernel) m_before.push_back(m_before.back() + weight);
  }

  template <class Sample>
  void Blur(const std::vector<RunLength>& runs, Sample* out, int step) const {
    const int last = static_cast<int>(runs.size()) - 1;
    for (int at = 0; at <= last; ++at, out += step) {
      const int first = std::max(at - m_reach, 0), end = std::min(at + m_reach, last) + 1;
      // The first and the last sample go on beyond the line.
      int64_t sum =
          Before(first - at) * runs[0].value + (m_before.back() - Before(end - at)) * runs[last].value;
      for (int i = first; i < end;) {
        const int next = std::min(i + runs[i].remaining, end);
        sum += (Before(next - at) - Before(i - at)) * runs[i].value;
        i = next;
      }
      *out = static_cast<Sample>(sum / m_before.back());
    }
  }

 private:
  // The weights of all offsets below this one.
  int64_t Before(int offset) const { return m_before[offset + m_reach]; }

  int m_reach;
  std::vector<int64_t> m_before;
};

template <class Pixel>
bool BlurPixels(const CDIB& source, const CDIB& result, int radius, const Progress& progress) {
  using Channel = typename Pixel::Channel;
  constexpr int kChannels = sizeof(Pixel) / sizeof(Channel);
  const int width = source.GetWidth(), height = source.GetHeight();
  auto channels = [](const CDIB& image, int y) {
    return reinterpret_cast<Channel*>(PixelRow<Pixel>(image, y));
  };
  const LineBlur blur(radius);
  struct Scratch {
    std::vector<Channel> line;
    std::vector<RunLength> runs;
  };
  std::vector<Scratch> scratch(GetOmpMaxThreads());
  auto getRuns = [](const Channel* first, std::vector<RunLength>& runs, int step) {
    GetRunLengths(first, runs.data(), static_cast<int>(runs.size()), step);
  };

  RowLoop columns = LoopOver(source);
  columns.count = width;
  columns = ReportInOrder(columns, progress, [&](int x, int) { return progress.Report(x, 2 * width); });
  bool done = ParallelRows(columns, [&](int x, int thread) {
    auto& [line, runs] = scratch[thread];
    line.resize(size_t{kChannels} * height), runs.resize(height);
    for (int y = 0; y < height; ++y)
      std::copy_n(channels(source, y) + x * kChannels, kChannels, &line[y * kChannels]);
    for (int c = 0; c < kChannels; ++c) {
      getRuns(&line[c], runs, kChannels);
      blur.Blur(runs, &line[c], kChannels);
    }
    for (int y = 0; y < height; ++y)
      std::copy_n(&line[y * kChannels], kChannels, channels(result, y) + x * kChannels);
  });

  const RowLoop rows = ReportInOrder(LoopOver(source), progress,
                                     [&](int y, int) { return progress.Report(height + y, 2 * height); });
  return done && ParallelRows(rows, [&](int y, int thread) {
           auto& runs = scratch[thread].runs;
           runs.resize(width);
           for (int c = 0; c < kChannels; ++c) {
             getRuns(channels(result, y) + c, runs, kChannels);
             blur.Blur(runs, channels(result, y) + c, kChannels);
           }
         });
}

template <class... Pixels>
bool Blur(const CDIBHandle& source, const CDIBHandle& result, int radius, const Progress& progress) try {
  if (!source || !result || !result->HasShape(source->GetShape())) return false;
  return WithPixels<Pixels...>(
      *source, [&]<class Pixel>() { return BlurPixels<Pixel>(*source, *result, radius, progress); });
} catch (const std::bad_alloc&) {
  return false;
}

}  // namespace

bool IP_GaussianBlur8(const CDIBHandle& source, const CDIBHandle& result, int radius,
                      const Progress& progress) {
  return Blur<Grey8, Bgr24, Bgra32>(source, result, radius, progress);
}
bool IP_GaussianBlur16(const CDIBHandle& source, const CDIBHandle& result, int radius,
                       const Progress& progress) {
  return Blur<Rgba64>(source, result, radius, progress);
}

std::vector<int> BuildGaussianKernel255(double sigma) {
  const double variance = 2 * sigma * sigma;
  const int reach = static_cast<int>(std::ceil(std::sqrt(-(std::log(0.00392156862745098) * variance))));
  std::vector<int> kernel(2 * reach + 1, 255);
  for (int i = 1; i <= reach; ++i)
    kernel[reach + i] = kernel[reach - i] = static_cast<int>(255 * std::exp(-(double{1} * i * i) / variance));
  return kernel;
}

void GetRunLengths8(const uint8_t* first, RunLength* runs, int n, int step) {
  GetRunLengths(first, runs, n, step);
}
void GetRunLengths16(const uint16_t* first, RunLength* runs, int n, int step) {
  GetRunLengths(first, runs, n, step);
}
