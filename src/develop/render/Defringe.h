// Takes the colour out of fringes along edges.
#pragma once

#include <array>

#include "develop/settings/DevelopSettings.h"
#include "imaging/core/Pixels.h"

class Defringer {
 public:
  // The scale is the picture's, against the one that the radius is given for.
  Defringer(const ChromaticAberrationSettings& settings, double scale);

  // An edge counts by 0 to 255.
  Rgba64 operator()(Rgba64 pixel, int edge) const;

 private:
  float m_hue, m_strength;
  std::array<float, 256> m_weights;  // of hues around it
};
