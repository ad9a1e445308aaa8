#include "develop/render/ColorMatrix.h"

#include <algorithm>

#include "platform/Wide.h"

namespace {

constexpr int kBlock = 256;

using Planes = float[4][kBlock];

WIDE void Multiply(const float rows[3][4], const Planes& planes, int levels[3][kBlock]) {
  for (int i = 0; i < 3; ++i) {
    const float red = rows[i][0], green = rows[i][1], blue = rows[i][2], fourth = rows[i][3];
    for (int x = 0; x < kBlock; ++x)
      levels[i][x] = RoundToLevel16(planes[0][x] * red + planes[1][x] * green + planes[2][x] * blue +
                                    planes[3][x] * fourth);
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
    Multiply(m_rows, planes, levels);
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
