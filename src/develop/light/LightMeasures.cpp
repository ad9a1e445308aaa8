// What the light curves can learn from pictures themselves.
#include <algorithm>
#include <cmath>

#include "develop/light/LCELightCurve.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/core/Pixels.h"

namespace {

using ZoneLuminance = CLCELightCurve::ZoneLuminance;

// Of three by three zones, with their means from 0 to 1. Low pictures leave some without pixels.
template <class Pixel>
ZoneLuminance MeasureZones(const CDIB& image) {
  constexpr bool kIsWide = sizeof(typename Pixel::Channel) == 2;
  // A word with a low byte of 0 weighs as much as its high byte would alone: 128 * 256 of 65280 is
  // 128 of 255. Both depths thus give comparable means.
  constexpr double kWhite = kIsWide ? 255 * 256 : 255;
  const int64_t width = image.GetWidth(), height = image.GetHeight();
  double sums[3][3] = {};
  int64_t counts[3][3] = {};
  for (int64_t y = 0; y < height; ++y) {
    const Pixel* row = PixelRow<Pixel>(image, static_cast<int>(y));
    for (int zone = 0; zone < 3; ++zone) {
      // Each zone ends where the next begins, so every column counts once: 10 columns split into
      // 3, 3 and 4. A width below three leaves a zone without columns, and its count stays 0.
      const int64_t first = zone * width / 3, end = (zone + 1) * width / 3;
      double sum = 0;
      for (int64_t x = first; x < end; ++x)
        if constexpr (requires { row->grey; })
          sum += row[x].grey;
        else
          sum += (299 * row[x].red + 587 * row[x].green + 114 * row[x].blue) / 1000.0;
      sums[3 * y / height][zone] += sum / kWhite;
      counts[3 * y / height][zone] += end - first;
    }
  }

  ZoneLuminance zones = {.darkest = 1};
  int found = 0;
  for (int i = 0; i < 9; ++i) {
    if (counts[i / 3][i % 3] == 0) continue;
    const double mean = sums[i / 3][i % 3] / static_cast<double>(counts[i / 3][i % 3]);
    zones.average += mean, ++found;
    zones.darkest = std::min(zones.darkest, mean), zones.brightest = std::max(zones.brightest, mean);
  }
  // This is an average of zones, not of pixels, so a larger zone weighs no more than a smaller
  // one. A picture with any pixels fills at least one zone, which keeps the divisor above 0.
  zones.average /= found;
  // A picture one pixel wide or high has no centre zone and takes the average instead.
  zones.centre = counts[1][1] > 0 ? sums[1][1] / static_cast<double>(counts[1][1]) : zones.average;
  return zones;
}

template <class... Pixels>
bool Measure(const CDIBHandle& image, ZoneLuminance& zones) {
  return image && WithPixels<Pixels...>(*image, [&]<class Pixel>() {
           zones = MeasureZones<Pixel>(*image);
           return true;
         });
}

}  // namespace

bool CLCELightCurve::MeasureZoneLuminance8(const CDIBHandle& image, ZoneLuminance& zones) {
  // MeasureZones takes a Grey8 byte as brightness just as it stands, hence MakeGreysDirect first.
  // A null image skips this and fails in Measure.
  const bool isGrey = image && image->GetPixelFormat() == kFormatGrey8;
  return Measure<Grey8, Bgr24, Bgra32>(isGrey ? MakeGreysDirect(image) : image, zones);
}
bool CLCELightCurve::MeasureZoneLuminance16(const CDIBHandle& image, ZoneLuminance& zones) {
  return Measure<Grey16, Rgba64>(image, zones);
}

double CLCELightCurve::GetImageBrighteningEstimate(const CDIBHandle& image) {
  ZoneLuminance zones;
  if (!MeasureZoneLuminance8(image, zones) && !MeasureZoneLuminance16(image, zones)) return 0;
  // Dark zones raise the estimate steeply: 0.1 for the darkest and 0.3 for the centre give 0.8
  // cubed, or 0.512. A black picture gives 1.
  return std::pow(1 - (zones.darkest + zones.centre) / 2, 3);
}

bool CLCELightCurve::GetCentreWeightedLevels(const CDIBHandle& a, const CDIBHandle& b, double* dark,
                                             double* bright) {
  if (!a || !b) return false;
  if (!dark && !bright) return true;
  const int width = a->GetWidth(), height = a->GetHeight(), middleX = width / 2, middleY = height / 2;
  // A side of one pixel has its middle at 0, by which nearness would divide.
  if (a->GetBitCount() != 8 || b->GetBitCount() != 8 || !a->IsSameSize(b) || middleX == 0 || middleY == 0)
    return false;
  // 1 in the middle and 0 at the edges.
  auto nearness = [](int at, int middle) { return 1 - std::abs(middle - at) / static_cast<double>(middle); };
  double sum = 0, weights = 0;
  for (int y = 0; y < height; ++y) {
    const uint8_t *first = a->GetRow(y), *second = b->GetRow(y);
    const double v = nearness(y, middleY);
    for (int x = 0; x < width; ++x) {
      // The weight is 4 in the middle of the picture, 1 in the middle of row 0 and 0 at the start
      // of that row.
      const double u = nearness(x, middleX), weight = (u * u + v * v) * (u * u + v * v);
      weights += weight;
      sum += weight * (first[x] + second[x]) / 2;
    }
  }
  const double level = sum / weights / 255;
  if (dark) *dark = 1 - level;
  if (bright) *bright = level;
  return true;
}
