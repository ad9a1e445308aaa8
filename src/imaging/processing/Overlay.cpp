#include "imaging/processing/Overlay.h"

#include <algorithm>

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

void SetKey(OverlayParams& params, Bgr24 color) {
  params.keyRed = color.red, params.keyGreen = color.green, params.keyBlue = color.blue;
}
void SetKey(OverlayParams& params, Grey8 color) {
  params.keyRed = params.keyGreen = params.keyBlue = color.grey;
}

bool IsKey(const OverlayParams& params, Bgr24 color) {
  return params.keyRed == color.red && params.keyGreen == color.green && params.keyBlue == color.blue;
}
bool IsKey(const OverlayParams& params, Grey8 color) { return params.keyBlue == color.grey; }

// Blends `count` pixels.
template <class Pixel>
void DrawRow(const Pixel* base, const Pixel* overlay, Pixel* to, int count, const OverlayParams& params) {
  const unsigned opacity = std::min(params.opacity, 100u);
  auto blend = [=](uint8_t below, uint8_t above) {
    return static_cast<uint8_t>(((100 - opacity) * below + opacity * above) / 100);
  };
  for (int x = 0; x < count; ++x) {
    if (params.useKey && IsKey(params, overlay[x])) {
      to[x] = base[x];
    } else if constexpr (requires { base->grey; }) {
      to[x] = {blend(base[x].grey, overlay[x].grey)};
    } else {
      to[x] = {blend(base[x].blue, overlay[x].blue), blend(base[x].green, overlay[x].green),
               blend(base[x].red, overlay[x].red)};
    }
  }
}

template <class Pixel>
bool Draw(const CDIB& result, const CDIB& source, const CDIB& overlay, OverlayParams& params,
          const Progress& progress) {
  const int width = source.GetWidth(), height = source.GetHeight();
  const int64_t length = overlay.GetWidth(), rows = overlay.GetHeight();
  const bool isEmpty = length == 0 || rows == 0;
  if (params.keyFromOverlay && !isEmpty) SetKey(params, *PixelRow<Pixel>(overlay, overlay.GetHeight() - 1));

  RowLoop loop = LoopOver(source);
  if (progress.callback) {
    if (height > 0 && !progress.Report(1, height)) return false;
    loop.threads = 1;
    loop.report = [=](int row, int) { return row + 1 == height || progress.Report(row + 2, height); };
  }
  return ParallelRows(loop, [&](int y, int) {
    const auto* base = PixelRow<Pixel>(source, y);
    auto* to = PixelRow<Pixel>(result, y);
    if (to != base) std::copy_n(base, width, to);
    const int64_t row = params.tile ? y % std::max<int64_t>(rows, 1) : int64_t{y} - params.y;
    if (isEmpty || row < 0 || row >= rows) return;
    const auto* above = PixelRow<Pixel>(overlay, static_cast<int>(row));
    // One tile after the other; without tiles there is just the one.
    for (int64_t left = params.tile ? 0 : params.x; left < width; left += length) {
      int64_t first = std::max<int64_t>(left, 0), end = std::min<int64_t>(left + length, width);
      if (first < end)
        DrawRow(base + first, above + (first - left), to + first, static_cast<int>(end - first), params);
      if (!params.tile) break;
    }
  });
}

}  // namespace

bool IP_DrawOverlayImage(const CDIBHandle& result, const CDIBHandle& source, const CDIBHandle& overlay,
                         OverlayParams& params, const Progress& progress) {
  if (!result || !source || !overlay || result->GetWidth() < source->GetWidth() ||
      result->GetHeight() < source->GetHeight() || result->GetPixelFormat() != source->GetPixelFormat() ||
      overlay->GetPixelFormat() != source->GetPixelFormat())
    return false;
  return WithPixels<Bgr24, Grey8>(
      *source, [&]<class Pixel>() { return Draw<Pixel>(*result, *source, *overlay, params, progress); });
}

CDIBHandle DrawOverlayDIB(const CDIBHandle& base, const CDIBHandle& overlay, OverlayParams& params,
                          const Progress& progress) {
  if (!base || !overlay) return {};
  auto convert = [isGrey = base->IsGrey()](const CDIBHandle& image) {
    CDIBHandle converted = ConvertDIBToFormat(image, isGrey ? kFormatGrey8 : kFormat24);
    return isGrey && converted ? MakeGreysDirect(converted) : converted;
  };
  CDIBHandle source = convert(base), above = convert(overlay);
  if (!source || !above) return {};
  CDIBHandle result = NewDIB(MakeShape(source->GetPixelFormat(), source->GetSize()));
  return IP_DrawOverlayImage(result, source, above, params, progress) ? result : CDIBHandle();
}
