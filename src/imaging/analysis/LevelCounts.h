// How many pixels of an image have each level of red, green, blue and luminance.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

using LevelBins = std::vector<uint32_t>;

// 256 bins each, or 65536 where channels have 16 bits.
struct LevelCounts {
  LevelBins red, green, blue, luminance;

  LevelCounts() = default;
  explicit LevelCounts(size_t levels) : red(levels), green(levels), blue(levels), luminance(levels) {}

  // 0 unless all four have as many.
  int GetLevels() const {
    size_t levels = luminance.size();
    bool isWhole = red.size() == levels && green.size() == levels && blue.size() == levels;
    return isWhole ? static_cast<int>(levels) : 0;
  }
  bool operator==(const LevelCounts&) const = default;
};

// What isn't asked for stays 0, and takes no time.
enum class CountWhat { kAll, kColors, kLuminance };

// Counts images of 24, 32 and 64 bits, and those with palettes by their colours. Nothing for others, and when
// the callback stops it; it hears of each per cent.
std::optional<LevelCounts> ComputeHistograms(const CDIBHandle& image, CountWhat what = CountWhat::kAll,
                                             const Progress& progress = {});

// Counts images of 24 bits and 8-bit greys.
std::optional<LevelBins> ComputeLuminanceHistogram(const CDIBHandle& image, const Progress& progress = {});

// These count 16-bit greys, at full depth and by their high bytes.
std::optional<LevelBins> ComputeGrey16Levels(const CDIBHandle& image, const Progress& progress = {});
std::optional<LevelBins> ComputeGrey16Histogram(const CDIBHandle& image, const Progress& progress = {});

// 256 bins of 65536, each the sum of those with its high byte.
LevelBins GroupByHighByte(const LevelBins& bins);
