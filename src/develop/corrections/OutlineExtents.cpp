/*
 * Reduces an outline to the first and last pixel it touches in each row and column, and answers
 * questions about rectangles from these. Build draws the outline as connected points and widens
 * the extents by them; it has to succeed before the rest finds anything inside. The searches
 * intersect the extents of neighbouring rows, so a gap between the outermost points of a row
 * counts as inside.
 */
#include "develop/corrections/OutlineExtents.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/Geometry.h"

namespace {

constexpr int kMost = 1'000'000;  // points, rows and columns

// A line takes as many steps as its longer direction has. The differences are taken in 64 bits, as
// those of extreme coordinates do not fit an int.
int64_t GetSteps(POINT from, POINT to) {
  return std::max(std::abs(int64_t{to.x} - from.x), std::abs(int64_t{to.y} - from.y));
}

}  // namespace

RECT BoundingRectOfPoints(std::span<const POINT> points) {
  if (points.empty()) return {};
  const auto [left, right] = std::ranges::minmax(points, {}, &POINT::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &POINT::y);
  return {left.x, top.y, right.x, bottom.y};
}

bool RasteriseOutline(std::vector<POINT>& points) {
  if (points.empty()) return true;
  // The 1 stands for the very last point, since each line leaves out its own end. Counting stops
  // beyond the limit, before memory is reserved.
  int64_t count = 1;
  for (size_t i = 1; i < points.size() && count <= kMost; ++i) count += GetSteps(points[i - 1], points[i]);
  if (count > kMost) return false;

  std::vector<POINT> dense;
  dense.reserve(count);
  for (size_t i = 1; i < points.size(); ++i) {
    POINT at = points[i - 1];
    const POINT end = points[i];
    const int across = std::abs(end.x - at.x), down = std::abs(end.y - at.y);
    const bool isSteep = down >= across;
    const int steps = std::max(across, down), turns = std::min(across, down);
    const POINT step = {end.x < at.x ? -1 : 1, end.y < at.y ? -1 : 1};
    // The sign of rest tells when to step in the shorter direction too. From (0, 0) to (4, 2) it
    // starts at 0 and then alternates with 4, which gives (0, 0), (1, 0), (2, 1), (3, 1) and, from
    // the next line or the end, (4, 2).
    for (int k = 0, rest = 2 * turns - steps; k < steps; ++k) {
      dense.push_back(at);
      const bool turnsOff = rest > 0;
      if (isSteep || turnsOff) at.y += step.y;
      if (!isSteep || turnsOff) at.x += step.x;
      rest += 2 * turns - (turnsOff ? 2 * steps : 0);
    }
  }
  dense.push_back(points.back());
  points = std::move(dense);
  return true;
}

// Everything is reset first and filled last, so a failed build leaves no rows, which the queries
// test for.
bool OutlineExtents::Build(std::span<const POINT> outline) {
  *this = {};
  const RECT box = BoundingRectOfPoints(outline);
  // Right and bottom are the last points themselves, so an outline that is a single column or row
  // counts as empty here.
  if (box.left < 0 || box.top < 0 || IsRectEmpty(&box)) return false;
  std::vector<POINT> points(outline.begin(), outline.end());
  if (box.right >= kMost || box.bottom >= kMost || !RasteriseOutline(points)) return false;

  m_box = box;
  // The start values are turned round, so that the first point replaces both and an untouched row
  // contains nothing. The extra element is for the bottom row itself.
  m_rows.assign(box.bottom + 1, {box.right + 1, -1});
  m_columns.assign(box.right + 1, {box.bottom + 1, -1});
  auto widen = [](Extent& extent, int to) {
    extent = {std::min(extent.first, to), std::max(extent.last, to)};
  };
  for (POINT point : points) widen(m_rows[point.y], point.x), widen(m_columns[point.x], point.y);
  return true;
}

bool OutlineExtents::ContainsPoint(POINT point) const {
  // Before a successful build the box is all 0 and would let row 0 through; the test for rows
  // prevents that.
  if (point.y < m_box.top || point.y > m_box.bottom || m_rows.empty()) return false;
  const Extent row = m_rows[point.y];
  return point.x >= row.first && point.x <= row.last;
}

bool OutlineExtents::ContainsRect(const RECT& rect) const {
  if (rect.left > rect.right || rect.top > rect.bottom) return false;
  return ContainsPoint({rect.left, rect.top}) && ContainsPoint({rect.right, rect.top}) &&
         ContainsPoint({rect.left, rect.bottom}) && ContainsPoint({rect.right, rect.bottom});
}

// Tries each top from 0 down, intersects the rows the rectangle would cover and shifts it sideways
// no further than needed. Unlike ContainsRect, this looks at the rows between the edges too.
std::optional<RECT> OutlineExtents::MoveRectInside(const RECT& rect) const {
  if (ContainsRect(rect)) return rect;
  const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
  if (width < 0 || height < 0) return {};
  std::optional<RECT> best;
  double nearest = INFINITY;
  for (int top = 0; top + height <= m_box.bottom && !m_rows.empty(); ++top) {
    Extent shared = {0, m_box.right};
    for (int y = top; y <= top + height && shared.last - shared.first >= width; ++y)
      shared = {std::max(shared.first, m_rows[y].first), std::min(shared.last, m_rows[y].last)};
    if (shared.last - shared.first < width) continue;
    // If the shared columns are 10 to 50, a rectangle from 45 to 65 goes to 30, and one from 20 to
    // 40 keeps its columns.
    const int64_t left = rect.left < shared.first   ? shared.first
                         : rect.right > shared.last ? shared.last - width
                                                    : rect.left;
    const double distance = GetDistanceBetweenPOINTs({static_cast<LONG>(left), top}, {rect.left, rect.top});
    // Of equally near places the uppermost stays.
    if (distance >= nearest) continue;
    nearest = distance;
    best =
        RECT{static_cast<LONG>(left), top, static_cast<LONG>(left + width), static_cast<LONG>(top + height)};
  }
  return best && ContainsRect(*best) ? best : std::nullopt;
}

std::optional<RECT> OutlineExtents::LargestInscribedRect(const POINT* centre,
                                                         std::optional<double> ratio) const {
  // Written this way round, the test also turns away a ratio that is no number.
  if (ratio && !(*ratio > 0)) return {};
  const POINT middle = centre ? *centre
                              : POINT{m_box.left + (m_box.right - m_box.left + 1) / 2,
                                      m_box.top + (m_box.bottom - m_box.top + 1) / 2};
  auto squareFromMiddle = [&](const RECT& rect) {
    const double x = (rect.left + rect.right) / 2 - double{1} * middle.x,
                 y = (rect.top + rect.bottom) / 2 - double{1} * middle.y;
    return x * x + y * y;
  };

  RECT best = {};
  int64_t bestArea = 0;
  double bestSquare = squareFromMiddle(best);
  for (int top = m_box.top; top <= m_box.bottom && !m_rows.empty(); ++top) {
    Extent shared = m_rows[top];
    // Going down, the shared columns can only get narrower, so once there is no room the deeper
    // rectangles need no look.
    for (int bottom = top; bottom <= m_box.bottom; ++bottom) {
      shared = {std::max(shared.first, m_rows[bottom].first), std::min(shared.last, m_rows[bottom].last)};
      const int64_t height = int64_t{bottom} - top + 1, room = int64_t{shared.last} - shared.first + 1;
      if (room < 1) break;
      int64_t width = room, left = shared.first;
      if (ratio) {
        width = SaturateToInt(static_cast<double>(height) * *ratio + 0.5);
        // Rounding may ask for one pixel too many: height 3 at ratio 1.5 gives 5, and in a room of
        // 4 it is taken as 4.
        if (width - 1 == room) --width;
        if (width > room) break;  // a higher one is wider still
        // With a small ratio a low rectangle rounds to no width, while a higher one may still have
        // some.
        if (width < 1) continue;
        left = std::clamp<int64_t>(middle.x - (width + 1) / 2, shared.first, shared.last - width + 1);
      }
      const RECT rect = {static_cast<LONG>(left), top, static_cast<LONG>(left + width - 1), bottom};
      const int64_t area = height * width, more = area - bestArea, rim = 2 * (height + width);
      const double square = squareFromMiddle(rect);
      // Areas that differ by less than the rim count as nearly equal, and the distance to the
      // middle decides. Against a best area of 100, one of 10 x 11 has a rim of 42: its 10 more
      // pixels win only if it lies no further off, give or take 1 in the square.
      const bool isBetter = more > rim || (more >= 1 && square <= bestSquare + 1) ||
                            (std::abs(more) < rim && square < bestSquare - 1);
      if (!isBetter) continue;
      best = rect, bestSquare = square;
      // The greatest area seen stays the measure even when a smaller rectangle is taken; otherwise
      // a chain of slightly smaller ones could shrink the result step by step.
      bestArea = std::max(bestArea, area);
    }
  }
  return bestArea > 0 ? std::optional(best) : std::nullopt;
}
