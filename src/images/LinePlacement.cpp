#include "images/LinePlacement.h"

#include <cstring>

void CLinePlacement::Put(const CDIB& image, int line, const uint8_t* pixels) const {
  const int bits = image.GetBitCount();
  const RECT area = GetArea(line, line + 1);
  if (!IsColumns()) {
    std::memcpy(GetRow(image, area.top), pixels, (static_cast<size_t>(m_size.cx) * bits + 7) / 8);
    return;
  }
  const size_t bytes = bits / 8;
  for (int y = 0; y < m_size.cy; ++y, pixels += bytes)
    std::memcpy(GetRow(image, y) + bytes * area.left, pixels, bytes);
}

RECT CLinePlacement::GetArea(int first, int end) const {
  const auto [width, height] = m_size;
  if (m_order & IDP_COLUMNS_RIGHT) return {first, 0, end, height};
  if (m_order & IDP_COLUMNS_LEFT) return {width - end, 0, width - first, height};
  if (m_order & IDP_ROWS_UP) return {0, height - end, width, height - first};
  return {0, first, width, end};
}
