#include "filters/tone/SplitTone.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "develop/light/LCELightCurve.h"
#include "filters/framework/ForRows.h"
#include "imaging/core/HSL.h"
#include "imaging/processing/LevelTables.h"

namespace {

// The purest colour of a hue at each lightness, and how far pixels go towards it.
template <class Pixel>
struct Tint {
  Tint(int hue, int saturation)
      : strength(static_cast<float>(saturation) * 0.01F * 0.75F), colors(size_t{kFull<Pixel>} + 1) {
    const float part = static_cast<float>((hue % 360 + 360) % 360) * 0.0027777778F;
    for (int i = 0; i <= kFull<Pixel>; ++i)
      HSLToRGB<kFull<Pixel>>(part, 1.0F, static_cast<float>(i) / kFull<Pixel>, colors[i].red, colors[i].green,
                             colors[i].blue);
  }

  float strength;
  std::vector<Pixel> colors;
};

// The shadows' part at each lightness.
std::vector<double> MakeShadowWeights(int balance, size_t count) {
  const float away = std::abs(static_cast<float>(balance)) * 0.02F;
  std::vector<double> weights(count);
  CLCELightCurve::MakeGaussianCurve(away * 0.75F + 0.25F, 0, 1, 0.216, true, false, weights);
  if (balance >= 0) {
    std::reverse(weights.begin(), weights.end());
    for (double& weight : weights) weight = 1 - weight;
  }
  return weights;
}

}  // namespace

CDIBHandle CSplitTone::Process(const CDIBHandle& source, const CFilterParams* params) {
  const CSplitToningParams& own = Own(params);
  const bool tints = own.m_nShadowsSaturation != 0 || own.m_nHighlightsSaturation != 0;
  return tints ? TFilter::Process(source, params) : source;
}

bool CSplitTone::Render(const CDIB& source, const CDIB& output, const CSplitToningParams& params) {
  Progress progress = params;
  return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
    using Channel = typename Pixel::Channel;
    constexpr int kMax = kFull<Pixel>;
    const Tint<Pixel> shadows(params.m_nShadowsHue, params.m_nShadowsSaturation);
    const Tint<Pixel> highlights(params.m_nHighlightsHue, params.m_nHighlightsSaturation);
    const std::vector<double> weights = MakeShadowWeights(params.m_nBalance, size_t{kMax} + 1);

    auto mix = [&](Channel from, Channel dark, Channel bright, double weight) {
      const float shadow = dark * shadows.strength + from * (1 - shadows.strength);
      const float highlight = bright * highlights.strength + from * (1 - highlights.strength);
      const auto mixed = static_cast<float>(highlight * (1 - weight) + shadow * weight);
      return static_cast<Channel>(std::lrint(std::clamp<float>(mixed, 0, kMax)));
    };
    auto tint = [&](Pixel pixel) {
      const int sum =
          std::max({pixel.red, pixel.green, pixel.blue}) + std::min({pixel.red, pixel.green, pixel.blue});
      const float lightness = static_cast<float>(sum) * static_cast<float>(1.0 / (2 * kMax));
      const auto level = static_cast<size_t>(std::lrint(lightness * kMax));
      const Pixel &dark = shadows.colors[level], &bright = highlights.colors[level];
      pixel.red = mix(pixel.red, dark.red, bright.red, weights[level]);
      pixel.green = mix(pixel.green, dark.green, bright.green, weights[level]);
      pixel.blue = mix(pixel.blue, dark.blue, bright.blue, weights[level]);
      return pixel;
    };
    return ForRows(
        params, output,
        [&](int y) {
          MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), source.GetWidth(), tint);
        },
        [&](int, int finished) { return progress.Report(finished, output.GetHeight()); });
  });
}
