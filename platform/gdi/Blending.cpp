#include "platform/gdi/Blending.h"

#include <array>
#include <cassert>

#include "platform/Wide.h"
#include "platform/gdi/Painting.h"

namespace platform {
namespace {

// Two channels of a pixel lie in each half of it: one goes through the arithmetic as it is, the other shifted
// down. So nothing has to be spread out to 16 bits.
struct Weights {
  uint16_t kept[2], added[2];  // of the lower and the upper channel
};
// For blue and green, and for red and alpha.
using PixelWeights = std::array<Weights, 2>;

// What the row below keeps, in 255ths, and what comes to it, with the half that rounds. Alpha becomes 0.
PixelWeights Weigh(Argb above, int opacity) {
  auto add = [&](int shift) { return static_cast<uint16_t>((above >> shift & 0xFF) * opacity + 128); };
  auto kept = static_cast<uint16_t>(255 - opacity);
  return {{{{kept, kept}, {add(0), add(8)}}, {{kept, 0}, {add(16), 128}}}};
}

WIDE void BlendHalves(uint16_t* __restrict row, size_t pixels, const PixelWeights& weights) {
  constexpr size_t kBlock = 32;
  uint16_t kept[2][kBlock], added[2][kBlock];
  for (size_t i = 0; i < kBlock; ++i)
    for (size_t channel : {0, 1}) {
      kept[channel][i] = weights[i % 2].kept[channel];
      added[channel][i] = weights[i % 2].added[channel];
    }
  auto blend = [&](uint16_t half, size_t i) {
    auto low = static_cast<uint16_t>((half & 0xFF) * kept[0][i] + added[0][i]);
    auto high = static_cast<uint16_t>((half >> 8) * kept[1][i] + added[1][i]);
    // Rounded, so that 257 of 65536 are a 255th.
    auto divide = [](uint16_t sum) { return static_cast<uint16_t>(uint32_t{sum} * 257 >> 16); };
    return static_cast<uint16_t>(divide(low) | divide(high) << 8);
  };
  size_t halves = 2 * pixels;
  for (; halves >= kBlock; halves -= kBlock, row += kBlock)
    for (size_t i = 0; i < kBlock; ++i) row[i] = blend(row[i], i);
  for (size_t i = 0; i < halves; ++i) row[i] = blend(row[i], i);
}

}  // namespace

void BlendRow(std::span<Argb> below, Argb above, int opacity) {
  BlendHalves(reinterpret_cast<uint16_t*>(below.data()), below.size(), Weigh(above, opacity));
}

void BlendRow(std::span<Argb> below, std::span<const Argb> above, int opacity) {
  assert(below.size() == above.size());
  for (size_t i = 0; i < below.size(); ++i) below[i] = Mix(below[i], above[i], opacity);
}

}  // namespace platform
