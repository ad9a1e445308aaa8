#include "filters/geometry/FringeReduction.h"

#include <cmath>

#include "imaging/core/HSL.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/ValueCurves.h"

float GetDefringeRadius(int value, float pixelScale) {
  return std::max(1.0f, static_cast<float>(value) * pixelScale + 0.5f);
}

FringeReduction::FringeReduction(const CDistortionCorrectionParams& params, const CDIBHandle& edges)
    : m_edges(edges), m_hue((double{1} * params.m_nDefringeColor - 50) * 0.005 + 0.8) {
  // Wide blurs leave weaker edges.
  float radius = GetDefringeRadius(params.m_nDefringeRadius, params.m_fPixelScale);
  m_strength = static_cast<float>(params.m_nDefringeStrength * 0.1) * ((radius - 1) * 0.1f + 1);
  if (params.m_bParam21 && params.m_vecParam22.size() >= 3)
    m_multipliers.assign(params.m_vecParam22.begin(), params.m_vecParam22.end());
  FillGaussianCurve(128, 0, 1, 8, m_hueWeights);
}

void FringeReduction::Reduce(const SampleRun& run, const CDIB& output, int row) const {
  if (!m_edges) return;
  WithPixels<Bgr24, Bgra32, Rgba64>(output, [&]<class Pixel>() {
    ReduceRow(run, PixelRow<Pixel>(output, row) + run.first);
    return true;
  });
}

template <class Pixel>
void FringeReduction::ReduceRow(const SampleRun& run, Pixel* pixels) const {
  const int factor = m_multipliers.empty() ? 2 : 16;
  for (int i = 0; i < run.count; ++i) {
    if (run.isOutside[i]) continue;
    uint8_t edge = m_edges->GetRow(static_cast<int>(run.places.y[i]))[static_cast<int>(run.places.x[i])];
    if (edge != 0) ReducePixel(static_cast<float>(factor * edge), pixels[i]);
  }
}

float FringeReduction::GetShare(float edge, float hue) const {
  int index = SaturateToInt(128 - std::abs(hue - m_hue) * 128);
  float weight = index >= 0 && index < 256 ? m_hueWeights[index] : 0;
  return weight > 0.1f ? 1 - edge * weight * m_strength * 0.00390625f : 1;
}

template <class Pixel>
void FringeReduction::ReducePixel(float edge, Pixel& pixel) const {
  float hue, saturation, lightness;
  RGBToHSL8(pixel.red, pixel.green, pixel.blue, hue, saturation, lightness);
  float share = GetShare(edge, hue);
  if (share == 1) return;
  HSLToRGB8(hue, std::clamp(share * saturation, 0.0f, 1.0f), lightness, pixel.red, pixel.green, pixel.blue);
}

void FringeReduction::ReducePixel(float edge, Rgba64& pixel) const {
  auto limit = [](double value) { return std::clamp(SaturateToInt(value), 0, 65535); };
  int colors[] = {pixel.red, pixel.green, pixel.blue};
  if (!m_multipliers.empty())
    for (int c = 0; c < 3; ++c) colors[c] = limit(static_cast<float>(colors[c] * m_multipliers[c]));
  float hue, saturation, lightness;
  RGBToHSL16(colors[0], colors[1], colors[2], hue, saturation, lightness);
  float share = GetShare(edge, hue);
  if (share == 1) return;
  WORD red, green, blue;
  HSLToRGB16(hue, std::clamp(share * saturation, 0.0f, 1.0f), lightness, red, green, blue);
  if (m_multipliers.empty()) {
    pixel.red = red, pixel.green = green, pixel.blue = blue;
    return;
  }
  // Green stays, and the others go with it as they would have on the multiplied channels.
  auto divide = [](double a, double b) { return b == 0 ? 0 : a / b; };
  double rise = divide(1, divide(green, colors[1]));
  pixel.red = static_cast<WORD>(limit(divide(red, colors[0]) * rise * pixel.red));
  pixel.blue = static_cast<WORD>(limit(divide(blue, colors[2]) * rise * pixel.blue));
}
