/*
 * Adds the three shifts to a plane of hue, saturation and lightness, three floats for each pixel,
 * and converts the sums back to RGB. GetHSLPlane has to deliver the plane before the rows start,
 * which then only read it.
 */
#include "filters/tone/HSL.h"

#include "filters/framework/ForRows.h"
#include "imaging/core/HSL.h"
#include "imaging/core/Pixels.h"

bool CHSL::Render(const CDIB& source, const CDIB& output, const CHSLParams& params) {
  const float* plane = GetHSLPlane(params);
  if (!plane) return false;
  // Whole turns change nothing.
  float byHue = static_cast<float>(params.m_nHue % 100) * 0.01F,
        bySaturation = static_cast<float>(params.m_nSaturation) * 0.01F,
        byLightness = static_cast<float>(params.m_nLightness) * 0.01F;
  int width = source.GetWidth();
  return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&](int y) {
      const Pixel* from = PixelRow<Pixel>(source, y);
      Pixel* to = PixelRow<Pixel>(output, y);
      const float* color = plane + size_t{3} * width * y;
      for (int x = 0; x < width; ++x, color += 3) {
        float hue = color[0];
        if (hue != kNoHue) {
          // The shift is less than a whole turn, so one step back is enough: 0.9 + 0.3 becomes
          // 0.2. The mark for no hue must stay as it is, or greys would be given one.
          hue += byHue;
          hue += hue < 0 ? 1.0F : hue > 1 ? -1.0F : 0.0F;
        }
        float saturation = std::clamp(color[1] + bySaturation, 0.0F, 1.0F);
        float lightness = std::clamp(color[2] + byLightness, 0.0F, 1.0F);
        to[x] = from[x];  // for the alpha
        HSLToRGB<kFull<Pixel>>(hue, saturation, lightness, to[x].red, to[x].green, to[x].blue);
      }
    });
  });
}
