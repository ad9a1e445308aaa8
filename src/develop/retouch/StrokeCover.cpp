/*
 * Marks the discs of a stroke in a box cut to the picture, then replaces each mark by its distance
 * to the nearest free pixel. The constructor must fill all discs before MeasureDepths runs,
 * because the distances depend on their union. Without points, with a radius below 1 or with a
 * stroke wholly outside the picture, the box stays empty and GetDepth answers 0 everywhere.
 */
#include "develop/retouch/StrokeCover.h"

#include <algorithm>
#include <cmath>

StrokeCover::StrokeCover(const std::vector<POINT>& points, double radius, SIZE picture) {
  const int reach = static_cast<int>(radius);
  if (points.empty() || reach < 1) return;
  const auto [left, right] = std::ranges::minmax(points, {}, &POINT::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &POINT::y);
  // With a rim of pixels that the stroke leaves free.
  const RECT box = {std::max(left.x - reach - 1, 0), std::max(top.y - reach - 1, 0),
                    std::min(right.x + reach + 2, picture.cx), std::min(bottom.y + reach + 2, picture.cy)};
  if (IsRectEmpty(&box)) return;
  m_box = box, m_width = box.right - box.left;
  const int height = box.bottom - box.top;
  m_depths.resize(size_t{1} * m_width * height);

  std::vector<int> halves;  // of the disc's rows
  for (int y = 0; y <= reach; ++y) halves.push_back(static_cast<int>(std::sqrt(radius * radius - y * y)));
  for (POINT point : points) {
    const int x = point.x - box.left, y = point.y - box.top;
    for (int i = std::max(y - reach, 0), end = std::min(y + reach + 1, height); i < end; ++i) {
      const int half = halves[std::abs(i - y)];
      // A point beyond the picture can put its whole span outside the box; last then doesn't
      // exceed first and nothing is filled.
      const int first = std::max(x - half, 0), last = std::min(x + half + 1, m_width);
      if (first < last) std::fill(GetRow(i) + first, GetRow(i) + last, kMost);
    }
  }
  MeasureDepths(height);
}

// Steps to the nearest free pixel, diagonal ones included: from those above and at the left, then from those
// below and at the right.
void StrokeCover::MeasureDepths(int height) {
  // Five covered pixels in a row between free ones become 1 2 3 4 5 in the first pass and 1 2 3 2
  // 1 in the second, if no other row is nearer.
  for (int step : {1, -1}) {
    for (int i = 0; i < height; ++i) {
      const int y = step > 0 ? i : height - 1 - i;
      uint8_t* row = GetRow(y);
      const uint8_t* last = i > 0 ? GetRow(y - step) : nullptr;
      for (int k = 0; k < m_width; ++k) {
        const int x = step > 0 ? k : m_width - 1 - k;
        if (row[x] == 0) continue;
        // Beyond the box counts as covered, so the picture's edge doesn't make a stroke shallower.
        int nearest = k > 0 ? row[x - step] : kMost;
        for (int near = std::max(x - 1, 0); last && near <= std::min(x + 1, m_width - 1); ++near)
          nearest = std::min<int>(nearest, last[near]);
        row[x] = static_cast<uint8_t>(std::min<int>(row[x], std::min(nearest + 1, int{kMost})));
      }
    }
  }
}
