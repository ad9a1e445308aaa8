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

class CIECAM02Model {
 public:
  using Vector = std::array<double, 3>;

  explicit CIECAM02Model(const CIECAM02ViewingConditions& conditions);

  CIECAM02Correlates Forward(const Vector& xyz) const;
  Vector InverseFromJCh(double lightness, double chroma, double hue) const;
  Vector InverseFromJsh(double lightness, double saturation, double hue) const;

 private:
  Vector ToResponses(const Vector& xyz) const;
  double GetAchromatic(const Vector& responses) const;
  double GetEccentricity(double hue) const;

  Vector m_scale;                                      // takes the white's colour out of a colour
  double m_induction, m_chromaticInduction, m_impact;  // of background and surround: Nbb = Ncb, Nc, c
  double m_exponent, m_luminance;                      // c times z, FL
  double m_chromaBase;                                 // of the background
  double m_whiteAchromatic = 1;
};
