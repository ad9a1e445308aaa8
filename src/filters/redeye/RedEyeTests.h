// What tells a red eye from the skin around it. Channels may come in any unit, if it is the same for all.
#pragma once

// From 0 for greys to 1 for pure red.
inline double GetRednessMetric(double red, double green, double blue) {
  const double share = 0.1 * red / (0.8 * green + 0.1 * red + 0.1 * blue);
  return share > 0.1 ? (share - 0.1) * 1.1111111111111112 : 0;  // black has no share
}

// For channels of 8 bits: dark pixels never count as red.
inline bool IsRedPixel(int red, int green, int blue) { return red > green && red > blue && red >= 61; }

// Around 0, 0.
inline bool IsInsideEllipse(double x, double y, double a, double b) {
  return (x / a) * (x / a) + (y / b) * (y / b) <= 1;
}

// Whether the middle of a pixel lies in the ellipse that touches the sides of a box; i and j count from the
// box's corner.
inline bool IsInsideInscribedEllipse(int i, int j, int width, int height) {
  const double a = width / 2.0, b = height / 2.0;
  return IsInsideEllipse(i + 0.5 - a, j + 0.5 - b, a, b);
}
