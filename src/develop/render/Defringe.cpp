#include "develop/render/Defringe.h"

#include "develop/corrections/LocalAmounts.h"
#include "imaging/core/HSL.h"
#include "imaging/processing/ValueCurves.h"

Defringer::Defringer(const ChromaticAberrationSettings& settings, double scale)
    : m_hue(static_cast<float>((settings.nDefringeColor - 50.0) * 0.005 + 0.8)),
      m_strength(static_cast<float>(LimitAmount(settings.nDefringeStrength * 0.1 *
                                                ((settings.nDefringeRadius * scale - 1) * 0.1 + 1)))) {
  FillGaussianCurve(128.0F, 0.0F, 1.0F, 8.0F, m_weights);
}

Rgba64 Defringer::operator()(Rgba64 pixel, int edge) const {
  float hue, saturation, lightness;
  RGBToHSL16(pixel.red, pixel.green, pixel.blue, hue, saturation, lightness);
  const float distance = std::abs(hue - m_hue) * 128;
  if (!(distance < 128)) return pixel;  // greys, too
  const float weight = m_weights[static_cast<size_t>(128 - distance)];
  if (weight <= 0.1F) return pixel;
  const float rest = 1 - 2 * static_cast<float>(edge) * weight * m_strength / 256;
  saturation = std::clamp(rest * saturation, 0.0F, 1.0F);
  HSLToRGB16(hue, saturation, lightness, pixel.red, pixel.green, pixel.blue);
  return pixel;
}
