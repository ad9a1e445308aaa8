/*
 * Three filters that reduce each pixel to one brightness and let it choose the result: the pixel
 * or its inverse, black or white, or an entry of a table of 256 colours. CSolarize and CThreshold
 * share the plain mean, while CColorize weighs the channels. CThreshold and CColorize also
 * describe their output's shape, which has to fit the bytes their Render writes.
 */
#include "filters/tone/PointFilters.h"

#include <cstdlib>

#include "filters/framework/ForRows.h"
#include "imaging/core/HSL.h"
#include "imaging/core/Pixels.h"

namespace {

int Mean(const Bgr24& pixel) { return (pixel.blue + pixel.green + pixel.red) / 3; }

}  // namespace

bool CSolarize::Render(const CDIB& source, const CDIB& output, const CSolarizeParams& params) {
  int threshold = std::clamp(params.m_nThreshold, 0, 255);
  return WithPixels<Bgr24>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&](int y) {
      const Bgr24* from = PixelRow<Bgr24>(source, y);
      Bgr24* to = PixelRow<Bgr24>(output, y);
      for (int x = 0; x < source.GetWidth(); ++x) {
        int mean = Mean(from[x]);
        // A mean equal to the threshold is left alone in both modes, so 255 with m_bInvertAbove,
        // or 0 without it, changes nothing.
        bool inverts = params.m_bInvertAbove ? mean > threshold : mean < threshold;
        // XOR with 255 is the same as 255 minus the value, so 200 becomes 55; XOR with 0 keeps it.
        auto flip = static_cast<uint8_t>(inverts ? 255 : 0);
        to[x] = {static_cast<uint8_t>(from[x].blue ^ flip), static_cast<uint8_t>(from[x].green ^ flip),
                 static_cast<uint8_t>(from[x].red ^ flip)};
      }
    });
  });
}

bool CThreshold::Render(const CDIB& source, const CDIB& output, const CThresholdParams& params) {
  auto write = [&]<class Pixel>(int y, const auto& level) {
    const Pixel* from = PixelRow<Pixel>(source, y);
    uint8_t* to = output.GetRow(y);
    // Goes by bytes, as all channels of a pixel get the same value: three for Bgr24, one for
    // Grey8.
    for (int x = 0; x < source.GetWidth(); ++x, to += sizeof(Pixel))
      std::fill_n(to, sizeof(Pixel), static_cast<uint8_t>(level(from[x]) > params.m_nThreshold ? 255 : 0));
  };
  Progress progress = params;
  auto report = [&](int y, int finished) {
    // Rows not divisible by 10 return true without asking, so this callback can pass on a stop
    // only at every tenth row.
    return y % 10 != 0 || progress.ReportShare(finished, source.GetHeight(), PerCents::kWholeEnds);
  };
  switch (source.GetPixelFormat()) {
    case kFormat24:
      return ForRows(
          params, output, [&](int y) { write.template operator()<Bgr24>(y, Mean); }, report);
    case kFormatGrey8:
      return ForRows(
          params, output,
          [&](int y) { write.template operator()<Grey8>(y, [](Grey8 pixel) { return pixel.grey; }); },
          report);
    default: return false;
  }
}

DIBShape CThreshold::GetOutputShape(const CDIBHandle& source, const CFilterParams* /*params*/) const {
  // Names no palette: the 0 and 255 that Render writes are greys, not indexes into the source's
  // colours.
  return {.width = source->GetWidth(), .height = source->GetHeight(), .bits = source->GetBitCount()};
}

bool CColorize::Render(const CDIB& source, const CDIB& output, const CColorizeParams& params) {
  // Hues go round in 100 steps: -30 becomes 70 and 130 becomes 30. The second remainder is needed
  // because the first keeps the minus sign.
  int hue = params.m_nHue < 0 || params.m_nHue > 100 ? (params.m_nHue % 100 + 100) % 100 : params.m_nHue;
  float saturation = static_cast<float>(std::clamp(params.m_nSaturation, 0, 100)) * 0.01F;
  Bgr24 colors[256];
  // The factor is 1/256, so level 128 gives a lightness of exactly 0.5 and level 255 stays just
  // below 1.
  for (int i = 0; i < 256; ++i)
    HSLToRGB8(static_cast<float>(hue) * 0.01F, saturation, static_cast<float>(i) * 0.00390625F, colors[i].red,
              colors[i].green, colors[i].blue);
  return WithPixels<Grey8, Bgr24>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&](int y) {
      const Pixel* from = PixelRow<Pixel>(source, y);
      Bgr24* to = PixelRow<Bgr24>(output, y);
      for (int x = 0; x < source.GetWidth(); ++x) {
        if constexpr (std::is_same_v<Pixel, Grey8>) {
          to[x] = colors[from[x].grey];
        } else {
          // The weights add up to 1000 and the 500 rounds: pure red gives 76745 / 1000 = 76. White
          // gives 255, so the index never leaves the table.
          to[x] = colors[(from[x].green * 587 + from[x].red * 299 + (from[x].blue * 114 + 500)) / 1000];
        }
      }
    });
  });
}

DIBShape CColorize::GetOutputShape(const CDIBHandle& source, const CFilterParams* /*params*/) const {
  // Bits are left at the shape's default and not taken from the source, since Render writes Bgr24
  // even for greys of 8 bits.
  return {.width = source->GetWidth(), .height = source->GetHeight()};
}
