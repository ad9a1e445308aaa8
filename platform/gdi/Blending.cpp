#include "platform/gdi/Blending.h"

#include <algorithm>
#include <array>
#include <cassert>

namespace platform {
namespace {

// So many bytes at once, of whole pixels. Each channel has 16 bits for its sum.
constexpr size_t kBlock = 64;
using Channels = std::array<uint16_t, kBlock>;

constexpr bool IsAlpha(size_t byte) { return byte % 4 == 3; }

// What a channel of the row below keeps, in 255ths.
Channels Kept(int opacity) {
  Channels kept;
  for (size_t i = 0; i < kBlock; ++i) kept[i] = static_cast<uint16_t>(IsAlpha(i) ? 0 : 255 - opacity);
  return kept;
}

// What comes to it, with the half that rounds.
void Add(const BYTE* above, const Channels& opacity, Channels& added) {
  for (size_t i = 0; i < kBlock; ++i) added[i] = static_cast<uint16_t>(above[i] * opacity[i] + 128);
}

void BlendBlock(BYTE* row, const Channels& kept, const Channels& added) {
  for (size_t i = 0; i < kBlock; ++i) {
    auto sum = static_cast<uint16_t>(row[i] * kept[i] + added[i]);
    row[i] = static_cast<BYTE>(static_cast<uint16_t>(sum + (sum >> 8)) >> 8);  // divided by 255
  }
}

// Calls `blend` with each block, the last one by way of a copy.
template <class Blend>
void ForBlocks(std::span<Argb> row, Blend blend) {
  constexpr size_t kPixels = kBlock / 4;
  size_t x = 0;
  for (; x + kPixels <= row.size(); x += kPixels) blend(reinterpret_cast<BYTE*>(&row[x]), x);
  if (x == row.size()) return;
  std::array<Argb, kPixels> rest = {};
  std::copy(row.begin() + static_cast<ptrdiff_t>(x), row.end(), rest.begin());
  blend(reinterpret_cast<BYTE*>(rest.data()), x);
  std::copy_n(rest.begin(), row.size() - x, row.begin() + static_cast<ptrdiff_t>(x));
}

}  // namespace

void BlendRow(std::span<Argb> below, Argb above, int opacity) {
  const Channels kept = Kept(opacity), weight = Kept(255 - opacity);
  std::array<Argb, kBlock / 4> same;
  same.fill(above);
  Channels added;
  Add(reinterpret_cast<const BYTE*>(same.data()), weight, added);
  ForBlocks(below, [&](BYTE* block, size_t) { BlendBlock(block, kept, added); });
}

void BlendRow(std::span<Argb> below, std::span<const Argb> above, int opacity) {
  assert(below.size() == above.size());
  const Channels kept = Kept(opacity), weight = Kept(255 - opacity);
  ForBlocks(below, [&](BYTE* block, size_t x) {
    std::array<Argb, kBlock / 4> colors = {};
    std::copy_n(&above[x], std::min(colors.size(), above.size() - x), colors.begin());
    Channels added;
    Add(reinterpret_cast<const BYTE*>(colors.data()), weight, added);
    BlendBlock(block, kept, added);
  });
}

}  // namespace platform
