/*
 * Two filters that compute each pixel from its own channels alone. Both turn their parameters into
 * fixed weights before the rows start, let WithPixels pick the pixel type, and map every row with
 * one lambda. Results are clamped to the channel's range, and alpha passes through because the
 * lambdas change only red, green and blue.
 */
#include "filters/tone/ColorMixing.h"

#include <algorithm>

#include "filters/framework/ForRows.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/LevelTables.h"

bool CChannelMixer::Render(const CDIB& source, const CDIB& output, const CChannelMixerParams& params) {
  const double red = params.m_nRed * 0.01, green = params.m_nGreen * 0.01, blue = params.m_nBlue * 0.01;
  return WithPixels<Bgr24, Bgra32, Rgba64>(source, [&]<class Pixel>() {
    // The offset is given in levels of 8 bits: 10 becomes 2560 for channels of 16 bits.
    const int64_t offset = int64_t{params.m_nOffset} * (kFull<Pixel> == 255 ? 1 : 256);
    auto mix = [=](Pixel pixel) {
      int64_t grey = SaturateToInt(red * pixel.red + blue * pixel.blue + green * pixel.green + 0.5);
      pixel.red = pixel.green = pixel.blue =
          static_cast<typename Pixel::Channel>(std::clamp<int64_t>(grey + offset, 0, kFull<Pixel>));
      return pixel;
    };
    return ForRows(params, output, [&](int y) {
      MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), source.GetWidth(), mix);
    });
  });
}

bool CSaturation::Render(const CDIB& source, const CDIB& output, const CSaturationParams& params) {
  const double factor = (double{1} * params.m_nAmount + 100) * 0.01;
  // The shares add up to 256, which the shift by 8 divides out. An amount of 0 gives weights of 0
  // and leaves the pixel alone, -100 leaves only the grey, and 100 doubles the channels and
  // subtracts the grey once.
  auto weigh = [=](int share) { return int64_t{SaturateToInt((1 - factor) * share)}; };
  const int64_t red = weigh(79), green = weigh(156), blue = weigh(21);
  return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
    auto saturate = [=](Pixel pixel) {
      const auto grey = static_cast<double>((red * pixel.red + green * pixel.green + blue * pixel.blue) >> 8);
      for (auto* channel : {&pixel.red, &pixel.green, &pixel.blue})
        *channel = static_cast<typename Pixel::Channel>(
            std::clamp<double>(*channel * factor + grey, 0, kFull<Pixel>));
      return pixel;
    };
    return ForRows(params, output, [&](int y) {
      MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), source.GetWidth(), saturate);
    });
  });
}
