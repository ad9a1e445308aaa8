/*
 * Divides the colour of a light out of a picture. GetChannelFactors makes a factor for each
 * channel from two offsets, using the black body and the tint of CColorSystemModel. Render works
 * out once for each brightness how much of the correction applies, then runs Correct over the
 * rows, which all read the same table.
 */
#include "develop/color/WhiteBalanceTintTemp.h"

#include <cmath>
#include <cstddef>
#include <cstring>

#include "develop/color/ColorSystemModel.h"
#include "filters/framework/ForRows.h"
#include "platform/Wide.h"

namespace {

struct Factors {
  float red, green, blue;
};

// `shares` tells for each brightness how much of the correction a pixel gets. Pixels are read as whole
// numbers, and limited as such: only then the compiler makes the loop wide.
template <class Pixel, class Whole>
[[gnu::always_inline]] inline void CorrectRow(const Pixel* __restrict from, Pixel* __restrict to, int count,
                                              const float* __restrict shares, Factors factors) {
  static_assert(sizeof(Pixel) == sizeof(Whole));
  for (int i = 0; i < count; ++i) {
    Whole pixel;
    std::memcpy(&pixel, from + i, sizeof(pixel));
    // Offsets in bytes become shifts, which fits a machine that stores the lowest byte first.
    auto get = [&](size_t offset) { return static_cast<int32_t>(pixel >> 8 * offset & kFull<Pixel>); };
    const int32_t red = get(offsetof(Pixel, red)), green = get(offsetof(Pixel, green)),
                  blue = get(offsetof(Pixel, blue));
    // The weights add up to 1024, so white gives exactly kFull and the index stays within the
    // kFull + 1 shares.
    const float share = shares[(306 * red + 601 * green + 117 * blue + 512) >> 10];
    auto correct = [&](int32_t value, float factor, size_t offset) {
      // A share of 1 divides in full, 0 changes nothing. For 200 with a factor of 1.25 and a share
      // of 0.5: 200 + (160 - 200) * 0.5 = 180.
      const float v = static_cast<float>(value), corrected = v + (v / factor - v) * share;
      return static_cast<Whole>(std::clamp(static_cast<int32_t>(corrected), 0, kFull<Pixel>)) << 8 * offset;
    };
    // Alpha is taken over as it was.
    pixel = (pixel & Whole{kFull<Pixel>} << 8 * offsetof(Pixel, alpha)) |
            correct(red, factors.red, offsetof(Pixel, red)) |
            correct(green, factors.green, offsetof(Pixel, green)) |
            correct(blue, factors.blue, offsetof(Pixel, blue));
    std::memcpy(static_cast<void*>(to + i), &pixel, sizeof(pixel));
  }
}
WIDE void Correct(const Bgra32* __restrict from, Bgra32* __restrict to, int count,
                  const float* __restrict shares, const Factors& factors) {
  CorrectRow<Bgra32, uint32_t>(from, to, count, shares, factors);
}
WIDE void Correct(const Rgba64* __restrict from, Rgba64* __restrict to, int count,
                  const float* __restrict shares, const Factors& factors) {
  CorrectRow<Rgba64, uint64_t>(from, to, count, shares, factors);
}

}  // namespace

void CWhiteBalanceTintTemp::GetChannelFactors(float temperatureOffset, float tintOffset, float& red,
                                              float& green, float& blue) {
  red = green = blue = 1;
  // The light of 4990 K needn't be exactly white, so without this line no offset could still
  // change the picture.
  if (temperatureOffset == 0 && tintOffset == 0) return;
  // An offset that is no number fails the comparison and counts as -1.
  auto limited = [](float offset) { return offset >= -1 ? std::min(offset, 1.0f) : -1; };
  const float temperature = limited(temperatureOffset), tint = limited(tintOffset);
  // Goes from 1920 K at -1 through 4990 K at 0 to 50000 K at 1. Upwards the offset is squared: 0.5
  // gives 4990 + 11252 = 16242 K. Downwards it is even: -0.5 gives 3455 K.
  const int kelvin =
      4990 - static_cast<int>(temperature > 0 ? temperature * temperature * -45010 : temperature * -3070);
  const Bgr24 body = CColorSystemModel().TemperatureToBGR(kelvin),
              scale = CColorSystemModel::TintToRGB(static_cast<int>(tint * 100));
  // Dividing by luma keeps brightness about the same. A full tint of 100 has 155, 255, 155 with a
  // luma of 213, so green is divided by about 1.197 and the others by about 0.728, apart from the
  // body's part.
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
  // Beyond this every channel is at its end, and the numbers would be too large for whole ones.
  constexpr float kMost = 10000;
  const float given = params.m_fStrength,
              amount = std::isfinite(given) ? std::clamp(given, -kMost, kMost) : 0;
  return WithPixels<Bgra32, Rgba64>(source, [&]<class Pixel>() {
    std::vector<float> shares(kFull<Pixel> + 1);
    for (int luma = 0; luma <= kFull<Pixel>; ++luma) {
      const float brightness = static_cast<float>(luma) * (1.0f / kFull<Pixel>);
      // The eighth power spares highlights: half brightness still gets 0.996 of the amount, 0.9
      // gets about 0.57 and white nothing.
      shares[static_cast<size_t>(luma)] = (1 - std::pow(brightness, 8.0f)) * amount;
    }
    return ForRows(params, output, [&](int y) {
      // The width is that of the output, so the source must be at least as wide and high.
      Correct(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), output.GetWidth(), shares.data(),
              factors);
    });
  });
}
