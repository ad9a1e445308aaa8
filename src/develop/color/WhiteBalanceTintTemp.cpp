#include "develop/color/WhiteBalanceTintTemp.h"

#include <cmath>

#include "develop/color/ColorSystemModel.h"
#include "filters/framework/ForRows.h"
#include "platform/Wide.h"

namespace {

struct Factors {
  float red, green, blue;
};

// `shares` tells for each brightness how much of the correction a pixel gets.
template <class Pixel>
[[gnu::always_inline]] inline void CorrectRow(const Pixel* from, Pixel* to, int count, const float* shares,
                                              const Factors& factors) {
  constexpr int kBlock = 64;
  for (int first = 0; first < count; first += kBlock, from += kBlock, to += kBlock) {
    const int size = std::min(kBlock, count - first);
    float share[kBlock];
    for (int i = 0; i < size; ++i)
      share[i] = shares[(306 * from[i].red + 601 * from[i].green + 117 * from[i].blue + 512) >> 10];
    auto correct = [&](int i, typename Pixel::Channel value, float factor) {
      const float v = value, corrected = v + (v / factor - v) * share[i];
      const float limited = corrected > 0 ? std::min(corrected, static_cast<float>(kFull<Pixel>)) : 0;
      return static_cast<typename Pixel::Channel>(static_cast<int>(limited));
    };
    for (int i = 0; i < size; ++i) {
      Pixel pixel = from[i];
      pixel.red = correct(i, pixel.red, factors.red);
      pixel.green = correct(i, pixel.green, factors.green);
      pixel.blue = correct(i, pixel.blue, factors.blue);
      to[i] = pixel;
    }
  }
}
WIDE void Correct(const Bgra32* from, Bgra32* to, int count, const float* shares, const Factors& factors) {
  CorrectRow(from, to, count, shares, factors);
}
WIDE void Correct(const Rgba64* from, Rgba64* to, int count, const float* shares, const Factors& factors) {
  CorrectRow(from, to, count, shares, factors);
}

}  // namespace

void CWhiteBalanceTintTemp::GetChannelFactors(float temperatureOffset, float tintOffset, float& red,
                                              float& green, float& blue) {
  red = green = blue = 1;
  if (temperatureOffset == 0 && tintOffset == 0) return;
  auto limited = [](float offset) { return offset >= -1 ? std::min(offset, 1.0f) : -1; };
  const float temperature = limited(temperatureOffset), tint = limited(tintOffset);
  const int kelvin =
      4990 - static_cast<int>(temperature > 0 ? temperature * temperature * -45010 : temperature * -3070);
  const Bgr24 body = CColorSystemModel().TemperatureToBGR(kelvin),
              scale = CColorSystemModel::TintToRGB(static_cast<int>(tint * 100));
  const double bodyShare = 1.0 / CColorSystemModel::GetLightLuma(body),
               scaleShare = 1.0 / CColorSystemModel::GetLightLuma(scale);
  auto factor = [&](int ofBody, int ofScale) {
    return static_cast<float>(ofBody * bodyShare * (ofScale * scaleShare));
  };
  red = factor(body.red, scale.red);
  green = factor(body.green, scale.green);
  blue = factor(body.blue, scale.blue);
}

bool CWhiteBalanceTintTemp::Render(const CDIB& source, const CDIB& output,
                                   const CWhiteBalanceTintTempParams& params) {
  Factors factors;
  GetChannelFactors(params.m_fTemperature, params.m_fTint, factors.red, factors.green, factors.blue);
  const float given = params.m_fStrength, amount = std::isfinite(given) ? given : 0;
  return WithPixels<Bgra32, Rgba64>(source, [&]<class Pixel>() {
    std::vector<float> shares(kFull<Pixel> + 1);
    for (int luma = 0; luma <= kFull<Pixel>; ++luma) {
      const float brightness = static_cast<float>(luma) * (1.0f / kFull<Pixel>);
      shares[static_cast<size_t>(luma)] = (1 - std::pow(brightness, 8.0f)) * amount;
    }
    return ForRows(params, output, [&](int y) {
      Correct(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), output.GetWidth(), shares.data(),
              factors);
    });
  });
}
