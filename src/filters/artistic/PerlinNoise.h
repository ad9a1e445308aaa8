// Soft noise without a direction, as clouds need it: chance values on a lattice, smoothed and blended into
// each other, and the same again at some higher frequencies.
#pragma once

#include <vector>

#include "imaging/core/PixelMemory.h"

struct PerlinSettings {
  int width = 0, height = 0;  // of the area to cover
  int octaves = 0;
  float frequency = 0;    // of the lowest octave, in lattice points per pixel
  float persistence = 0;  // from one octave's amplitude to the next
};

class CPerlinNoise2D {
 public:
  // False without a frequency above 0, or without memory.
  bool Init(const PerlinSettings& settings);

  // The noise of a row, for as many pixels as the area is wide.
  void GetNoiseRow(int y, float* noise) const;

  // Above -1 and up to 1.
  static float LatticeNoise(uint32_t x, uint32_t y);

 private:
  // Between two lattice points.
  struct Place {
    int first;
    double weight;  // of the second one
  };
  struct Octave {
    float frequency, amplitude;
    int firstColumn;             // Pixels before it have no noise,
    std::vector<Place> columns;  // and none has any behind these.
  };

  static Place FindPlace(float position);
  Octave MakeOctave(float frequency, float amplitude) const;
  bool SmoothLattice(uint32_t border);

  SIZE m_size = {};
  std::vector<Octave> m_octaves;
  int m_latticeWidth = 0;
  PixelBlock m_lattice;  // floats; all octaves share them
};

// What the octaves are taken to reach together.
double GetPerlinAmplitudeSum(int octaves, double persistence);
