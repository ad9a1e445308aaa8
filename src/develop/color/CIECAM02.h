// How a colour looks to somebody among other colours, by the model of 2002, and which colour looks so. It was
// changed in places: the way back leads near the colour, not quite to it.
#pragma once

#include <array>

struct CIECAM02ViewingConditions {
  std::array<double, 3> white;  // XYZ, with a Y of 100
  double background;            // its share of the white, in per cent
  double luminance;             // that the eye is adapted to, in candela per square metre
  int surround = 1;             // 1 average, 2 dim, 3 dark, 4 darker still; others count as average
  double adaptation = -1;       // 0 to 1; -1 leaves it to the luminance
};

struct CIECAM02Correlates {
  double lightness, chroma;         // J, C
  double hue;                       // h, in degrees
  double brightness, colorfulness;  // Q, M
  double saturation;                // s
};

// What the conditions come to. Any number of threads may use one.
struct CIECAM02Model {
  std::array<double, 3> scale;                   // takes the white's colour out of a colour
  double induction, chromaticInduction, impact;  // of background and surround: Nbb = Ncb, Nc, c
  double exponent, luminance;                    // c times z, FL
  double chromaBase;                             // of the background
  double whiteAchromatic;
};

CIECAM02Model CIECAM02_InitViewingConditions(const CIECAM02ViewingConditions& conditions);

CIECAM02Correlates CIECAM02_Forward(const CIECAM02Model& model, const std::array<double, 3>& xyz);
std::array<double, 3> CIECAM02_InverseFromJCh(const CIECAM02Model& model, double lightness, double chroma,
                                              double hue);
std::array<double, 3> CIECAM02_InverseFromJsh(const CIECAM02Model& model, double lightness, double saturation,
                                              double hue);
