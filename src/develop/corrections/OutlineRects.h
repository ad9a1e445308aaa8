// Rectangles within the outline of a picture, such as its border after a warp, and how one that is asked for
// fits in.
#pragma once

#include "develop/corrections/OutlineExtents.h"

// Moves points that lie outside a picture of that size to its nearest pixel.
void ClampPointsToImage(SIZE size, POINT* points, int count);

// What keeps its place when a rectangle shrinks.
enum class FitAnchor {
  kCentre,
  kTopLeft,
  kTopRight,
  kBottomLeft,
  kBottomRight,
  kTopEdge,
  kLeftEdge,
  kRightEdge,
  kBottomEdge,
};

struct FitRules {
  FitAnchor anchor = FitAnchor::kCentre;
  std::optional<double> ratio;  // of the width to the height; otherwise a rectangle that lies inside stays
  bool keepsSize = false;       // around the centre, where the rectangle lies within the largest one
};

// Changes the rectangle so that it lies inside. False when it can't; it may have changed then.
bool FindLargestInnerRect(const OutlineExtents& extents, RECT& rect, const FitRules& rules);

// The same questions for an outline that isn't measured yet; false as well for one that has no area.
bool IsPointInsideOutline(std::span<const POINT> outline, POINT point);
std::optional<RECT> MoveRectInsideOutline(const RECT& rect, std::span<const POINT> outline);
std::optional<RECT> FindLargestInscribedRect(std::span<const POINT> outline, const POINT* centre,
                                             std::optional<double> ratio);
bool FitRectInsideOutline(RECT& rect, std::span<const POINT> outline, const FitRules& rules);

void ClampRectToBox(RECT& rect, int minX, int minY, int maxX, int maxY);
