#include "imaging/analysis/LevelCounts.h"

#include <algorithm>
#include <array>
#include <memory>

#include "imaging/conversion/ConvertRows.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

void AddBins(const LevelBins& from, LevelBins& to) {
  std::transform(from.begin(), from.end(), to.begin(), to.begin(), std::plus<>());
}

// Where an area is even, each pixel would wait for the counter that the one before has just raised. So
// neighbours count in different sets.
struct ByteCounts {
  static constexpr int kSets = 4;
  uint32_t sets[kSets][256] = {};

  void AddTo(LevelBins& bins) const {
    for (auto& set : sets)
      for (int i = 0; i < 256; ++i) bins[i] += set[i];
  }
};

void CountBytes(const uint8_t* from, int count, ByteCounts& counts) {
  int i = 0;
  for (; i + ByteCounts::kSets <= count; i += ByteCounts::kSets)
    for (int set = 0; set < ByteCounts::kSets; ++set) ++counts.sets[set][from[i + set]];
  for (; i < count; ++i) ++counts.sets[0][from[i]];
}

template <class Pixel>
void CountColors(const Pixel* row, int width, ByteCounts& red, ByteCounts& green, ByteCounts& blue) {
  auto count = [&](int set, Pixel pixel) {
    ++blue.sets[set][pixel.blue];
    ++green.sets[set][pixel.green];
    ++red.sets[set][pixel.red];
  };
  int x = 0;
  for (; x + ByteCounts::kSets <= width; x += ByteCounts::kSets)
    for (int set = 0; set < ByteCounts::kSets; ++set) count(set, row[x + set]);
  for (; x < width; ++x) count(0, row[x]);
}

void MakeLuminance(const Bgr24* row, uint8_t* to, int width) {
  Convert24ToGrey8(reinterpret_cast<const uint8_t*>(row), to, width);
}

void MakeLuminance(const Bgra32* row, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x)
    to[x] = static_cast<uint8_t>((306 * row[x].red + 601 * row[x].green + 117 * row[x].blue) >> 10);
}

// What one thread counts in pixels of bytes.
struct ThreadCounts {
  ByteCounts red, green, blue, luminance;
  std::vector<uint8_t> greys;

  template <class Pixel>
  void AddRow(const Pixel* row, int width, CountWhat what) {
    if (what != CountWhat::kLuminance) CountColors(row, width, red, green, blue);
    if (what == CountWhat::kColors) return;
    greys.resize(width);
    MakeLuminance(row, greys.data(), width);
    CountBytes(greys.data(), width, luminance);
  }
  void AddTo(LevelCounts& counts) const {
    red.AddTo(counts.red);
    green.AddTo(counts.green);
    blue.AddTo(counts.blue);
    luminance.AddTo(counts.luminance);
  }
};

// The same for 16-bit channels, whose counters are too many for several sets.
struct WideThreadCounts {
  LevelCounts levels{65536};

  void AddRow(const Rgba64* row, int width, CountWhat what) {
    for (int x = 0; x < width; ++x) {
      const auto [red, green, blue, alpha] = row[x];
      if (what != CountWhat::kLuminance) ++levels.red[red], ++levels.green[green], ++levels.blue[blue];
      if (what != CountWhat::kColors) ++levels.luminance[(299 * red + 587 * green + 114 * blue) / 1000];
    }
  }
  void AddTo(LevelCounts& counts) const {
    AddBins(levels.red, counts.red);
    AddBins(levels.green, counts.green);
    AddBins(levels.blue, counts.blue);
    AddBins(levels.luminance, counts.luminance);
  }
};

// Runs add(counts, y) for every row, with counters that each thread has for itself, and answers them.
template <class Counts, class Add>
std::vector<std::unique_ptr<Counts>> CountRows(const CDIB& image, const Progress& progress, const Add& add) {
  RowLoop loop = LoopOver(image, progress);
  std::vector<std::unique_ptr<Counts>> threads(loop.threads);
  bool done = ParallelRows(loop, [&](int y, int thread) {
    if (!threads[thread]) threads[thread] = std::make_unique<Counts>();
    add(*threads[thread], y);
  });
  if (!done) threads.clear();
  return threads;
}

template <class Pixel, class Counts>
std::optional<LevelCounts> CountPixels(const CDIB& image, CountWhat what, const Progress& progress) {
  LevelCounts levels(size_t{kFull<Pixel>} + 1);
  auto threads = CountRows<Counts>(image, progress, [&](Counts& counts, int y) {
    counts.AddRow(PixelRow<Pixel>(image, y), image.GetWidth(), what);
  });
  if (threads.empty()) return {};
  for (auto& counts : threads)
    if (counts) counts->AddTo(levels);
  return levels;
}

// Counts the indices, and only then looks at their colours. Pixels of less than a byte are counted by whole
// bytes, as long as there are such.
std::optional<LevelCounts> CountPalette(const CDIB& image, CountWhat what, const Progress& progress) {
  const int depth = image.GetBitCount(), perByte = 8 / depth, mask = (1 << depth) - 1;
  const int width = image.GetWidth(), wholeBytes = width / perByte;
  struct IndexCounts {
    ByteCounts bytes;
    std::array<uint32_t, 16> rest = {};
  };
  auto threads = CountRows<IndexCounts>(image, progress, [&](IndexCounts& counts, int y) {
    const uint8_t* row = image.GetRow(y);
    CountBytes(row, wholeBytes, counts.bytes);
    for (int i = 0; i < width % perByte; ++i)
      ++counts.rest[row[wholeBytes] >> (perByte - 1 - i) * depth & mask];
  });
  if (threads.empty()) return {};

  LevelBins bytes(256), indices(256);
  for (auto& counts : threads) {
    if (!counts) continue;
    counts->bytes.AddTo(bytes);
    for (int i = 0; i < 16; ++i) indices[i] += counts->rest[i];
  }
  for (int byte = 0; byte < 256; ++byte)
    for (int shift = 0; shift < 8; shift += depth) indices[byte >> shift & mask] += bytes[byte];

  LevelCounts levels(256);
  const RGBQUAD* colors = image.GetPalette();
  for (int i = 0; i <= mask; ++i) {
    const auto [blue, green, red, reserved] = colors[i];
    if (what != CountWhat::kLuminance) {
      levels.red[red] += indices[i];
      levels.green[green] += indices[i];
      levels.blue[blue] += indices[i];
    }
    if (what != CountWhat::kColors)
      levels.luminance[(306 * red + 601 * green + 117 * blue) >> 10] += indices[i];
  }
  return levels;
}

}  // namespace

std::optional<LevelCounts> ComputeHistograms(const CDIBHandle& image, CountWhat what,
                                             const Progress& progress) {
  switch (image ? image->GetBitCount() : 0) {
    case 1:
    case 4:
    case 8: return CountPalette(*image, what, progress);
    case 24: return CountPixels<Bgr24, ThreadCounts>(*image, what, progress);
    case 32: return CountPixels<Bgra32, ThreadCounts>(*image, what, progress);
    case 64: return CountPixels<Rgba64, WideThreadCounts>(*image, what, progress);
    default: return {};
  }
}

std::optional<LevelBins> ComputeLuminanceHistogram(const CDIBHandle& image, const Progress& progress) {
  int format = image ? image->GetPixelFormat() : kFormatNone;
  if (format != kFormat24 && format != kFormatGrey8) return {};
  auto counts = ComputeHistograms(image, CountWhat::kLuminance, progress);
  if (!counts) return {};
  return std::move(counts->luminance);
}

std::optional<LevelBins> ComputeGrey16Levels(const CDIBHandle& image, const Progress& progress) {
  if (!image || image->GetPixelFormat() != kFormatGrey16) return {};
  auto threads = CountRows<LevelBins>(*image, progress, [&](LevelBins& bins, int y) {
    bins.resize(65536);
    const auto* row = PixelRow<Grey16>(*image, y);
    for (int x = 0, width = image->GetWidth(); x < width; ++x) ++bins[row[x].grey];
  });
  if (threads.empty()) return {};
  LevelBins levels(65536);
  for (auto& bins : threads)
    if (bins) AddBins(*bins, levels);
  return levels;
}

std::optional<LevelBins> ComputeGrey16Histogram(const CDIBHandle& image, const Progress& progress) {
  auto levels = ComputeGrey16Levels(image, progress);
  if (!levels) return {};
  return GroupByHighByte(*levels);
}

LevelBins GroupByHighByte(const LevelBins& bins) {
  LevelBins groups(256);
  for (size_t i = 0; i < bins.size(); ++i) groups[i >> 8] += bins[i];
  return groups;
}
