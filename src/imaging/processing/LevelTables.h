// Channels that go through tables, each level to another one.
#pragma once

#include <vector>

#include "imaging/core/Pixels.h"

template <class Pixel>
using LevelTable = std::vector<typename Pixel::Channel>;

// An entry for each level of a channel.
template <class Pixel, class GetLevel>
LevelTable<Pixel> MakeLevelTable(const GetLevel& getLevel) {
  LevelTable<Pixel> table(size_t{kFull<Pixel>} + 1);
  for (int i = 0; i <= kFull<Pixel>; ++i) table[i] = static_cast<typename Pixel::Channel>(getLevel(i));
  return table;
}

// Makes a pixel from a pixel; the alpha stays. The tables outlive it.
template <class Pixel>
class ColorMap {
 public:
  ColorMap(const LevelTable<Pixel>& red, const LevelTable<Pixel>& green, const LevelTable<Pixel>& blue)
      : m_red(red.data()), m_green(green.data()), m_blue(blue.data()) {}
  explicit ColorMap(const LevelTable<Pixel>& all) : ColorMap(all, all, all) {}

  Pixel operator()(Pixel pixel) const {
    pixel.red = m_red[pixel.red], pixel.green = m_green[pixel.green], pixel.blue = m_blue[pixel.blue];
    return pixel;
  }

 private:
  const typename Pixel::Channel *m_red, *m_green, *m_blue;
};

// The row loop. The map is a copy, which no stored byte can change: it stays in registers.
template <class Pixel, class Map>
void MapRow(const Pixel* from, Pixel* to, int width, Map map) {
  for (int x = 0; x < width; ++x) to[x] = map(from[x]);
}

// What has lost its highlights is shown in red, and what has lost its shadows in green.
template <class Pixel>
void MarkLight(Pixel& pixel) {
  pixel.red = kFull<Pixel>, pixel.green = pixel.blue = 0;
}
template <class Pixel>
void MarkDark(Pixel& pixel) {
  pixel.green = kFull<Pixel>, pixel.red = pixel.blue = 0;
}

// Marks a pixel that has come to an end of the range with one of its channels.
template <class Pixel>
Pixel MarkClipped(const Pixel& before, Pixel after) {
  auto hasReached = [&](int level) {
    return (after.red == level && before.red != level) || (after.green == level && before.green != level) ||
           (after.blue == level && before.blue != level);
  };
  if (hasReached(kFull<Pixel>))
    MarkLight(after);
  else if (hasReached(0))
    MarkDark(after);
  return after;
}
