#include "filters/edges/GlowingEdges.h"

#include <algorithm>
#include <cmath>

#include "filters/framework/ForRows.h"
#include "imaging/compositing/BlendRows.h"
#include "imaging/core/Pixels.h"

namespace {

// How much of the colour an edge of each steepness gets: from some steepness on all of it.
std::array<uint8_t, 256> MakeOpacities(int intensity) {
  std::array<uint8_t, 256> opacities;
  double shift = std::clamp(intensity, 1, 1000) * 0.001 * 0.44999999999999996 - 0.7;
  for (int i = 0; i < 256; ++i) {
    double glow = std::pow(0.1, (i * 0.00392156862745098 + shift) * -2.0);
    opacities[i] = static_cast<uint8_t>(std::min(i + 900 * static_cast<int>(2.4 * glow), 255));
  }
  return opacities;
}

}  // namespace

bool CGlowingEdges::Render(const CDIB& source, const CDIB& output, const CGlowingEdgesParams& params) {
  if (source.GetBitCount() != 24) return false;
  CDIBHandle slopes = GetSobel(params);
  if (!m_bCacheEnabled) ClearCaches();
  if (!slopes) return false;

  constexpr int kBlock = 1024;
  COLORREF color = params.m_clrColor;
  const Bgr24 glow = {static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8),
                      static_cast<uint8_t>(color)};
  const std::vector<Bgr24> colors(kBlock, glow);
  const std::array<uint8_t, 256> opacityOf = MakeOpacities(params.m_nIntensity);
  int width = source.GetWidth(), height = source.GetHeight();
  auto draw = [&](int y) {
    const Bgr24* edges = PixelRow<Bgr24>(*slopes, y);
    Bgr24* to = std::copy_n(PixelRow<Bgr24>(source, y), width, PixelRow<Bgr24>(output, y)) - width;
    RandomSequence unused(0);
    for (int first = 0; first < width; first += kBlock) {
      uint8_t opacities[kBlock];
      int count = std::min(kBlock, width - first);
      for (int x = 0; x < count; ++x) {
        const Bgr24& edge = edges[first + x];
        opacities[x] = opacityOf[(edge.blue + edge.green + edge.red) / 3];
      }
      BlendRow(to + first, colors.data(), opacities, count, {}, unused);
    }
  };
  Progress progress = params;
  return ForRows(params, output, draw,
                 [&](int, int finished) { return progress.ReportShare(finished, height); });
}
