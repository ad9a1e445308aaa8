/*
 * Tells a chosen crop from none by the quadrilateral's side lengths alone; corners all at the
 * origin count as not set.
 */
#include "filters/framework/params/LensParams.h"

#include "imaging/processing/Geometry.h"

bool CFreeAngleCropParams::IsCropSet() const {
  auto isOrigin = [](DoublePoint p) { return p.x == 0 && p.y == 0; };
  if (std::ranges::all_of(m_ptCorners, isOrigin)) return false;
  for (int i = 0; i < 4; ++i) {
    // The remainder closes the shape: the last side runs from corner 3 back to corner 0.
    double length = GetDistanceBetweenPoints(m_ptCorners[i], m_ptCorners[(i + 1) % 4]);
    // One side is enough to decide: 0.9 is off by 0.1 and counts as a crop, while 0.99995 still
    // passes for 1.
    if (std::abs(length - 1) >= 0.0001) return true;
  }
  return false;
}
