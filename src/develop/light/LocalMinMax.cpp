/*
 * Makes a plane of dark and one of bright surroundings by sending starting planes through passes
 * of growing radius. Each pass reads the result of the one before and writes a new plane, so the
 * source, which may itself be the starting plane, stays untouched. Failure or a stop at any step
 * gives an empty result.
 */
#include "develop/light/LocalMinMax.h"

#include <algorithm>

#include "develop/light/LevelPlanes.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/SaturateToInt.h"

namespace {

// Even a window of 2000001 pixels sums to at most 510000255, which fits an int.
constexpr int kLargestRadius = 1000000;
constexpr size_t kMostPasses = 32;

bool StartsFromTwo(const CDIB& source, int mode) { return mode == kLevelsOfExtremes && !source.IsGrey(); }

// What the passes start from; one plane may serve both.
LocalMinMax MakeFirstPlanes(const CDIBHandle& source, int mode, const Progress& progress) {
  if (source->GetPixelFormat() == kFormatGrey8) return {source, source};
  LocalMinMax planes;
  if (StartsFromTwo(*source, mode)) {
    IP_ChannelMinMaxPlanes(source, &planes.min, &planes.max, progress);
    return planes;
  }
  // Greys that aren't 8-bit come here in any mode. One plane then serves as both starts.
  if (source->IsGrey() || mode <= kLevelsOfLuminance)
    planes.max = IP_LuminancePlane(source, progress);
  else
    IP_ChannelMinMaxPlanes(source, nullptr, &planes.max, progress);
  planes.min = planes.max;
  return planes;
}

}  // namespace

// A radius of 100 gives 1, 4, 20, 100 with the default factor of 5, and 13, 25, 50, 100 for
// medians, whose numbers don't come from the file. The radius asked for is always in the list, so
// at least one pass runs.
std::vector<int> MakeRadiusLadder(int radius, int weightModel, const char16_t* tuningFile) {
  int factor = 2, smallest = 10;
  if (weightModel != kWeightMedian) {
    factor = std::max(SaturateToInt(ReadTuningValue(u"LocalLevels", u"IterDivFac", 5, tuningFile)), 1);
    smallest = SaturateToInt(ReadTuningValue(u"LocalLevels", u"IterMinRad", 1, tuningFile));
  }
  std::vector<int> radii = {std::clamp(radius, 0, kLargestRadius)};
  while (radii.size() < kMostPasses) {
    const int next = (radii.back() + 1) / factor;
    // The second test ends a ladder that no longer falls, as with a factor of 1 or a radius of 0.
    if (next < smallest || next >= radii.back()) break;
    radii.push_back(next);
  }
  std::reverse(radii.begin(), radii.end());
  return radii;
}

LocalMinMax IP_LocalMinMax(const CDIBHandle& source, const LocalMinMaxSettings& settings,
                           const Progress& progress, const char16_t* tuningFile) {
  if (!source) return {};
  const std::vector<int> minRadii = MakeRadiusLadder(settings.minRadius, settings.weightModel, tuningFile);
  const std::vector<int> maxRadii = MakeRadiusLadder(settings.maxRadius, settings.weightModel, tuningFile);
  const LevelPassTuning tuning = ReadLevelPassTuning(settings.weightModel, tuningFile);
  // Equal radii from one starting plane would give the same result twice, so the second climb is
  // saved.
  const bool areSame = minRadii == maxRadii && !StartsFromTwo(*source, settings.mode);
  const int steps = static_cast<int>(1 + minRadii.size() + (areSame ? 0 : maxRadii.size()));
  int done = 0;
  auto nextStep = [&] {
    // To be called once for each step counted above, or the shares of progress won't end at 1.
    ++done;
    return progress.Step((done - 1.0) / steps, 1.0 * done / steps);
  };

  LocalMinMax planes = MakeFirstPlanes(source, settings.mode, nextStep());
  if (!planes) return {};
  auto climb = [&](CDIBHandle plane, const std::vector<int>& radii) -> CDIBHandle {
    for (int radius : radii) {
      CDIBHandle next = NewLevelPlane(*source);
      if (!next) return {};
      const bool isMade = settings.weightModel == kWeightMedian
                              ? IP_LocalLevelMedianPass(*plane, *next, radius, nextStep())
                              : IP_LocalLevelWeightedPass(*plane, *next, radius, tuning, nextStep());
      if (!isMade) return {};
      plane = next;
    }
    return plane;
  };
  planes.min = climb(planes.min, minRadii);
  if (!planes.min) return {};
  // A copy, so that the two planes don't share their pixels.
  planes.max = areSame ? CDIBFactory::GetInstance()->CopyDIB(planes.min) : climb(planes.max, maxRadii);
  return planes ? planes : LocalMinMax();
}
