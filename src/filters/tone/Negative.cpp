/*
 * Inverts either the colour table or the pixels, never both. Render sends images of up to 8 bits
 * to InvertColorTable, unless their table is a plain ramp of 256 greys; then, and at greater
 * depths, it inverts the channels row by row.
 */
#include "filters/tone/Negative.h"

#include <algorithm>

#include "filters/framework/ForRows.h"
#include "imaging/processing/LevelTables.h"

namespace {

// Whether each pixel is its own grey.
bool IsPlainRamp(const CDIB& image) {
  const RGBQUAD* colors = image.GetPalette();
  if (image.GetPixelFormat() != kFormatGrey8 || image.GetNumColors() != 256) return false;
  for (int i = 0; i < 256; ++i)
    if (colors[i].rgbGreen != i) return false;
  return true;
}

// The indexes are copied unchanged and only the colours they stand for turn: a table of red and
// white becomes cyan and black.
bool InvertColorTable(const CDIB& source, const CDIB& output, const Progress& progress) {
  if (!progress.Report(0, 1)) return false;
  std::transform(source.GetPalette(), source.GetPalette() + source.GetNumColors(), output.GetPalette(),
                 [](RGBQUAD color) {
                   for (uint8_t* part : {&color.rgbBlue, &color.rgbGreen, &color.rgbRed})
                     *part = static_cast<uint8_t>(255 - *part);
                   return color;
                 });
  const auto length = static_cast<size_t>(RowBytes(source.GetWidth(), source.GetBitCount()));
  for (int y = 0; y < source.GetHeight(); ++y) std::copy_n(source.GetRow(y), length, output.GetRow(y));
  return progress.Report(0, 1);
}

// Greys have a single channel and need this overload, which wins over the template for Grey8.
Grey8 Invert(Grey8 pixel) { return {static_cast<uint8_t>(255 - pixel.grey)}; }
template <class Pixel>
Pixel Invert(Pixel pixel) {
  // Full scale depends on the pixel type: 200 becomes 55 with 8 bits and 65335 with 16. Alpha is
  // not in the list and stays.
  for (auto* channel : {&pixel.red, &pixel.green, &pixel.blue})
    *channel = static_cast<typename Pixel::Channel>(kFull<Pixel> - *channel);
  return pixel;
}

}  // namespace

bool CNegative::Render(const CDIB& source, const CDIB& output, const CNegativeParams& params) {
  // In a table of colours, or of a few greys, the index from the other end is any colour, or none.
  if (source.GetBitCount() <= 8 && !IsPlainRamp(source)) return InvertColorTable(source, output, params);
  return WithPixels<Grey8, Bgr24, Rgba64>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&](int y) {
      MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), source.GetWidth(),
             [](Pixel pixel) { return Invert(pixel); });
    });
  });
}
