/*
 * Lifts the fine texture off one area and lays it on another. CExtractTexture turns each pixel's
 * deviation from the given mean into a grey around kMiddle, and CRepair subtracts kMiddle again
 * and adds the rest to each channel of the smooth base. Both must therefore use the same kMiddle
 * and the same depth.
 */
#include "develop/retouch/RepairFilters.h"

#include <algorithm>

#include "filters/framework/ForRows.h"
#include "imaging/core/Pixels.h"

namespace {

template <class Pixel>
constexpr int kMiddle = kFull<Pixel> / 2 + 1;

template <class Pixel>
typename Pixel::Channel ToChannel(int64_t value) {
  return static_cast<typename Pixel::Channel>(std::clamp<int64_t>(value, 0, kFull<Pixel>));
}

}  // namespace

bool CExtractTexture::Render(const CDIB& source, const CDIB& output, const CExtractTextureParams& params) {
  return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
    // With a full value of 255 the middle is 128: at a mean of 100, a pixel averaging 110 becomes
    // 138, and CRepair later adds 10 to the base.
    const int64_t middle = int64_t{kMiddle<Pixel>} - params.m_nMeanBrightness;
    return ForRows(params, output, [&](int y) {
      const Pixel* from = PixelRow<Pixel>(source, y);
      Pixel* to = PixelRow<Pixel>(output, y);
      for (int x = 0, width = output.GetWidth(); x < width; ++x) {
        to[x] = from[x];
        to[x].blue = to[x].green = to[x].red =
            ToChannel<Pixel>((from[x].blue + from[x].green + from[x].red) / 3 + middle);
      }
    });
  });
}

bool CRepair::Render(const CDIB& source, const CDIB& output, const CRepairParams& params) {
  const CDIBHandle &texture = params.m_dibTexture, &base = params.m_dibSmooth;
  const DIBShape shape = source.GetShape();
  // Rows of all three pictures are read with one pixel type and one width, so a differing shape
  // must end here.
  if (!texture || !texture->HasShape(shape) || !base || !base->HasShape(shape)) return false;
  return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&](int y) {
      const Pixel *grain = PixelRow<Pixel>(*texture, y), *from = PixelRow<Pixel>(*base, y);
      Pixel* to = PixelRow<Pixel>(output, y);
      for (int x = 0, width = output.GetWidth(); x < width; ++x) {
        // One channel is enough, since the texture is grey.
        const int change = grain[x].blue - kMiddle<Pixel>;
        to[x] = from[x];
        for (auto channel : {&Pixel::blue, &Pixel::green, &Pixel::red})
          to[x].*channel = ToChannel<Pixel>(from[x].*channel + change);
      }
    });
  });
}
