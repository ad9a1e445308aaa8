// Tints dark pixels with one hue and bright ones with another.
#pragma once

#include <cmath>
#include <vector>

#include "filters/framework/params/ColorParams.h"
#include "imaging/core/HSL.h"
#include "imaging/core/Pixels.h"

// The shadows' part at each lightness. It is defined in SplitTone.cpp.
std::vector<double> MakeShadowWeights(int balance, size_t count);

// Both colour tables and the weights have kMax + 1 entries, so one level serves as the index into
// all three. They are filled while constructing and only read afterwards.
template <class Pixel>
class SplitToning {
 public:
  explicit SplitToning(const SplitToningFields& settings)
      : m_shadows(settings.m_nShadowsHue, settings.m_nShadowsSaturation),
        m_highlights(settings.m_nHighlightsHue, settings.m_nHighlightsSaturation),
        m_weights(MakeShadowWeights(settings.m_nBalance, size_t{kMax} + 1)) {}

  Pixel operator()(Pixel pixel) const {
    const int sum =
        std::max({pixel.red, pixel.green, pixel.blue}) + std::min({pixel.red, pixel.green, pixel.blue});
    // Lightness is the middle between the strongest and the weakest channel. With a kMax of 255,
    // channels of 200, 100 and 50 have the sum 250 and give level 125. The sum can't pass 2 *
    // kMax, which keeps the level within the tables.
    const float lightness = static_cast<float>(sum) * static_cast<float>(1.0 / (2 * kMax));
    const auto level = static_cast<size_t>(std::lrint(lightness * kMax));
    const Pixel &dark = m_shadows.colors[level], &bright = m_highlights.colors[level];
    pixel.red = Mix(pixel.red, dark.red, bright.red, m_weights[level]);
    pixel.green = Mix(pixel.green, dark.green, bright.green, m_weights[level]);
    pixel.blue = Mix(pixel.blue, dark.blue, bright.blue, m_weights[level]);
    return pixel;
  }

 private:
  using Channel = typename Pixel::Channel;
  static constexpr int kMax = kFull<Pixel>;

  // The purest colour of a hue at each lightness, and how far pixels go towards it.
  struct Tint {
    Tint(int hue, int saturation)
        : strength(static_cast<float>(saturation) * 0.01F * 0.75F), colors(size_t{kMax} + 1) {
      // The second remainder brings negative hues into 0 to 359: -30 becomes 330, or about 0.917
      // of a turn.
      const float part = static_cast<float>((hue % 360 + 360) % 360) * 0.0027777778F;
      for (int i = 0; i <= kMax; ++i)
        HSLToRGB<kMax>(part, 1.0F, static_cast<float>(i) / kMax, colors[i].red, colors[i].green,
                       colors[i].blue);
    }

    // 0.75 for a saturation of 100, so a quarter of the pixel's own colour stays. At 0 the pixel
    // keeps its colour.
    float strength;
    std::vector<Pixel> colors;
  };

  // Tints the channel both ways, then blends the two by weight. From 100, a dark 200 at strength
  // 0.75 gives 175; a highlight strength of 0 leaves 100; a weight of 0.4 mixes them to 130.
  Channel Mix(Channel from, Channel dark, Channel bright, double weight) const {
    const float shadow = dark * m_shadows.strength + from * (1 - m_shadows.strength);
    const float highlight = bright * m_highlights.strength + from * (1 - m_highlights.strength);
    const auto mixed = static_cast<float>(highlight * (1 - weight) + shadow * weight);
    return static_cast<Channel>(std::lrint(std::clamp<float>(mixed, 0, kMax)));
  }

  Tint m_shadows, m_highlights;
  std::vector<double> m_weights;
};
