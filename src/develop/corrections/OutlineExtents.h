// How far a closed outline of points reaches in every row and column, and which rectangles lie inside. Their
// right and bottom are pixels of their own; outlines are closed by their first point at the end.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "platform/Types.h"

RECT BoundingRectOfPoints(std::span<const POINT> points);  // without any it is empty

// Every point along the line from the first point to the last. False, and the points stay, when that would be
// more than a million.
bool RasteriseOutline(std::vector<POINT>& points);

class OutlineExtents {
 public:
  // Untouched rows and columns have a first one behind the last one.
  struct Extent {
    int first, last;
  };

  // False without an area, and for coordinates below 0 or beyond a million.
  bool Build(std::span<const POINT> outline);

  const RECT& GetBox() const { return m_box; }
  // From 0 to the box's bottom and right.
  Extent GetRow(int y) const { return m_rows[y]; }
  Extent GetColumn(int x) const { return m_columns[x]; }

  bool ContainsPoint(POINT point) const;
  // Whether its upper and its lower edge are inside; the outline may bend inwards between them.
  bool ContainsRect(const RECT& rect) const;
  // Moves a rectangle to the nearest place where it lies inside; nothing where there is none.
  std::optional<RECT> MoveRectInside(const RECT& rect) const;
  // The largest rectangle inside; of nearly equal ones that nearest to the centre, which is the box's own
  // unless one is given. With a ratio, only rectangles count that are so much wider than high. The time grows
  // with the square of the height.
  std::optional<RECT> LargestInscribedRect(const POINT* centre, std::optional<double> ratio) const;

 private:
  std::vector<Extent> m_rows, m_columns;
  RECT m_box = {};
};
