// The colours of lights: what a temperature and a tint do to red, green and blue, and back.
#pragma once

#include <algorithm>
#include <optional>
#include <span>

#include "develop/color/ColorSystemData.h"
#include "imaging/core/Pixels.h"

class CColorSystemModel {
 public:
  CColorSystemModel() { SelectColorSystem(4, 2, 2); }

  using Vector = std::array<double, 3>;
  using Matrix = std::array<Vector, 3>;  // by rows
  struct Light {
    int temperature, tint;
  };

  // Places in kColorSystems and kWhitePoints: a system that isn't there counts as "CIE REC 709", a white
  // point that isn't there leaves the system's own. Gamma mode 1 is the curve of Rec. 709, 2 that of sRGB,
  // others leave the system's own.
  void SelectColorSystem(uint32_t system, uint32_t whitePoint, uint32_t gammaMode) {
    SetColorSystem(m_system, system, whitePoint, gammaMode);
  }
  static void SetColorSystem(ColorSystem& record, uint32_t system, uint32_t whitePoint, uint32_t gammaMode);
  const ColorSystem& GetColorSystem() const { return m_system; }

  // Where FindTemperatureAndTint looks.
  void SetTemperatureTintLimits(int minTemperature, int maxTemperature, int minTint, int maxTint);

  // The colour of a black body of so many kelvin, as red | green << 8 | blue << 16, the largest near 255. One
  // too cold to glow is black.
  uint32_t TemperatureToRGB(int temperature) const;
  Bgr24 TemperatureToBGR(int temperature) const;

  // What a tint from -150 to 150 leaves of each channel: 0 all, others less of green, or of red and blue.
  static Bgr24 TintToRGB(int tint);
  static Vector TintToWeights(int tint);

  // How bright a light counts that a picture is divided by; at least 1.
  static int GetLightLuma(Bgr24 light) {
    return std::max((306 * light.red + 601 * light.green + 117 * light.blue) >> 10, 1);
  }

  // Fills a table with what a curve makes of each level, on the scale of the table's length: 0 encodes for
  // sRGB and 1 decodes; 2, 4 raise to the power of 1/1.8 and 1/2.2, and 3, 5 take that back. With others it
  // stays as it is.
  static void BuildTransferTable(int curve, std::span<int> table);

  // The temperature of a colour, for XYZ or packed as above. Nothing and 0 for one that is too far from all
  // lights.
  static std::optional<double> XYZToTemperature(const Vector& xyz);
  int RGBToTemperature(uint32_t color) const;

  // The light in which white has this colour, by trying all of them.
  std::optional<Light> FindTemperatureAndTint(float red, float green, float blue) const;
  std::optional<Light> EstimateTemperatureAndTint(Bgr24 color) const;

  // The spectrum of a black body as XYZ with a sum of 1, and its strength at so many nm.
  static Vector SpectrumToXYZ(double temperature);
  static double BlackBodyRadiance(double wavelength, double temperature);

  // Between XYZ and linear colours of the system.
  Matrix GetXYZToRGBMatrix() const;
  Vector XYZToRGB(const Vector& xyz) const;
  Vector RGBToXYZ(const Vector& rgb) const;
  uint32_t XYZToPackedRGB(const Vector& xyz) const;

  // False when a 0 comes up on the diagonal, which also happens to some that have an inverse.
  static bool InvertMatrix(Matrix& matrix);

  // Adds white until nothing is negative, and tells whether that was needed.
  static bool ConstrainRGB(Vector& rgb);
  static bool IsInsideGamut(const Vector& rgb) { return rgb[0] >= 0 && rgb[1] >= 0 && rgb[2] >= 0; }
  // The largest becomes 1, unless all are black.
  static void NormalizeRGB(Vector& rgb);

  // Applies the system's transfer curve.
  double GammaCorrect(double value) const;
  void GammaCorrectRGB(Vector& rgb) const;

  // Between the diagrams of 1931 and 1976.
  static Chromaticity XYToUV(const Chromaticity& xy);
  static Chromaticity UVToXY(const Chromaticity& uv);

 private:
  ColorSystem m_system;
  int m_minTemperature = 1920, m_maxTemperature = 50000;
  int m_minTint = -150, m_maxTint = 150;
};
