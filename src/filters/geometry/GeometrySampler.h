// Fills rows of a picture from places between the pixels of another one. A filter says where its pixels come
// from; how they are mixed, and what shows where nothing is, is told once and here.
//   GeometrySampler sampler(source, {.interpolation = 2});
//   sampler.FillRow(output, row, [&](SampleRun& run) { ... run.places.x[i] = ... });
#pragma once

#include <algorithm>
#include <memory>

#include "imaging/core/DIB.h"
#include "imaging/processing/SampleKernels.h"

// Neighbouring pixels of an output row, so many that their places stay in the nearest cache.
struct SampleRun {
  static constexpr int kMost = 512;
  struct Places {
    double x[kMost], y[kMost];  // columns, and rows in memory order
  };

  int first, count;  // the columns that they stand for
  Places places;
  bool isOutside[kMost];
  // Where each colour has a place of its own, the others are green's.
  bool hasOwnRedAndBlue = false;
  Places red, blue;
};

struct SamplerSettings {
  int interpolation = 2;              // 0: the nearest pixel, 1: bilinear, else bicubic
  Rounding nearest = Rounding::Down;  // which one that is
  Rounding sums = Rounding::Nearest;
  COLORREF fillColor = 0;  // of what is outside
  bool transparentFill = false;
  bool blendEdges = false;            // bicubic only: the picture fades into the fill
  bool nearestOnTransparent = false;  // a wholly transparent pixel spoils no mixture
};

// What pixels get whose place lies outside the source: the fill colour, or on that axis the pixel at their
// own place in the output, or at the nearest edge.
enum OutsideRule { kFillOutside, kOwnPlace, kNearestEdge };

class GeometrySampler {
 public:
  // The source has 8 bits of grey, 24, 32 or 64, and stays while this is used.
  GeometrySampler(const CDIB& source, const SamplerSettings& settings);
  ~GeometrySampler();

  // Finds the places that lie outside the source, and moves them where the rule says so.
  void MarkOutside(SampleRun& run, int row, OutsideRule rule) const;

  // `out` is the run's first pixel, of the source's format.
  void Sample(const SampleRun& run, uint8_t* out) const;

  // locate(run) sets the places for the run's columns, finish(run) sees its pixels.
  template <class Locate, class Finish>
  void FillRow(const CDIB& output, int row, const Locate& locate, const Finish& finish) const {
    SampleRun run;
    for (run.first = 0; run.first < output.GetWidth(); run.first += SampleRun::kMost) {
      run.count = std::min(SampleRun::kMost, output.GetWidth() - run.first);
      locate(run);
      Sample(run, output.GetRow(row) + size_t{1} * run.first * output.GetBytesPerPixel());
      finish(run);
    }
  }
  template <class Locate>
  void FillRow(const CDIB& output, int row, const Locate& locate) const {
    FillRow(output, row, locate, [](const SampleRun&) {});
  }

 private:
  struct Typed;
  template <class Pixel>
  struct Of;

  const int m_width, m_height;
  std::unique_ptr<Typed> m_typed;
};
