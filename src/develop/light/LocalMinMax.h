// How dark and how bright a picture is around each of its pixels: two planes of greys that follow its large
// shapes and keep their edges.
#pragma once

#include <vector>

#include "develop/light/LocalLevelPasses.h"
#include "imaging/core/DIBHandle.h"

// What the planes of a picture in colours start from; greys are what they are.
enum LocalLevelMode : int {
  kLevelsOfLuminance = 0,
  kLevelsOfExtremes = 1,  // the darkest and the brightest channel
  kLevelsOfMaximum = 2,   // the brightest one for both
};

struct LocalMinMaxSettings {
  int minRadius = 0, maxRadius = 0;
  int mode = kLevelsOfExtremes;
  int weightModel = kWeightPower;
  bool operator==(const LocalMinMaxSettings&) const = default;
};

struct LocalMinMax {
  CDIBHandle min, max;  // 8-bit greys of the picture's size, rows in memory order
  explicit operator bool() const { return min && max; }
};

// For greys of 8 bits, whose bytes count as levels, and of 16 bits, and for 24, 32 and 64 bits. Empty when it
// fails or is stopped.
LocalMinMax IP_LocalMinMax(const CDIBHandle& source, const LocalMinMaxSettings& settings,
                           const Progress& progress = {}, const char16_t* tuningFile = kTuningFile);

// The radii of the passes for one plane, the smallest first.
std::vector<int> MakeRadiusLadder(int radius, int weightModel, const char16_t* tuningFile = kTuningFile);
