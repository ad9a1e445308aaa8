// The passes that local levels are made with: each pixel of a grey plane gets the level of its surroundings,
// as far as they are of its own kind, so that strong edges stay.
#pragma once

#include "develop/light/LocalLevelRows.h"
#include "develop/light/TuningFile.h"
#include "imaging/core/DIB.h"
#include "imaging/core/Progress.h"

// How a neighbour's weight falls with its distance in levels; the number is that in stored settings.
enum LevelWeightModel : int {
  kWeightMedian = 0,  // no weights: medians
  kWeightSigma = 1,   // like levels count, others don't
  kWeightPower = 2,
  kWeightGaussian = 3,
};

struct LevelPassTuning {
  int smoothing = 2;  // the part of a radius that the neighbours are smoothed by
  int grid = 2;       // how many steps it takes from one side of the rest to the other
  LevelWeights weights;
};
// An unknown model gives no weights.
LevelPassTuning ReadLevelPassTuning(int weightModel, const char16_t* file = kTuningFile);

// Each from one 8-bit plane into another one of its size. The radius isn't negative. False when it is
// stopped, and without memory.
bool IP_LocalLevelWeightedPass(const CDIB& from, const CDIB& to, int radius, const LevelPassTuning& tuning,
                               const Progress& progress = {});
bool IP_LocalLevelMedianPass(const CDIB& from, const CDIB& to, int radius, const Progress& progress = {});
