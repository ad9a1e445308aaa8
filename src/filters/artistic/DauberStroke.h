// The points that a stroke of the dauber covers, in the order in which the brush reached them.
#pragma once

#include <unordered_set>
#include <vector>

#include "platform/Types.h"

class CDauberStroke {
 public:
  // A point counts once.
  void Add(POINT point);
  // Turns every point around the origin, to the nearest pixel.
  void Rotate(double degrees);

  const std::vector<POINT>& GetPoints() const { return m_points; }

 private:
  std::vector<POINT> m_points;
  std::unordered_set<int64_t> m_known;  // long strokes have thousands
};
