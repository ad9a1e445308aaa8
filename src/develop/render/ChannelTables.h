// A table for each of a pixel's colours. Several that follow one another are joined into one.
#pragma once

#include <array>

#include "imaging/processing/LevelTables.h"

template <class Pixel>
class ChannelTables {
 public:
  using Table = LevelTable<Pixel>;

  // False: colours pass as they are.
  explicit operator bool() const { return !m_tables[0].empty(); }

  // Has getLevel(channel, level) follow, for 0 red, 1 green, 2 blue. Levels are limited to the range.
  template <class GetLevel>
  void Then(const GetLevel& getLevel) {
    for (int channel = 0; channel < 3; ++channel) {
      Table& table = m_tables[channel];
      const bool isFirst = table.empty();
      table.resize(size_t{kFull<Pixel>} + 1);
      for (int i = 0; i <= kFull<Pixel>; ++i) {
        const int level = getLevel(channel, isFirst ? i : table[i]);
        table[i] = static_cast<typename Pixel::Channel>(std::clamp(level, 0, kFull<Pixel>));
      }
    }
  }
  void Then(const ChannelTables& next) {
    if (next) Then([&](int channel, int level) { return next[channel][level]; });
  }

  const Table& operator[](int channel) const { return m_tables[channel]; }

  // Source and target may be one.
  void Map(const Pixel* from, Pixel* to, int count) const {
    if (*this)
      MapRow(from, to, count, ColorMap<Pixel>(m_tables[0], m_tables[1], m_tables[2]));
    else if (from != to)
      std::copy_n(from, count, to);
  }

 private:
  std::array<Table, 3> m_tables;
};
