// The tone curves of a development as tables, kept while they stay the same.
#pragma once

#include <span>
#include <vector>

#include "develop/settings/DevelopSettings.h"

class ToneCurveTables {
 public:
  // For all channels, red, green and blue; greys take the first alone. The black and white points aren't
  // used.
  using Curves = std::array<CurveNodes, 4>;

  // Makes tables for so many levels, unless they are there. False, and there are none, for a curve with more
  // than 256 nodes.
  bool Prepare(const Curves& curves, int length, bool isGrey);

  bool IsEmpty() const { return m_levels.empty(); }
  // 0 red, 1 green, 2 blue.
  const uint16_t* GetTable(int channel) const { return m_levels.data() + channel * m_length; }

 private:
  Curves m_curves;
  int m_length = 0;
  bool m_isGrey = false;
  std::vector<uint16_t> m_levels;
};

// The curve through the nodes, as `length` levels that may go beyond both ends. A curve without two different
// places changes nothing.
bool BuildCurveTable(const CurveNodes& curve, std::span<int> table);
