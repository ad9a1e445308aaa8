// Takes the noise out of one level of a picture: each sample moves towards the mean of those around it that
// have alike surroundings.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

enum class NLMPlane {
  kLuma,    // compares 5 x 5 samples and takes in what lies around both; works most on the shadows
  kChroma,  // compares 3 x 3 samples; works most on pale colours
};

struct NLMSettings {
  NLMPlane plane = NLMPlane::kLuma;
  float similarity = 0;  // how different alike surroundings may be, up to 1
  float blend = 0;       // how far a sample moves
  float radius = 2;      // where it looks, up to 32 samples away
};

// A new image; empty when it fails or is stopped, and for others than greys of 8 and 16 bits.
CDIBHandle NLMLevelPass(const CDIB& level, const NLMSettings& settings, const Progress& progress = {});
