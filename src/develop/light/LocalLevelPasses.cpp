/*
 * Draws a level for each pixel from smoothed levels at places around it, either as a weighted mix
 * over a grid of places or as medians of eight outer ones. Both passes split the radius into a
 * part that LocalMeans smooths by and a rest that the places reach. The target plane first serves
 * LocalMeans as scratch and then takes the result, so it must not be the source, which is still
 * read for the own levels.
 */
#include "develop/light/LocalLevelPasses.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "develop/light/LocalMeans.h"
#include "filters/blur/GreyRows.h"
#include "imaging/core/SaturateToInt.h"
#include "platform/Wide.h"

namespace {

struct MedianRow {
  const uint8_t *own, *up, *down, *left, *right, *corners[4];  // each corner before the one across
  uint8_t* to;
};
// The middle one of three: `own` is held between the other two, so 200 with 50 and 90 gives 90.
[[gnu::always_inline]] inline uint8_t Median(uint8_t own, uint8_t a, uint8_t b) {
  return std::max(std::min(own, std::max(a, b)), std::min(a, b));
}
WIDE void WriteMedians(const MedianRow& row, int count) {
  const auto [own, up, down, left, right, corners, to] = row;
  const uint8_t *a = corners[0], *b = corners[1], *c = corners[2], *d = corners[3];
  for (int x = 0; x < count; ++x) {
    const uint8_t level = own[x];
    // With an own level of 200, 50 above, 90 below, and 200 and 210 beside it, the pairs give 90
    // and 200, and the cross stays at 200.
    const uint8_t cross = Median(level, Median(level, up[x], down[x]), Median(level, left[x], right[x]));
    const uint8_t diagonals = Median(level, Median(level, a[x], b[x]), Median(level, c[x], d[x]));
    to[x] = Median(level, cross, diagonals);
  }
}

// The part of a weight of 1 that stays, in 4096ths.
int32_t ToWeight(double share) { return std::max(SaturateToInt(4096 * share), 0); }

}  // namespace

LevelPassTuning ReadLevelPassTuning(int weightModel, const char16_t* file) {
  auto read = [file](const char16_t* section, const char16_t* key, uint32_t missing) -> double {
    return ReadTuningValue(section, key, missing, file);
  };
  // Both numbers divide later, so neither may be 0. A smoothing of 1 spends the whole radius on
  // the means and leaves a reach of 0.
  LevelPassTuning tuning = {.smoothing = std::max(SaturateToInt(read(u"LocalLevels", u"MFac", 2)), 1),
                            .grid = std::clamp(SaturateToInt(read(u"LocalLevels", u"DFac", 2)), 1, 16)};
  constexpr const char16_t* kSections[] = {nullptr, u"Sigma", u"GIWO", u"SMCM"};
  // Medians and unknown models leave here with weights of 0, so the null section is never read.
  if (weightModel < kWeightSigma || weightModel > kWeightGaussian) return tuning;
  auto value = [&](const char16_t* key, uint32_t missing) {
    return read(kSections[weightModel], key, missing);
  };
  tuning.weights.own = ToWeight(value(u"10CenterWeight", 10) / 10);

  std::array<int32_t, 256>& weights = tuning.weights.neighbour;
  if (weightModel == kWeightSigma) {
    const double sigma = value(u"Sigma", 30);
    for (int i = 0; i < 256; ++i) weights[i] = i <= sigma;  // 1, not 4096: like levels barely count
  } else if (weightModel == kWeightPower) {
    const double width = value(u"DivFac", 120), exponent = value(u"100000exp", 600000) / 100000,
                 power = value(u"100000pow", 100000) / 100000;
    // Set apart from the loop, where a DivFac of 0 would divide 0 by 0.
    weights[0] = ToWeight(1);
    // With the defaults a neighbour 120 levels away gets (1 + 1) to the power of -6, which is 64
    // in 4096ths.
    for (int i = 1; i < 256; ++i) weights[i] = ToWeight(std::pow(1 + std::pow(i, power) / width, -exponent));
  } else {
    // T divides, so it is at least 1. At a distance of T levels the weight has fallen to 1 / base.
    const double base = value(u"100000e", 271828) / 100000, width = std::max(value(u"T", 35), 1.0);
    for (int i = 0; i < 256; ++i) weights[i] = ToWeight(std::pow(base, -(i * i) / (width * width)));
  }
  return tuning;
}

bool IP_LocalLevelWeightedPass(const CDIB& from, const CDIB& to, int radius, const LevelPassTuning& tuning,
                               const Progress& progress) {
  // With the default tuning a radius of 20 gives 10 to each part, and the places lie at -10, 0 and
  // 10 both ways: nine neighbours, the smoothed pixel itself among them.
  const int smoothing = radius / tuning.smoothing, reach = radius - smoothing;
  const LocalMeans means(from, to, smoothing, reach);
  if (!means || !progress.ReportShare(0, 1, PerCents::kNearest)) return false;
  std::vector<int> places;
  for (int at = -reach; at <= reach; at += std::max((2 * reach + 1) / tuning.grid, 1)) places.push_back(at);
  return ParallelRows(LoopWithShare(from, progress, PerCents::kNearest), [&](int y, int) {
    // Rows run in parallel, so each one fills a list of its own.
    std::vector<const uint8_t*> neighbours;
    for (int dy : places)
      for (int dx : places) neighbours.push_back(means.Row(y + dy, dx));
    MixLevels({from.GetRow(y), neighbours, to.GetRow(y), from.GetWidth()}, tuning.weights);
  });
}

bool IP_LocalLevelMedianPass(const CDIB& from, const CDIB& to, int radius, const Progress& progress) {
  const int smoothing = radius / 2, reach = radius - smoothing, height = from.GetHeight();
  const LocalMeans means(from, to, smoothing, reach);
  if (!means || !progress.ReportShare(0, 1, PerCents::kNearest)) return false;
  return ParallelRows(LoopWithShare(from, progress, PerCents::kNearest), [&](int y, int) {
    const int up = y - reach, down = std::min(y + reach, height - reach);
    auto at = [&](int row, int dx) { return means.Row(row, dx); };
    const MedianRow row = {.own = from.GetRow(y),
                           .up = at(up, 0),
                           .down = at(down, 0),
                           .left = at(y, -reach),
                           .right = at(y, reach),
                           .corners = {at(up, -reach), at(down, reach), at(up, reach), at(down, -reach)},
                           .to = to.GetRow(y)};
    WriteMedians(row, from.GetWidth());
  });
}
