// Takes the red out of eyes: what is clearly redder than its surroundings, round, and has a highlight in it
// becomes a dark pupil. For images of 24 and 64 bits.
#pragma once

#include <vector>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/Types.h"
#include "platform/gdi/BitmapHeaders.h"

class CConnectedComponents;

// A copy of the source with one or two eyes inside the rectangle corrected. The rectangle counts rows as they
// lie in memory, from the picture's bottom. The strength goes from 0 to 100, others count as 50; presets 0 to
// 4 are colours for the pupil, with others it gets the custom colour. Empty when nothing there is red, and
// when stopped.
CDIBHandle CorrectRedeyeDIB(const CDIBHandle& source, int strength, const RECT& rect, int pupilColorPreset,
                            COLORREF customColor, const Progress& progress = {});

// The same into an image of the source's size and format, which may be the source; outside the rectangle
// nothing is written. The callback hears of each row of the rectangle; after a stop the rows before it are
// done.
bool IP_RedeyeCorrectRect(const CDIBHandle& source, const CDIBHandle& result, const RECT& rect, int strength,
                          int pupilColorPreset, COLORREF customColor, const Progress& progress = {});

// The steps. Each sees the rectangle as an image of its own, and memory rows.

struct RedEyeAreaStatistics {
  double MaxMetric = 0, AveMetric = 0;  // redness of the red pixels; the mean is no number without any
};
RedEyeAreaStatistics GetRedEyeAreaStatistics(const CDIBHandle& area);

// 1 for each pixel whose redness is above the threshold.
std::vector<int> BuildRedEyeMask(const CDIB& area, double threshold);

// 1 for each region of the mask that looks like an eye: the best one, and the second when it comes close.
std::vector<int> GetComponentFlags(const CDIB& area, const CConnectedComponents& components,
                                   std::vector<double>* scores = nullptr);

// How far each pixel goes towards the pupil's colour, from 0 to 1. It fades out around the eyes.
std::vector<double> ComputeRedEyeBlendMask(const CDIB& area, const CConnectedComponents& components,
                                           const std::vector<int>& flags, double strengthFactor);

// For channels from 0 to 1: full for all that is somewhat red, and more so where it is bright.
double GetRednessMetricWithLuma(double red, double green, double blue);

// The alpha stays.
template <class Pixel>
Pixel RecolorRedEyePixel(Pixel pixel, double weight, COLORREF color);
