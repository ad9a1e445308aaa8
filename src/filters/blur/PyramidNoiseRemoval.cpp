/*
 * Removes noise from one plane at a time by taking it apart into a pyramid and rebuilding it from
 * the coarsest level down. Process scales the settings, then sends greys straight to DenoisePlane
 * and colours through DenoiseColors, which splits them into three planes and joins them again. At
 * each level the band is shrunk and merged with what has been rebuilt so far, and the merged image
 * goes through SmoothLevel. An empty handle stands for a failure or a stop and is passed up to the
 * caller.
 */
#include "filters/blur/PyramidNoiseRemoval.h"

#include <algorithm>

#include "filters/blur/GreyRows.h"
#include "filters/blur/HybridMedian.h"
#include "filters/blur/LaplacianPyramid.h"
#include "filters/blur/PyramidLevels.h"
#include "imaging/conversion/LumaPlanes.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/SaturateToInt.h"

namespace {

using Levels = std::array<PyramidLevelSettings, 4>;

// Settings come from documents; beyond these the means would take hours.
constexpr int kLargestRadius = 32, kMostIterations = 100;

struct LevelsOfBoth {
  Levels luma, chroma;
};

// Works on copies of the settings, in an order that matters: the scales of luma and chroma first,
// then the caps, then the strength, which may move levels and scale them again. Index 0 is the
// finest level.
LevelsOfBoth ScaleLevels(const PyramidNoiseRemovalFields& params) {
  LevelsOfBoth levels = {params.m_LumaLevels, params.m_ChromaLevels};
  for (PyramidLevelSettings& level : levels.luma) {
    level.dBlend = level.dBlend * params.m_dLumaBlend;
    level.dThreshold = level.dThreshold * params.m_dLumaScale;
    level.dMedianStrength = std::min(level.dMedianStrength * params.m_dLumaBlend, 1.0);
    level.dRangeWidth = level.dRangeWidth * params.m_dLumaScale;
  }
  for (PyramidLevelSettings& level : levels.chroma) {
    level.dThreshold = level.dThreshold * params.m_dChromaScale;
    level.dRangeWidth = level.dRangeWidth * params.m_dChromaScale;
    // No iterations stay none; otherwise one is added after scaling, so 2 at a scale of 1.5 become
    // 4. The sum is made in double, where adding 1 to the largest int can't overflow.
    if (level.nIterations != 0)
      level.nIterations =
          SaturateToInt(double{1} * SaturateToInt(level.nIterations * params.m_dChromaScale) + 1);
  }

  for (Levels* all : {&levels.luma, &levels.chroma}) {
    for (PyramidLevelSettings& level : *all) {
      level.nRadius = std::min(level.nRadius, kLargestRadius);
      level.nIterations = std::min(level.nIterations, kMostIterations);
    }
  }

  // A weak effect is that of the coarser levels, on finer ones.
  double strength = params.m_dStrength;
  for (Levels* all : {&levels.luma, &levels.chroma}) {
    Levels& level = *all;
    double scale = strength;
    // The factor makes up for the move: a strength of 0.25 puts the settings of index 2 on the
    // finest level at a scale of 2, and 0.5 puts those of index 1 there, also at 2. The list is
    // built in full before it is assigned, so no setting is overwritten before it is read.
    if (strength < 0.375) {
      level = {level[2], level[3], PyramidLevelSettings(), level[3]};
      scale *= 8;
    } else if (strength < 0.75) {
      level = {level[1], level[2], level[3], PyramidLevelSettings()};
      scale *= 4;
    }
    for (PyramidLevelSettings& one : level) {
      one.dThreshold = one.dThreshold * scale;
      one.dRangeWidth = one.dRangeWidth * scale;
      // The scale comes close to 3 just below a strength of 0.375 or 0.75, so the limit is needed
      // again.
      one.dMedianStrength = std::min(one.dMedianStrength * scale, 1.0);
    }
  }
  return levels;
}

// Both comparisons are false for NaN too, so such a level gets no means.
bool HasMeans(const PyramidLevelSettings& level) { return level.dBlend > 0 && level.dRangeWidth > 0; }
bool IsActive(const PyramidLevelSettings& level) {
  return level.dThreshold > 0 || HasMeans(level) || level.dMedianStrength > 0;
}

// The level, or another image in its place; empty when it is stopped.
CDIBHandle SmoothLevel(CDIBHandle level, const PyramidLevelSettings& settings, bool isFinest,
                       const Progress& progress) {
  // Made at the first write; from then on both images take turns, one read and the other written.
  // From the second write on the caller's image is overwritten, so only the returned handle holds
  // the result.
  CDIBHandle other;
  auto replace = [&](auto&& write) {
    if (!other) other = NewDIB(level->GetShape());
    if (!other || !write()) return false;
    std::swap(level, other);
    return true;
  };
  const RangeWeighting weighting = {
      .blend = settings.dBlend, .rangeWidth = settings.dRangeWidth, .radius = settings.nRadius};
  // The finest medians come before the pyramid.
  bool hasMedians = settings.dMedianStrength > 0 && !isFinest, hasMeans = HasMeans(settings);
  // Medians run in the first round only, ahead of its means; with medians alone the loop ends
  // after that round. A count of 0 leaves out both.
  for (int i = 0; i < settings.nIterations && (hasMeans || (i == 0 && hasMedians)); ++i) {
    if (i == 0 && hasMedians &&
        !replace([&] { return HybridMedianBlend(*level, *other, settings.dMedianStrength, progress); }))
      return {};
    if (hasMeans && !replace([&] { return RangeWeightedMean(*level, *other, weighting, progress); }))
      return {};
  }
  return level;
}

// The plane itself when there is nothing to do; in place its pixels may change. Empty when it fails.
CDIBHandle DenoisePlane(const CDIBHandle& plane, const Levels& levels, bool inPlace,
                        const Progress& progress) {
  if (std::ranges::none_of(levels, IsActive)) return plane;
  constexpr double kSteps = std::tuple_size_v<Levels>;
  CDIBHandle working = plane;
  // The medians write to a new image, so the plane stays as it was and needs no copy.
  if (levels[0].dMedianStrength > 0) {
    working = NewDIB(plane->GetShape());
    if (!working || !HybridMedianBlend(*plane, *working, levels[0].dMedianStrength, progress.Step(0, 0)))
      return {};
  } else if (!inPlace) {
    working = CDIBFactory::GetInstance()->CopyDIB(plane);
    if (!working) return {};
  }

  CLaplacianPyramid pyramid;
  if (!pyramid.Build(*working->GetInfoHeader(), working->GetBits(), levels.size() + 1,
                     progress.Step(0, 1 / kSteps)))
    return {};
  // Building takes the first quarter and each of the 4 levels 0.1875, so they begin at 0.25,
  // 0.4375, 0.625 and 0.8125.
  double done = 1 / kSteps;
  for (int i = pyramid.GetCount() - 2; i >= 0; --i, done += (1 - 1 / kSteps) / kSteps) {
    const Progress here = progress.Step(done, done);
    // This must come before collapsing, while the details of this level are still apart from the
    // coarser picture.
    ShrinkBandPass(*pyramid.GetLevel(i), levels[i].dThreshold, levels[i].dBlend, Shrink::kBySquares);
    CDIBHandle level = pyramid.CollapseTopLevel(here);
    if (level) level = SmoothLevel(level, levels[i], i == 0, here);
    if (!level) return {};
    // The smoothed image takes the band's place, so the next finer level builds on it and level 0
    // ends up as the result.
    pyramid.SetLevel(i, level);
  }
  return pyramid.GetLevel(0);
}

CDIBHandle DenoiseColors(const CDIBHandle& source, const LevelsOfBoth& levels, bool inPlace,
                         const Progress& progress) {
  LumaPlanes planes;
  if (!SplitIntoPlanes(*source, planes, LoopWithShare(*source, progress.Step(0, 0.2)))) return {};
  // The planes belong to this function and may change in place whatever the caller asked for;
  // inPlace only decides where the joined image goes.
  planes.luma = DenoisePlane(planes.luma, levels.luma, true, progress.Step(0.2, 0.4));
  if (planes.luma) planes.cb = DenoisePlane(planes.cb, levels.chroma, true, progress.Step(0.4, 0.6));
  if (planes.cb) planes.cr = DenoisePlane(planes.cr, levels.chroma, true, progress.Step(0.6, 0.8));
  if (!planes.luma || !planes.cb || !planes.cr) return {};
  CDIBHandle output = inPlace ? source : NewDIB(source->GetShape());
  if (!output || !JoinPlanes(planes, *source, *output, LoopWithShare(*source, progress.Step(0.8, 1))))
    return {};
  return output;
}

}  // namespace

CDIBHandle CPyramidNoiseRemoval::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  const CPyramidNoiseRemovalParams& params = Own(allParams);
  // Written so that NaN returns the source as well. At 0.125 the factor of 8 in ScaleLevels gives
  // a scale of just 1.
  if (!(params.m_dStrength >= 0.125)) return source;
  LevelsOfBoth levels = ScaleLevels(params);
  switch (source->GetPixelFormat()) {
    case kFormatGrey8:
    case kFormatGrey16: return DenoisePlane(source, levels.luma, params.m_bInPlace, params);
    case kFormat24:
    case kFormat64: return DenoiseColors(source, levels, params.m_bInPlace, params);
    default: return source;
  }
}
