#include "filters/artistic/AntialiasAroundCircle.h"

#include <cmath>

#include "filters/framework/ForRows.h"
#include "imaging/core/Pixels.h"

bool CAntialiasAroundCircle::Render(const CDIB& source, const CDIB& output,
                                    const CAntialiasAroundCircleParams& params) {
  const int width = source.GetWidth(), height = source.GetHeight();
  const double centreX = width * 0.5, centreY = height * 0.5;
  const double radius = std::min(width, height) * 0.47619047619047616;
  const int reach = static_cast<int>(radius);
  const Bgr24 color = {GetBValue(params.m_clrOutside), GetGValue(params.m_clrOutside),
                       GetRValue(params.m_clrOutside)};
  return WithPixels<Bgr24>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&](int y) {
      const Pixel* from = PixelRow<Pixel>(source, y);
      Pixel* to = PixelRow<Pixel>(output, y);
      for (int x = 0; x < width; ++x) {
        double dx = x - centreX, dy = y - centreY;
        double share = std::clamp(std::sqrt(dx * dx + dy * dy) - radius, 0.0, 1.0);
        // Only in tiny pictures does this reach into the circle.
        if (std::abs(x - width / 2) >= reach && std::abs(y - height / 2) >= reach) share = 1;
        auto mix = [=](uint8_t inside, uint8_t outside) {
          return static_cast<uint8_t>(inside * (1 - share) + outside * share);
        };
        to[x] = {mix(from[x].blue, color.blue), mix(from[x].green, color.green), mix(from[x].red, color.red)};
      }
    });
  });
}
