// Where the picture has edges, and how much of the sharpness stays there.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "filters/edges/UnsharpPasses.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "platform/Wide.h"

namespace {

template <class Sample>
[[gnu::always_inline]] inline void WriteSlopes(const Sample* below, const Sample* own, const Sample* above,
                                               Sample* to, int count) {
  constexpr auto kFull = static_cast<float>(static_cast<Sample>(-1));
  for (int x = 0; x < count; ++x) {
    int along = 2 * (own[x - 1] - own[x + 1]) + below[x - 1] + above[x - 1] - below[x + 1] - above[x + 1];
    int up = 2 * (below[x] - above[x]) + below[x - 1] + below[x + 1] - above[x - 1] - above[x + 1];
    auto dx = static_cast<float>(along), dy = static_cast<float>(up);
    to[x] = static_cast<Sample>(std::min(std::nearbyint(std::sqrt(dx * dx + dy * dy)), kFull));
  }
}

WIDE void WriteSlopeRow(const uint8_t* below, const uint8_t* own, const uint8_t* above, uint8_t* to,
                        int count) {
  WriteSlopes(below, own, above, to, count);
}
WIDE void WriteSlopeRow(const WORD* below, const WORD* own, const WORD* above, WORD* to, int count) {
  WriteSlopes(below, own, above, to, count);
}

template <class Body>
bool ForReportedRows(const CDIB& image, int count, const Progress& progress, const Body& body) {
  RowLoop loop = LoopOver(image);
  loop.count = count;
  int height = image.GetHeight();
  if (progress.callback)
    loop.report = [=, &progress](int y, int) { return y % 10 != 0 || progress.ReportShare(y, height); };
  return ParallelRows(loop, [&](int y, int) { body(y); });
}

// How much stays sharp, for each value of the map.
std::vector<double> MakeWeights(int amount, int full) {
  std::vector<double> weights(full + 1, 1.0);
  double width = amount * 0.01;
  if (width <= 0) return weights;
  for (int i = 0; i <= full; ++i) {
    double edge = full == 255 ? i / 255.0 : i * (1.0 / 65535);
    weights[i] = std::clamp(1.3 - 1.5 * std::exp(-edge / width), 0.0, 1.0);
  }
  return weights;
}

template <class Pixel>
void MixChannels(const Pixel& source, Pixel& pixel, double weight, bool showsMap) {
  using Sample = typename Pixel::Channel;
  constexpr int kColors = sizeof(Pixel) == sizeof(Sample) ? 1 : 3;
  const auto* from = reinterpret_cast<const Sample*>(&source);
  auto* to = reinterpret_cast<Sample*>(&pixel);
  for (int i = 0; i < kColors; ++i) {
    double value = showsMap ? weight * kFull<Pixel> : from[i] * (1 - weight) + to[i] * weight;
    to[i] = static_cast<Sample>(std::lrint(static_cast<float>(value)));
  }
}

}  // namespace

bool MakeSlopeMap(const CDIB& greys, CDIBHandle& map, const Progress& progress) {
  map = NewDIB(greys.GetShape());
  if (!map) return false;
  bool done = WithPixels<Grey8, Grey16>(greys, [&]<class Pixel>() {
    int width = greys.GetWidth(), height = greys.GetHeight();
    auto row = [&](const CDIB& image, int y) { return &PixelRow<Pixel>(image, y)->grey; };
    return ForReportedRows(greys, height, progress, [&](int y) {
      // The outermost pixels have no neighbours to differ from.
      std::memset(map->GetRow(y), 0, sizeof(Pixel) * width);
      if (y == 0 || y == height - 1 || width < 3) return;
      WriteSlopeRow(row(greys, y - 1) + 1, row(greys, y) + 1, row(greys, y + 1) + 1, row(*map, y) + 1,
                    width - 2);
    });
  });
  if (!done) map.Release();
  return done;
}

bool KeepEdges(const CDIB& source, const CDIB& output, const CDIB& map, const LocalRegion& region,
               const UnsharpMaskFields& params, const Progress& progress) {
  bool coversSource = map.GetSize() == source.GetSize(), coversOutput = map.GetSize() == output.GetSize();
  int bits = map.GetBitCount();
  if ((!coversSource && !coversOutput) || (bits != 8 && bits != 16)) return true;
  int mapX = coversSource ? region.x : 0, mapY = coversSource ? region.y : 0;
  std::vector<double> weights = MakeWeights(params.m_nMaskAmount, bits == 8 ? 255 : 65535);
  return WithPixels<Bgr24, Bgra32, Rgba64, Grey8, Grey16>(output, [&]<class Pixel>() {
    return ForReportedRows(output, region.endRow, progress, [&](int y) {
      const uint8_t* edges8 = map.GetRow(mapY + y);
      const WORD* edges16 = reinterpret_cast<const WORD*>(edges8);
      const Pixel* from = PixelRow<Pixel>(source, region.y + y);
      Pixel* to = PixelRow<Pixel>(output, y);
      for (int x = region.first; x < region.endColumn; ++x) {
        int edge = bits == 8 ? edges8[mapX + x] : edges16[mapX + x];
        MixChannels(from[region.x + x], to[x], weights[edge], params.m_bShowMask);
      }
    });
  });
}
