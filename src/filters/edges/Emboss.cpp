#include "filters/edges/Emboss.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "filters/framework/ForRows.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "platform/Wide.h"

namespace {

struct Light {
  int x, y, z;     // where it comes from
  int slope;       // the height of the surface's normal: the lower, the deeper the relief
  uint8_t onFlat;  // what even areas look like
};

Light MakeLight(const EmbossFields& params) {
  double elevation = params.m_nElevation * 0.005555555555555556 * std::numbers::pi,
         azimuth = params.m_nAzimuth * 0.005555555555555556 * std::numbers::pi;
  auto scale = [](double part) { return static_cast<int>(part * 255.9); };
  int height = scale(std::sin(elevation));
  return {.x = scale(std::cos(azimuth) * std::cos(elevation)),
          .y = scale(std::sin(azimuth) * std::cos(elevation)),
          .z = height,
          .slope = 1530 / std::max(1, params.m_nDepth),
          .onFlat = static_cast<uint8_t>(height)};
}

WIDE void EmbossRow(const uint8_t* below, const uint8_t* own, const uint8_t* above, uint8_t* to, int count,
                    const Light& light) {
  int towards = light.slope * light.z, square = light.slope * light.slope;
  for (int x = 0; x < count; ++x) {
    int along = below[x - 1] + own[x - 1] + above[x - 1] - below[x + 1] - own[x + 1] - above[x + 1];
    int up = above[x - 1] + above[x] + above[x + 1] - below[x - 1] - below[x] - below[x + 1];
    int shade = along * light.x + up * light.y + towards;
    double length = std::sqrt(static_cast<double>(along * along + up * up + square));
    int value =
        static_cast<int>(std::max(shade, 0) / std::max(length, 1.0));  // 0 where the deepest relief is flat
    to[x] = along == 0 && up == 0 ? light.onFlat : static_cast<uint8_t>(value);
  }
}

bool EmbossGreys(const CDIB& greys, const CDIB& output, const CEmbossParams& params) {
  const Light light = MakeLight(params);
  int width = greys.GetWidth(), height = greys.GetHeight();
  Progress progress = params;
  return ForRows(
      params, output,
      [&](int y) {
        uint8_t* to = output.GetRow(y);
        std::memset(to, light.onFlat, width);
        if (y == 0 || y == height - 1 || width < 3) return;
        EmbossRow(greys.GetRow(y - 1) + 1, greys.GetRow(y) + 1, greys.GetRow(y + 1) + 1, to + 1, width - 2,
                  light);
      },
      [&](int y, int) { return progress.Report(y + 1, height); });
}

}  // namespace

CDIBHandle CEmboss::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  const CEmbossParams& params = Own(allParams);
  CDIBHandle greys = ConvertDIBToFormat(source, kFormatGrey8);
  CDIBHandle output = greys ? NewDIB(MakeShape(kFormatGrey8, greys->GetSize())) : greys;
  if (!output || !EmbossGreys(*greys, *output, params)) return {};
  return params.m_bConvertToSourceFormat ? ConvertDIBToFormat(output, source->GetPixelFormat()) : output;
}
