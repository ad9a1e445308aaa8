#include "filters/artistic/Clouds.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "filters/artistic/PerlinNoise.h"
#include "filters/framework/ForRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/core/SaturateToInt.h"

namespace {

// More octaves than these can't be told apart, and would only take their time.
constexpr int kMostOctaves = 1000;

}  // namespace

bool CClouds::Render(const CDIB& source, const CDIB& output, const CCloudParams& params) {
  if (source.GetBitCount() != 24) return false;
  const int width = source.GetWidth(), octaves = std::min(params.m_nOctaves, kMostOctaves);
  CPerlinNoise2D noise;
  if (!noise.Init({.width = width,
                   .height = source.GetHeight(),
                   .octaves = octaves,
                   .frequency = static_cast<float>(params.m_dFrequency),
                   .persistence = static_cast<float>(params.m_dPersistence)}))
    return false;

  auto findGrey = [&](int64_t level) {
    double sky = std::pow(params.m_dSharpness.value, static_cast<double>(level));
    return static_cast<uint8_t>(std::clamp(SaturateToInt(255 - 255 * sky), 0, 255));
  };
  std::array<uint8_t, 256> greys;  // of the usual levels
  for (int level = 0; level < 256; ++level) greys[level] = findGrey(level);
  const double most = GetPerlinAmplitudeSum(octaves, params.m_dPersistence);
  return ForRows(params, output, [&](int y) {
    std::vector<float> row(width);
    noise.GetNoiseRow(y, row.data());
    Bgr24* to = PixelRow<Bgr24>(output, y);
    for (int x = 0; x < width; ++x) {
      int64_t level = SaturateToInt(255 * (row[x] + most / 2) / most);
      level = std::max<int64_t>(level - params.m_nCover, 0);
      uint8_t grey = level < 256 ? greys[level] : findGrey(level);
      to[x] = {grey, grey, grey};
    }
  });
}
