#include "develop/render/ColorMatrix.h"

#include <algorithm>

#include "platform/Wide.h"

namespace {

constexpr int kBlock = 256;

constexpr float kTop = 65535;

// Of a level inside the range: behind this sum there are no fractions.
inline int Round(float level) { return static_cast<int>(level + 0x1p23F - 0x1p23F); }

using Planes = float[4][kBlock];

// In steps that each become wide code: together the compiler takes them apart at the limits.
WIDE void MultiplyBlock(const float rows[3][4], const Planes& planes, int levels[3][kBlock]) {
  for (int i = 0; i < 3; ++i) {
    const float red = rows[i][0], green = rows[i][1], blue = rows[i][2], fourth = rows[i][3];
    float sums[kBlock];
    for (int x = 0; x < kBlock; ++x)
      sums[x] = planes[0][x] * red + planes[1][x] * green + planes[2][x] * blue + planes[3][x] * fourth;
    for (float& sum : sums) sum = sum > 0 ? sum : 0;
    for (float& sum : sums) sum = sum < kTop ? sum : kTop;
    for (int x = 0; x < kBlock; ++x) levels[i][x] = Round(sums[x]);
  }
}

}  // namespace

ColorMatrix::ColorMatrix(const dng_matrix& matrix) {
  if (matrix.IsEmpty()) return;
  for (int row = 0; row < 3; ++row)
    for (int i = 0; i < 4; ++i) m_rows[row][i] = static_cast<float>(matrix.entries[row][i]);
}

void ColorMatrix::Map(const Tables& tables, const Rgba64* from, Rgba64* to, int count) const {
  Planes planes = {};
  int levels[3][kBlock];
  const auto& [red, green, blue, fourth] = tables.before;
  const auto& [redBehind, greenBehind, blueBehind] = tables.behind;
  for (int first = 0; first < count; first += kBlock) {
    const int length = std::min(kBlock, count - first);
    const Rgba64* pixels = from + first;
    if (red) {
      for (int x = 0; x < length; ++x) {
        planes[0][x] = red[pixels[x].red];
        planes[1][x] = green[pixels[x].green];
        planes[2][x] = blue[pixels[x].blue];
      }
    } else {
      for (int x = 0; x < length; ++x)
        planes[0][x] = pixels[x].red, planes[1][x] = pixels[x].green, planes[2][x] = pixels[x].blue;
    }
    if (fourth)
      for (int x = 0; x < length; ++x) planes[3][x] = fourth[pixels[x].alpha];
    MultiplyBlock(m_rows, planes, levels);
    Rgba64* results = to + first;
    if (redBehind) {
      for (int x = 0; x < length; ++x)
        results[x] = {redBehind[levels[0][x]], greenBehind[levels[1][x]], blueBehind[levels[2][x]], 0};
    } else {
      for (int x = 0; x < length; ++x)
        results[x] = {static_cast<uint16_t>(levels[0][x]), static_cast<uint16_t>(levels[1][x]),
                      static_cast<uint16_t>(levels[2][x]), 0};
    }
  }
}

ColorMatrix::Color ColorMatrix::Multiply(const Channels& channels) const {
  Color color = {};
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 4; ++k) color[i] += m_rows[i][k] * static_cast<float>(channels[k]);
  return color;
}

Rgba64 ColorMatrix::ToPixel(const Color& color) {
  const auto round = [](float level) {
    return static_cast<uint16_t>(Round(std::min(std::max(0.0F, level), kTop)));
  };
  return {round(color[0]), round(color[1]), round(color[2]), 0};
}

Rgba64 ColorMatrix::MixLight(const Channels& light, const Channels& color) const {
  const Color bright = Multiply(light);
  Color mixed = Multiply(color);
  float wanted = 0, sum = 0;
  for (int i = 0; i < 3; ++i) {
    mixed[i] = std::max(mixed[i], 0.0F);
    wanted += std::max(bright[i], 0.0F), sum += mixed[i];
  }
  for (float& level : mixed) level *= sum > 0 ? wanted / sum : 1;
  return ToPixel(mixed);
}
