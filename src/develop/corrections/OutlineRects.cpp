/*
 * Fits a rectangle into an outline by the rules given: around its centre, with one corner kept, or
 * with one edge kept. FindLargestInnerRect checks the rules, chooses the way and tests the result
 * once more, because each way may come back with a rectangle that does not fit. The functions that
 * take a bare outline measure it first and then ask the extents.
 */
#include "develop/corrections/OutlineRects.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/Geometry.h"

namespace {

// Relies on the order of the enumerators: the edges have to come last.
bool IsOnEdge(FitAnchor anchor) { return anchor >= FitAnchor::kTopEdge; }

RECT FitAroundCentre(const OutlineExtents& extents, const RECT& rect, const FitRules& rules) {
  const POINT centre = GetMidPOINT({rect.left, rect.top}, {rect.right, rect.bottom});
  // The largest rectangle near the wanted centre only sets the limit for the size. Without any it
  // is empty, and the size becomes 0.
  const RECT largest = extents.LargestInscribedRect(&centre, rules.ratio).value_or(RECT{});
  const SIZE most = GetRectSize(largest);
  const double width = std::max(double{1} * rect.right - rect.left, 0.0),
               height = std::max(double{1} * rect.bottom - rect.top, 0.0);
  auto isWithin = [&](LONG x, LONG y) {
    return x >= largest.left && x < largest.right && y >= largest.top && y < largest.bottom;
  };
  // Only matters with a ratio: a rectangle whose corners lie within the largest one then keeps its
  // own proportions.
  const bool keepsSize =
      rules.keepsSize && isWithin(rect.left, rect.top) && isWithin(rect.right, rect.bottom);

  SIZE size = {SaturateToInt(std::min<double>(most.cx, width)),
               SaturateToInt(std::min<double>(most.cy, height))};
  if (rules.ratio && !keepsSize) {
    // The ratio is applied to the area, not to one side: 400 x 100 at ratio 1 becomes about 200 x
    // 200 if the largest rectangle has room for it.
    const double area = std::min(double{1} * most.cx * most.cy, width * height);
    size.cx = std::min(most.cx, SaturateToInt(std::sqrt(area * *rules.ratio) + 0.5));
    size.cy = SaturateToInt(size.cx / *rules.ratio + 0.5);
  }
  const double left = double{1} * centre.x - size.cx / 2, top = double{1} * centre.y - size.cy / 2;
  const RECT placed = {SaturateToInt(left), SaturateToInt(top), SaturateToInt(left + size.cx),
                       SaturateToInt(top + size.cy)};
  // Centred on the wanted middle it may still stick out, so it is moved. Where no place is found
  // it stays, and the caller's last test turns it down.
  return extents.MoveRectInside(placed).value_or(placed);
}

// The opposite corner comes as near as it can to the one that was wanted.
RECT FitToCorner(const OutlineExtents& extents, RECT rect, const RECT& wanted, const FitRules& rules) {
  const bool keepsLeft = rules.anchor == FitAnchor::kTopLeft || rules.anchor == FitAnchor::kBottomLeft,
             keepsTop = rules.anchor == FitAnchor::kTopLeft || rules.anchor == FitAnchor::kTopRight;
  // Pointers to members let the same code serve all four corners.
  const auto keptX = keepsLeft ? &RECT::left : &RECT::right, movedX = keepsLeft ? &RECT::right : &RECT::left,
             keptY = keepsTop ? &RECT::top : &RECT::bottom, movedY = keepsTop ? &RECT::bottom : &RECT::top;
  const RECT& box = extents.GetBox();

  // The kept corner is pulled inside, and the others may not cross it.
  auto pull = [](LONG& at, OutlineExtents::Extent extent, bool isFirst, LONG most) {
    // In an untouched row the first is one behind the box and the last is -1. The limits keep the
    // result within the box, since it serves as an index next.
    at = isFirst ? std::max(std::min<LONG>(most, extent.first), at)
                 : std::min(at, std::max<LONG>(extent.last, 0));
  };
  // The column is settled first, by the kept row; the row then follows from the extent of that new
  // column. Swapped, the two could give another corner.
  pull(rect.*keptX, extents.GetRow(rect.*keptY), keepsLeft, box.right);
  pull(rect.*keptY, extents.GetColumn(rect.*keptX), keepsTop, box.bottom);
  rect.*movedX = keepsLeft ? std::max(rect.right, rect.left) : std::min(rect.left, rect.right);
  rect.*movedY = keepsTop ? std::max(rect.bottom, rect.top) : std::min(rect.top, rect.bottom);

  // If no candidate fits, this comes back as it is and fails the caller's test.
  RECT best = rect;
  double nearest = INFINITY;
  auto tryCorner = [&](double x, double y) {
    RECT candidate = rect;
    candidate.*movedX = SaturateToInt(x), candidate.*movedY = SaturateToInt(y);
    const double distance = std::hypot(x - wanted.*movedX, y - wanted.*movedY);
    // Only a nearer corner replaces the best, so of equal ones the first tried stays.
    if (distance < nearest && extents.ContainsRect(candidate)) nearest = distance, best = candidate;
  };
  if (rules.ratio) {
    const int sideX = keepsLeft ? 1 : -1, sideY = keepsTop ? 1 : -1;
    // Each whole width down to 0 is tried, and the height follows from it: 30 at ratio 1.5 gives
    // 20, so with the top left corner kept at (10, 10) the other one is tried at (40, 30).
    for (int width = rect.right - rect.left; width >= 0; --width)
      tryCorner(rect.*keptX + sideX * width, rect.*keptY + sideY * std::trunc(width / *rules.ratio + 0.5));
    return best;
  }
  // In each row the column nearest to the wanted one is that at which one of the two edges leaves the
  // outline.
  const int first = keepsTop ? rect.top : std::max(wanted.top, 0),
            last = keepsTop ? std::min(wanted.bottom, box.bottom) : rect.bottom;
  // The kept edge lies in the same row throughout, so its extent is read once.
  const OutlineExtents::Extent kept = extents.GetRow(rect.*keptY);
  for (int y = first; y <= last; ++y) {
    const OutlineExtents::Extent moved = extents.GetRow(y);
    // With the left kept, a wanted right of 90, a kept row that ends at 80 and a moved row that
    // ends at 70, the column is 70. If it falls beyond the kept side, ContainsRect refuses the
    // candidate.
    const int x = keepsLeft ? std::min({wanted.right, kept.last, moved.last})
                            : std::max({wanted.left, kept.first, moved.first});
    tryCorner(x, y);
  }
  return best;
}

// The edge opposite to the kept one comes nearer until the rectangle is inside, or has no height or width.
RECT ShrinkToEdge(const OutlineExtents& extents, const RECT& rect, const FitRules& rules) {
  const bool isUpright = rules.anchor == FitAnchor::kTopEdge || rules.anchor == FitAnchor::kBottomEdge;
  const SIZE full = GetRectSize(rect);
  // The loop has no condition of its own: it ends at size 0 at the latest, with a candidate that
  // may still lie outside.
  for (int size = isUpright ? full.cy : full.cx;; --size) {
    RECT candidate = rect;
    switch (rules.anchor) {
      case FitAnchor::kTopEdge: candidate.bottom = rect.top + size; break;
      case FitAnchor::kLeftEdge: candidate.right = rect.left + size; break;
      case FitAnchor::kRightEdge: candidate.left = rect.right - size; break;
      default: candidate.top = rect.bottom - size; break;
    }
    if (rules.ratio) {
      // The ratio sets the other side anew around the middle of the rectangle, whatever its width
      // was. With the top edge kept, size 20, ratio 1.5 and columns 0 to 100, the middle is 50 and
      // the candidate runs from 35 to 65.
      const double other = isUpright ? size * *rules.ratio : size / *rules.ratio;
      const int middle = isUpright ? (rect.left + rect.right) / 2 : (rect.top + rect.bottom) / 2;
      const double start = middle - std::trunc((other + 1) * 0.5), end = start + std::trunc(other + 0.5);
      (isUpright ? candidate.left : candidate.top) = SaturateToInt(start);
      (isUpright ? candidate.right : candidate.bottom) = SaturateToInt(end);
    }
    if (size <= 0 || extents.ContainsRect(candidate)) return candidate;
  }
}

// An outline with an area, measured.
std::optional<OutlineExtents> Measure(std::span<const POINT> outline) {
  OutlineExtents extents;
  return extents.Build(outline) ? std::optional(std::move(extents)) : std::nullopt;
}

}  // namespace

void ClampPointsToImage(SIZE size, POINT* points, int count) {
  for (int i = 0; i < count; ++i) {
    // The lower limit is applied last, so that a size of 0 gives 0 and not -1.
    points[i].x = std::max(std::min(points[i].x, size.cx - 1), 0);
    points[i].y = std::max(std::min(points[i].y, size.cy - 1), 0);
  }
}

bool FindLargestInnerRect(const OutlineExtents& extents, RECT& rect, const FitRules& rules) {
  // Without a ratio, a rectangle that fits is done, whatever the anchor. With one, even a fitting
  // rectangle goes through the search, as its proportions may differ.
  if (!rules.ratio && extents.ContainsRect(rect)) return true;
  if (rules.anchor < FitAnchor::kCentre || rules.anchor > FitAnchor::kBottomEdge) return false;
  const RECT& box = extents.GetBox();
  // An empty box means extents that were not built. They have no rows, and FitToCorner reads rows
  // without asking.
  if ((rules.ratio && !(*rules.ratio > 0)) || IsRectEmpty(&box)) return false;
  const RECT wanted = rect;
  if (rules.anchor == FitAnchor::kCentre) {
    rect = FitAroundCentre(extents, wanted, rules);
  } else {
    // Brings the coordinates into the range of the row and column tables. The unclamped wish is
    // kept apart, because FitToCorner measures distances to it.
    ClampRectToBox(rect, 0, 0, box.right, box.bottom);
    rect = IsOnEdge(rules.anchor) ? ShrinkToEdge(extents, rect, rules)
                                  : FitToCorner(extents, rect, wanted, rules);
  }
  // When this is false, rect already holds the attempt and no longer the wish.
  return extents.ContainsRect(rect);
}

// Like the functions below, this measures the outline anew on each call; for several questions
// about one outline, build the extents once.
bool IsPointInsideOutline(std::span<const POINT> outline, POINT point) {
  const auto extents = Measure(outline);
  return extents && extents->ContainsPoint(point);
}

std::optional<RECT> MoveRectInsideOutline(const RECT& rect, std::span<const POINT> outline) {
  const auto extents = Measure(outline);
  return extents ? extents->MoveRectInside(rect) : std::nullopt;
}

std::optional<RECT> FindLargestInscribedRect(std::span<const POINT> outline, const POINT* centre,
                                             std::optional<double> ratio) {
  const auto extents = Measure(outline);
  return extents ? extents->LargestInscribedRect(centre, ratio) : std::nullopt;
}

// An outline that cannot be measured gives false and leaves rect as it was.
bool FitRectInsideOutline(RECT& rect, std::span<const POINT> outline, const FitRules& rules) {
  const auto extents = Measure(outline);
  return extents && FindLargestInnerRect(*extents, rect, rules);
}

void ClampRectToBox(RECT& rect, int minX, int minY, int maxX, int maxY) {
  rect = {std::max(std::min(maxX, rect.left), minX), std::max(std::min(maxY, rect.top), minY),
          std::max(std::min(maxX, rect.right), minX), std::max(std::min(maxY, rect.bottom), minY)};
  // A rectangle turned inside out collapses onto its right or bottom: left 50 and right 30 become
  // 30 and 30.
  rect.left = std::min(rect.left, rect.right);
  rect.top = std::min(rect.top, rect.bottom);
}
