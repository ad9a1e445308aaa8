#include "develop/light/LocalMinMax.h"

#include <algorithm>

#include "filters/blur/GreyRows.h"
#include "imaging/conversion/ConvertRows.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/SaturateToInt.h"
#include "platform/Wide.h"

namespace {

constexpr int kLargestRadius = 1000000;
constexpr size_t kMostPasses = 32;

CDIBHandle NewPlane(const CDIB& source) {
  return NewDIB({.width = source.GetWidth(), .height = source.GetHeight(), .bits = 8});
}

template <class Pixel>
[[gnu::always_inline]] inline void ToLuminance(const Pixel* from, uint8_t* to, int count) {
  // Words become bytes on the way, and are cut off.
  constexpr uint32_t kBias = kFull<Pixel> == 255 ? 500 : 0, kUnit = kFull<Pixel> == 255 ? 1000 : 256000;
  for (int x = 0; x < count; ++x) {
    const uint32_t sum = 114u * from[x].blue + 587u * from[x].green + 299u * from[x].red;
    to[x] = static_cast<uint8_t>((sum + kBias) / kUnit);
  }
}
WIDE void WriteLuminance(const Bgr24* from, uint8_t* to, int count) { ToLuminance(from, to, count); }
WIDE void WriteLuminance(const Bgra32* from, uint8_t* to, int count) { ToLuminance(from, to, count); }
WIDE void WriteLuminance(const Rgba64* from, uint8_t* to, int count) { ToLuminance(from, to, count); }

template <class Pixel>
[[gnu::always_inline]] inline void ToExtremes(const Pixel* from, uint8_t* least, uint8_t* most, int count) {
  constexpr int kShift = kFull<Pixel> == 255 ? 0 : 8;
  for (int x = 0; x < count; ++x) {
    const auto [a, b, c] = std::array{from[x].blue, from[x].green, from[x].red};
    if (least) least[x] = static_cast<uint8_t>(std::min(std::min(a, b), c) >> kShift);
    most[x] = static_cast<uint8_t>(std::max(std::max(a, b), c) >> kShift);
  }
}
WIDE void WriteExtremes(const Bgr24* from, uint8_t* least, uint8_t* most, int count) {
  ToExtremes(from, least, most, count);
}
WIDE void WriteExtremes(const Bgra32* from, uint8_t* least, uint8_t* most, int count) {
  ToExtremes(from, least, most, count);
}
WIDE void WriteExtremes(const Rgba64* from, uint8_t* least, uint8_t* most, int count) {
  ToExtremes(from, least, most, count);
}

bool StartsFromTwo(const CDIB& source, int mode) { return mode == kLevelsOfExtremes && !source.IsGrey(); }

// What the passes start from; one plane may serve both.
LocalMinMax MakeFirstPlanes(const CDIBHandle& source, int mode, const Progress& progress) {
  if (source->GetPixelFormat() == kFormatGrey8) return {source, source};
  LocalMinMax planes = {.max = NewPlane(*source)};
  const bool hasTwo = StartsFromTwo(*source, mode);
  planes.min = hasTwo ? NewPlane(*source) : planes.max;
  if (!planes) return {};
  const CDIB &min = *planes.min, &max = *planes.max;
  const int width = source->GetWidth();
  const RowLoop loop = LoopWithShare(*source, progress, PerCents::kNearest);
  const bool done = WithPixels<Grey16>(*source,
                                       [&]<class Pixel>() {
                                         return ParallelRows(loop, [&](int y, int) {
                                           ConvertGrey16ToGrey8(source->GetRow(y), max.GetRow(y), width);
                                         });
                                       }) ||
                    WithPixels<Bgr24, Bgra32, Rgba64>(*source, [&]<class Pixel>() {
                      return ParallelRows(loop, [&](int y, int) {
                        const Pixel* from = PixelRow<Pixel>(*source, y);
                        if (mode <= kLevelsOfLuminance)
                          WriteLuminance(from, max.GetRow(y), width);
                        else
                          WriteExtremes(from, hasTwo ? min.GetRow(y) : nullptr, max.GetRow(y), width);
                      });
                    });
  return done ? planes : LocalMinMax();
}

}  // namespace

std::vector<int> MakeRadiusLadder(int radius, int weightModel, const char16_t* tuningFile) {
  int factor = 2, smallest = 10;
  if (weightModel != kWeightMedian) {
    factor = std::max(SaturateToInt(ReadTuningValue(u"LocalLevels", u"IterDivFac", 5, tuningFile)), 1);
    smallest = SaturateToInt(ReadTuningValue(u"LocalLevels", u"IterMinRad", 1, tuningFile));
  }
  std::vector<int> radii = {std::clamp(radius, 0, kLargestRadius)};
  while (radii.size() < kMostPasses) {
    const int next = (radii.back() + 1) / factor;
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
  const bool areSame = minRadii == maxRadii && !StartsFromTwo(*source, settings.mode);
  const int steps = static_cast<int>(1 + minRadii.size() + (areSame ? 0 : maxRadii.size()));
  int done = 0;
  auto nextStep = [&] {
    ++done;
    return progress.Step((done - 1.0) / steps, 1.0 * done / steps);
  };

  LocalMinMax planes = MakeFirstPlanes(source, settings.mode, nextStep());
  if (!planes) return {};
  auto climb = [&](CDIBHandle plane, const std::vector<int>& radii) -> CDIBHandle {
    for (int radius : radii) {
      CDIBHandle next = NewPlane(*source);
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
  planes.max = areSame ? CDIBFactory::GetInstance()->CopyDIB(planes.min) : climb(planes.max, maxRadii);
  return planes ? planes : LocalMinMax();
}
