#include "develop/corrections/OutlineRects.h"

#include <algorithm>

void ClampPointsToImage(SIZE size, POINT* points, int count) {
  for (int i = 0; i < count; ++i) {
    points[i].x = std::max(std::min(points[i].x, size.cx - 1), 0);
    points[i].y = std::max(std::min(points[i].y, size.cy - 1), 0);
  }
}
