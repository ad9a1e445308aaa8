#include "imaging/processing/SpreadColors.h"

#include <algorithm>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

// Each pixel is the mean of four, as far as they are there.
template <class Pixel>
void HalveRow(const Pixel* lower, const Pixel* upper, int width, Pixel* half) {
  using Channel = typename Pixel::Channel;
  for (int x = 0; x < width; x += 2) {
    const int next = std::min(x + 1, width - 1);
    float red = 0, green = 0, blue = 0, alpha = 0;
    for (const Pixel& pixel : {lower[x], lower[next], upper[x], upper[next]}) {
      const auto share = static_cast<float>(pixel.alpha);
      red += share * pixel.red, green += share * pixel.green, blue += share * pixel.blue;
      alpha += share;
    }
    const float part = alpha > 0 ? 1 / alpha : 0;
    Pixel& mean = half[x / 2];
    mean.red = static_cast<Channel>(red * part + 0.5f);
    mean.green = static_cast<Channel>(green * part + 0.5f);
    mean.blue = static_cast<Channel>(blue * part + 0.5f);
    mean.alpha = static_cast<Channel>(std::min<float>(alpha, kFull<Pixel>));
  }
}

// The colour at a place between four pixels, the first of which is three times as near in each direction.
template <class Pixel>
Pixel Between(const Pixel& a, const Pixel& b, const Pixel& c, const Pixel& d) {
  auto mix = [](int first, int second, int third, int fourth) {
    return static_cast<typename Pixel::Channel>((9 * first + 3 * (second + third) + fourth + 8) / 16);
  };
  Pixel mixed = a;
  mixed.red = mix(a.red, b.red, c.red, d.red);
  mixed.green = mix(a.green, b.green, c.green, d.green);
  mixed.blue = mix(a.blue, b.blue, c.blue, d.blue);
  return mixed;
}

template <class Pixel>
void FillRow(Pixel* row, int width, const Pixel* near, const Pixel* far, int halfWidth) {
  using Channel = typename Pixel::Channel;
  // The colour of a pixel that is almost transparent has too few levels to count on.
  constexpr int kSure = kFull<Pixel> / 8;
  for (int x = 0; x < width; ++x) {
    Pixel& pixel = row[x];
    if (pixel.alpha < kSure) {
      const int at = x / 2, beside = std::clamp(x % 2 ? at + 1 : at - 1, 0, halfWidth - 1);
      const Pixel around = Between(near[at], near[beside], far[at], far[beside]);
      auto mix = [&](int own, int other) {
        return static_cast<Channel>(other + (own - other) * pixel.alpha / kSure);
      };
      pixel.red = mix(pixel.red, around.red);
      pixel.green = mix(pixel.green, around.green);
      pixel.blue = mix(pixel.blue, around.blue);
    }
    pixel.alpha = kFull<Pixel>;
  }
}

// What is missing comes from the image at half the size, which is filled in the same way before.
template <class Pixel>
bool Spread(const CDIBHandle& image) {
  const int width = image->GetWidth(), height = image->GetHeight();
  const int halfWidth = (width + 1) / 2, halfHeight = (height + 1) / 2;
  if (IsAlphaOpaque(image)) return true;
  const CDIBHandle half = NewDIB(MakeShape(Pixel::kFormat, {halfWidth, halfHeight}));
  if (!half) return false;
  const bool isHalved = ParallelRows(LoopOver(*half), [&](int y, int) {
    const int next = std::min(2 * y + 1, height - 1);
    HalveRow(PixelRow<Pixel>(*image, 2 * y), PixelRow<Pixel>(*image, next), width, PixelRow<Pixel>(*half, y));
  });
  if (!isHalved || ((width > 1 || height > 1) && !Spread<Pixel>(half))) return false;
  return ParallelRows(LoopOver(*image), [&](int y, int) {
    const int at = y / 2, beside = std::clamp(y % 2 ? at + 1 : at - 1, 0, halfHeight - 1);
    FillRow(PixelRow<Pixel>(*image, y), width, PixelRow<Pixel>(*half, at), PixelRow<Pixel>(*half, beside),
            halfWidth);
  });
}

}  // namespace

bool SpreadColors(const CDIBHandle& image) {
  return image && WithPixels<Bgra32, Rgba64>(*image, [&]<class Pixel>() { return Spread<Pixel>(image); });
}
