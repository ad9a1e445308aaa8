// The coloured seams that lenses leave along edges lose their colour.
#pragma once

#include <vector>

#include "filters/framework/params/LensParams.h"
#include "filters/geometry/GeometrySampler.h"

// How far around an edge fringes are looked for, in pixels.
float GetDefringeRadius(int value, float pixelScale);

class FringeReduction {
 public:
  // The edges are an 8-bit grey picture of the source's size; without them nothing is done.
  FringeReduction(const CDistortionCorrectionParams& params, const CDIBHandle& edges);

  // Greys the fringes among the pixels that have been sampled for the run.
  void Reduce(const SampleRun& run, const CDIB& output, int row) const;

 private:
  template <class Pixel>
  void ReduceRow(const SampleRun& run, Pixel* pixels) const;
  void ReducePixel(float weight, Rgba64& pixel) const;
  template <class Pixel>
  void ReducePixel(float weight, Pixel& pixel) const;
  // What the saturation is multiplied by; 1 for other hues than those of fringes.
  float GetShare(float edge, float hue) const;

  const CDIBHandle m_edges;
  const double m_hue;
  float m_strength;
  std::vector<double> m_multipliers;  // of red, green and blue; or none
  float m_hueWeights[256];
};
