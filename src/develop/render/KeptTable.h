// A table of 16-bit levels with what it was made from, so that it is only made anew for something else.
#pragma once

#include <array>
#include <vector>

#include "imaging/core/FillTable.h"

template <size_t kNumbers>
class KeptTable {
 public:
  using Key = std::array<double, kNumbers>;

  template <class GetEntry>
  void Make(const Key& key, int count, const GetEntry& getEntry) {
    if (IsMadeFrom(key)) return;
    std::vector<uint16_t> levels(count);
    FillTable(levels, getEntry);
    m_levels = std::move(levels), m_key = key;
  }

  bool IsMadeFrom(const Key& key) const { return !IsEmpty() && key == m_key; }
  bool IsEmpty() const { return m_levels.empty(); }
  const uint16_t* GetLevels() const { return m_levels.data(); }
  uint16_t operator[](size_t i) const { return m_levels[i]; }

 private:
  std::vector<uint16_t> m_levels;
  Key m_key = {};
};
