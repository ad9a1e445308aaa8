// The arithmetic of the interpolation for six rows and columns. All pointers count cells of one kind, which
// lie side by side; up to seven cells behind the last one are read and written as well.
#pragma once

#include <cstdint>

// Samples are counted from 0 to 1 in floats.
constexpr float kSampleScale = 1.5259022e-5f;

struct CellRange {
  int first, end;
};

// Green along one direction: the weighted samples by the divisor, no further than the greens among them.
struct GreenSources {
  int count, firstGreen;
  const int32_t* samples[32];
  int weights[32];
  float divisor;
};
void EstimateGreenCells(const GreenSources& sources, int32_t* green, CellRange cells);

// Green minus another colour: that of the neighbours that have it, or without any the cell's own sample.
struct NeighbourSources {
  int count = 0;
  const int32_t *samples[8], *greens[8];
  const int32_t *own, *green;
};
void SubtractColor(const NeighbourSources& sources, float* difference, CellRange cells);

// The weights of a low-pass filter: a cell's own, and those of the two cells at each distance.
struct LowPass {
  float weights[9];
};
LowPass MakeLowPass(int reach, float spread);
// Smooths the cells with the filter, and tells the squared error of each. The middle one of the 17 places is
// the cell itself.
void SmoothCells(const LowPass& filter, const float* const* places, float* smooth, float* error,
                 CellRange cells);

// What is known of a difference along a line through the cell.
struct LineSources {
  const float *smooth[9], *error[9];
};
struct FuseSources {
  LineSources lines[2][2];  // red and blue, along the row and along the column
  int color;                // the cell's own: 0 or 1
  const float* own[2];      // its difference in both directions
  const int32_t* green[2];
};
// Green, the cell's own colour, and that minus green.
struct FuseTargets {
  float *green, *own, *difference;
};
void FuseDirections(const FuseSources& sources, const FuseTargets& targets, CellRange cells);

// A colour from the differences of the neighbours that have it.
void AddDifferences(const float* const* differences, int count, const float* green, float* color,
                    CellRange cells);

void ScaleSamples(const int32_t* samples, float* scaled, CellRange cells);
void ToWords(const float* color, int32_t* words, CellRange cells);
