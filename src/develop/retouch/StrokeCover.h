// What lies under the stroke of a brush.
#pragma once

#include <vector>

#include "platform/Types.h"

class StrokeCover {
 public:
  // A disc around each point, as far as the picture has it.
  StrokeCover(const std::vector<POINT>& points, double radius, SIZE picture);

  // After so many steps in any direction the stroke may end; 0 outside it.
  int GetDepth(POINT at) const {
    const bool isNear = at.x >= m_box.left && at.x < m_box.right && at.y >= m_box.top && at.y < m_box.bottom;
    return isNear ? m_depths[size_t{1} * (at.y - m_box.top) * m_width + (at.x - m_box.left)] : 0;
  }

 private:
  static constexpr uint8_t kMost = 255;

  uint8_t* GetRow(int y) { return &m_depths[size_t{1} * y * m_width]; }
  void MeasureDepths(int height);

  RECT m_box = {};
  int m_width = 0;
  std::vector<uint8_t> m_depths;
};
