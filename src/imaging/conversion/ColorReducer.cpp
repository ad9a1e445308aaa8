/*
 * Maps rows to a fixed grid of colours, or to 555 or 24-bit pixels with fewer levels, without
 * looking at the image first. The constructor prepares the tables its method needs: the grid with
 * an index table for each channel, then an 8 x 8 pattern where thresholds are used. MapRow expands
 * the source to 24 bits and passes it to the mapper of that method. Patterns and the direction of
 * diffusion depend on the row number, so callers have to pass the real one.
 */
#include "imaging/conversion/ColorReducer.h"

#include <algorithm>
#include <cassert>
#include <cstring>

#include "imaging/conversion/ExpandRow.h"
#include "imaging/conversion/LogicalPalette.h"
#include "imaging/core/RowOps.h"

namespace {

using Thresholds = uint8_t[8][8];

constexpr Thresholds kBayer = {{0, 32, 8, 40, 2, 34, 10, 42},  {48, 16, 56, 24, 50, 18, 58, 26},
                               {12, 44, 4, 36, 14, 46, 6, 38}, {60, 28, 52, 20, 62, 30, 54, 22},
                               {3, 35, 11, 43, 1, 33, 9, 41},  {51, 19, 59, 27, 49, 17, 57, 25},
                               {15, 47, 7, 39, 13, 45, 5, 37}, {63, 31, 55, 23, 61, 29, 53, 21}};
constexpr Thresholds kThird = {{44, 28, 35, 19, 47, 31, 32, 16}, {4, 52, 11, 59, 7, 55, 8, 56},
                               {36, 20, 43, 27, 39, 23, 40, 24}, {14, 62, 1, 49, 13, 61, 2, 50},
                               {46, 30, 33, 17, 45, 29, 34, 18}, {6, 54, 9, 57, 5, 53, 10, 58},
                               {38, 22, 41, 25, 37, 21, 42, 26}, {12, 60, 3, 51, 15, 63, 0, 48}};

// Each channel has thresholds of its own, or all would step up at the same pixels.
int GetThreshold(int channel, int row, int column) {
  // Channels 0 and 1 share a table, but 1 reads it 5 rows further on.
  if (channel == 2) return kThird[row][column];
  return kBayer[channel == 1 ? (row + 5) % 8 : row][column];
}

// Calls set(cell, channel, value, threshold) for all that a pattern of 8 x 8 cells holds.
template <class Set>
void ForEachInPattern(const Set& set) {
  for (int cell = 0; cell < 64; ++cell) {
    for (int channel = 0; channel < 3; ++channel)
      for (int value = 0; value < 256; ++value)
        set(cell, channel, value, GetThreshold(channel, cell / 8, cell % 8));
  }
}

// Spreads the levels evenly from 0 to 255: six give 0, 51, 102, 153, 204 and 255. There must be at
// least 2, or this divides by 0.
uint8_t GetLevelValue(int level, int levels) {
  return static_cast<uint8_t>((level * 255 + (levels - 1) / 2) / (levels - 1));
}

void Write555(void* target, int x, int blue, int green, int red) {
  auto word = static_cast<WORD>((red & 248) << 7 | (green & 248) << 2 | blue >> 3);
  // Copied as bytes, so the target needs no alignment.
  std::memcpy(static_cast<uint8_t*>(target) + 2 * x, &word, sizeof word);
}

}  // namespace

CColorReducer::CColorReducer(int colors, int method, int width, int sourceBits, const RGBQUAD* palette,
                             int paletteSize)
    : m_method(method), m_width(width), m_sourceBits(colors > 256 ? 24 : sourceBits), m_direct(colors > 256) {
  assert(method == kReducePlain || (method >= kReduceOrderedTo555) == m_direct);
  if (palette) std::copy_n(palette, std::min(paletteSize, 256), m_sourceColors.begin());
  if (m_sourceBits != 24) m_expanded.resize(size_t{3} * width);
  // The grid comes before the index pattern, which is made from its levels and index tables.
  if (!m_direct) BuildGrid(colors);
  if (method == kReduceOrdered) BuildIndexPattern();
  if (method == kReduceDiffused) m_diffusion.emplace(width);
  if (method >= kReduceOrderedTo555) BuildChannelPattern();
}

void CColorReducer::BuildGrid(int colors) {
  auto& [blues, greens, reds] = m_levels;
  if (colors == 240) {
    m_levels = {5, 8, 6};
  } else {
    int side = 1;
    while ((side + 1) * (side + 1) * (side + 1) <= colors) ++side;
    // Fewer than 8 colours can't give each channel two levels. The grid then stays empty, and
    // GetPalette returns 0.
    if (side < 2) return;
    m_levels = {side, side, side};
    int total = side * side * side;
    // What is left goes where the eye sees most.
    for (int* levels : {&greens, &reds, &blues}) {
      // For 256 colours the side is 6 and the total 216. A seventh green makes 252, but a seventh
      // red would make 294, so the grid ends up with 6 blues, 7 greens and 6 reds.
      int more = total / *levels * (*levels + 1);
      if (more > colors) break;
      total = more;
      ++*levels;
    }
  }

  // Each index table holds the level times its weight, so that three lookups add up to a palette
  // index. With 5, 8 and 6 levels the weights are 48, 6 and 1, and the last colour is 192 + 42 + 5
  // = 239.
  const int weights[] = {greens * reds, reds, 1};
  for (int i = 0; i < 3; ++i) {
    int steps = m_levels[i] - 1;
    // The level climbs along with the value and moves on about halfway between two levels: with
    // six of them, 26 still goes to 0 and 27 goes to 51.
    for (int value = 0, level = 0; value < 256; ++value) {
      while (value > ((2 * level + 1) * 255 + steps) / (2 * steps)) ++level;
      m_channels[i].index[value] = static_cast<uint8_t>(level * weights[i]);
      m_channels[i].value[value] = GetLevelValue(level, m_levels[i]);
    }
  }
  // The order must agree with the weights above: red runs fastest, blue slowest.
  for (int blue = 0; blue < blues; ++blue) {
    for (int green = 0; green < greens; ++green) {
      for (int red = 0; red < reds; ++red)
        m_grid.push_back(
            {GetLevelValue(blue, blues), GetLevelValue(green, greens), GetLevelValue(red, reds), 0});
    }
  }
}

void CColorReducer::BuildIndexPattern() {
  if (m_grid.empty()) return;
  m_pattern.resize(64);
  ForEachInPattern([&](int cell, int channel, int value, int threshold) {
    // Moves the value by up to about half a step either way. With six levels the shift runs from
    // 25 down to -23, so 128 becomes 153 in 32 of the 64 cells and 102 in the others.
    int shift = (16575 - 510 * threshold) / (130 * (m_levels[channel] - 1));
    m_pattern[cell][channel][value] = m_channels[channel].index[std::clamp(value + shift, 0, 255)];
  });
}

void CColorReducer::BuildChannelPattern() {
  m_pattern.resize(64);
  ForEachInPattern([&](int cell, int channel, int value, int threshold) {
    // Goes up to the next multiple of 8 where the remainder outweighs the threshold: 100 becomes
    // 104 at thresholds up to 36, and 96 above. From 249 on that could be 256, which is why the
    // result is capped at 255.
    int level = (value >> 3) + ((value & 7) * 63 > (threshold - 1) * 7);
    m_pattern[cell][channel][value] = static_cast<uint8_t>(std::min(level * 8, 255));
  });
}

// Returns the source itself or m_expanded, whose content lasts until the next call.
const uint8_t* CColorReducer::ExpandRow(const uint8_t* source) {
  if (m_sourceBits == 24) return source;
  auto format =
      m_sourceBits == 16 ? kFormat555 : static_cast<DIBPixelFormat>(kFormatPalette1 - 1 + m_sourceBits);
  ExpandRowTo24(format, m_sourceColors.data(), source, m_width, m_expanded.data());
  return m_expanded.data();
}

void CColorReducer::MapRow(const uint8_t* source, void* target, int row) {
  const uint8_t* from = ExpandRow(source);
  auto* to = static_cast<uint8_t*>(target);
  switch (m_method) {
    case kReduceOrdered: return MapOrdered(from, to, row);
    case kReduceDiffused: return MapDiffused(from, to, row);
    case kReduceOrderedTo555:
    case kReduceOrderedTo24: return MapOrderedChannels(from, to, row);
    default: return MapPlain(from, to);
  }
}

void CColorReducer::MapPlain(const uint8_t* from, uint8_t* to) const {
  if (m_direct) return ConvertRow24To555(from, to, m_width);
  auto& [blue, green, red] = m_channels;
  for (int x = 0; x < m_width; ++x, from += 3)
    to[x] = static_cast<uint8_t>(blue.index[from[0]] + green.index[from[1]] + red.index[from[2]]);
}

void CColorReducer::MapOrdered(const uint8_t* from, uint8_t* to, int row) const {
  // An empty grid has no pattern, and the lookup below would read past its end.
  if (m_pattern.empty()) return MapPlain(from, to);
  const Cell* cells = &m_pattern[row % 8 * 8];
  for (int x = 0; x < m_width; ++x, from += 3) {
    auto& [blue, green, red] = cells[x % 8];
    to[x] = static_cast<uint8_t>(blue[from[0]] + green[from[1]] + red[from[2]]);
  }
}

void CColorReducer::MapDiffused(const uint8_t* from, uint8_t* to, int row) {
  // Errors are passed on in full here, and odd rows run backwards. The colours index the channel
  // tables directly, so they have to lie within 0 to 255; `shown` receives the grid colour that
  // was picked.
  m_diffusion->MapRow(
      from, to, row % 2 != 0, [](int correction) { return correction; },
      [&](const std::array<int, 3>& color, std::array<int, 3>& shown) {
        int index = 0;
        for (int i = 0; i < 3; ++i) {
          shown[i] = m_channels[i].value[color[i]];
          index += m_channels[i].index[color[i]];
        }
        return index;
      });
}

void CColorReducer::MapOrderedChannels(const uint8_t* from, uint8_t* to, int row) const {
  // These tables hold plain values and differ between channels only in their thresholds, so
  // channels may trade them. Those of MapOrdered hold weighted indices and can't be traded.
  const Cell* cells = &m_pattern[(row + 1) % 8 * 8];
  for (int x = 0; x < m_width; ++x, from += 3) {
    // Blue and red have their patterns the other way round here.
    auto& [forRed, forGreen, forBlue] = cells[x % 8];
    // All three channels are read before anything is written, and no output pixel is wider than 3
    // bytes, so a 24-bit row can be mapped onto itself.
    uint8_t blue = forBlue[from[0]], green = forGreen[from[1]], red = forRed[from[2]];
    if (m_method == kReduceOrderedTo555) {
      Write555(to, x, blue, green, red);
    } else {
      to[3 * x] = blue;
      to[3 * x + 1] = green;
      to[3 * x + 2] = red;
    }
  }
}

int CColorReducer::GetPalette(RGBQUAD colors[256]) const {
  std::copy(m_grid.begin(), m_grid.end(), colors);
  return static_cast<int>(m_grid.size());
}

HPALETTE Create240ColorPalette(double gamma) {
  RGBQUAD colors[256];
  // The reducer is made for its grid alone and maps no row, so the width of 1 has no effect.
  int count = CColorReducer(240, kReducePlain, 1, 24).GetPalette(colors);
  return CreateLogicalPalette(colors, count, gamma);
}
