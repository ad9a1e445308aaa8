// Lines, and the shapes whose rims are lines.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

#include "platform/gdi/Painting.h"
#include "platform/window/SystemSettings.h"

using namespace platform;

namespace {

// Copying goes straight to PaintColor, while the other mode reads each visible row, flips the
// pen's bits in it and writes it back. Flipping twice undoes itself, so callers must cover a pixel
// only once, corners above all.
void PaintPen(const DrawingState& dc, const RECT& area) {
  const COLORREF color = dc.pen.object->color;
  if (dc.lineMode == R2_COPYPEN) return PaintColor(dc, area, color);
  ForVisible(dc, area, [&](const RECT& part) {
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left));
    for (int y = part.top; y < part.bottom; ++y) {
      ReadPixels(dc.surface, part.left, y, row);
      for (Argb& pixel : row) pixel ^= ToArgb(color);
      WritePixels(dc.surface, part.left, y, row);
    }
  });
}

// From the square of two pixels around the first point up to that around the last, so that a frame's corners
// are covered once.
void DrawWideLine(const DrawingState& dc, POINT from, POINT to) {
  // From (10, 5) to (20, 5) this covers columns 9 to 18 and rows 4 and 5. The next side's square
  // starts at column 19, so the two meet without overlapping. At most one of the four tests may
  // hold, which LineTo ensures by refusing slanted wide lines.
  if (from == to) return;
  RECT line = {from.x - 1, from.y - 1, from.x + 1, from.y + 1};
  if (to.x > from.x) line.right = to.x - 1;
  if (to.x < from.x) line.left = to.x + 1;
  if (to.y > from.y) line.bottom = to.y - 1;
  if (to.y < from.y) line.top = to.y + 1;
  PaintPen(dc, line);
}

// Leaves out the end point. A line and its mirror image cover mirrored pixels, whichever way they are drawn,
// so that small triangles look even.
void DrawLine(const DrawingState& dc, POINT from, POINT to) {
  // Every line is walked downwards, or to the right if it is level, so both directions round alike
  // and `height` is never negative.
  bool turned = to.y < from.y || (to.y == from.y && to.x < from.x);
  if (turned) std::swap(from, to);
  int64_t width = int64_t{to.x} - from.x, height = int64_t{to.y} - from.y;
  int64_t steps = std::max(std::abs(width), height);
  // After a swap the point to leave out is the one at step 0, so the steps run from 1 to `steps`,
  // both included, in place of 0 to `steps` - 1.
  int64_t first = turned ? 1 : 0, end = turned ? steps + 1 : steps;
  // Two equal points give no steps and end here, before `place` would divide by 0.
  if (first >= end) return;

  // How far the line has moved along one axis after that many steps, rounded to the nearest pixel.
  // The sign is put back after rounding, so halves go away from the start on both sides: a
  // distance of 3 in 6 steps gives (6 + 6) / 12 = 1 at step 1, and -3 gives -1.
  auto place = [&](int64_t distance, int64_t step) {
    int64_t moved = (2 * std::abs(distance) * step + steps) / (2 * steps);
    return static_cast<LONG>(distance < 0 ? -moved : moved);
  };
  // A level or upright line is one rectangle. The 1 is added because right and lower edges lie
  // just outside the area.
  if (width == 0 || height == 0) {
    LONG x = from.x + place(width, first), y = from.y + place(height, first);
    return PaintPen(dc, {x, y, from.x + place(width, end - 1) + 1, from.y + place(height, end - 1) + 1});
  }
  RECT visible = VisibleBounds(dc, {std::min(from.x, to.x), from.y, std::max(from.x, to.x) + 1, to.y + 1});
  if (IsEmpty(visible)) return;
  // Only the steps that can show.
  if (steps == height) {
    // In a steep line each step is one row, so the visible rows give the steps directly.
    first = std::max<int64_t>(first, visible.top - from.y);
    end = std::min<int64_t>(end, visible.bottom - from.y);
  } else {
    // In a flat line each step is one column. Leftwards, step k lies at from.x - k: from 20 with
    // columns 5 to 10 visible, the steps run from 20 - 11 + 1 = 10 to 15.
    first = std::max<int64_t>(first, width > 0 ? visible.left - from.x : from.x - visible.right + 1);
    end = std::min<int64_t>(end, width > 0 ? visible.right - from.x : from.x - visible.left + 1);
  }
  for (int64_t step = first; step < end; ++step) {
    LONG x = from.x + place(width, step), y = from.y + place(height, step);
    PaintPen(dc, {x, y, x + 1, y + 1});
  }
}

// The pixels between each two edges that a row crosses.
void FillPolygon(const DrawingState& dc, const std::vector<POINT>& points) {
  // Needs at least one point; Polygon passes no fewer than two.
  RECT box = {points[0].x, points[0].y, points[0].x + 1, points[0].y + 1};
  for (POINT p : points)
    box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x + 1),
           std::max(box.bottom, p.y + 1)};
  RECT visible = VisibleBounds(dc, box);
  std::vector<double> crossings;
  for (LONG y = visible.top; y < visible.bottom; ++y) {
    crossings.clear();
    for (size_t i = 0; i < points.size(); ++i) {
      POINT a = points[i], b = points[(i + 1) % points.size()];
      // An edge counts from its upper end to just before its lower one. Two edges that meet on the
      // way down thus count once at their corner, level edges never count and can't cause a
      // division by 0, and each row has an even number of crossings.
      if ((a.y <= y) == (b.y <= y)) continue;
      crossings.push_back(a.x + (double{1} * b.x - a.x) * (y - a.y) / (double{1} * b.y - a.y));
    }
    std::ranges::sort(crossings);
    // Crossings are taken in pairs, so a part that the outline winds around twice stays empty.
    // Crossings at 2.5 and 6.2 fill columns 3 to 6; at 2.3 and 2.6 no column lies between, and the
    // area is empty.
    for (size_t i = 0; i + 1 < crossings.size(); i += 2)
      PaintBrush(dc,
                 {static_cast<LONG>(std::ceil(crossings[i])), y,
                  static_cast<LONG>(std::floor(crossings[i + 1])) + 1, y + 1},
                 *dc.brush.object);
  }
}

// The four sides of a frame of one pixel, without its inside.
template <class Paint>
void ForSides(const RECT& r, Paint paint) {
  // The upright sides leave out the first and last row, so no corner is painted twice.
  // DrawFocusRect depends on that, as inverting a pixel twice would bring it back.
  paint({r.left, r.top, r.right, r.top + 1});
  // In a frame of a single row the upper and lower sides are the same, so the second is skipped;
  // likewise for a single column below.
  if (r.bottom - r.top > 1) paint({r.left, r.bottom - 1, r.right, r.bottom});
  paint({r.left, r.top + 1, r.left + 1, r.bottom - 1});
  if (r.right - r.left > 1) paint({r.right - 1, r.top + 1, r.right, r.bottom - 1});
}

}  // namespace

int SetROP2(HDC context, int mode) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc || (mode != R2_COPYPEN && mode != R2_XORPEN)) return Fail(ERROR_INVALID_PARAMETER, 0);
  return std::exchange(dc->lineMode, mode);
}

BOOL MoveToEx(HDC context, int x, int y, POINT* previous) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc) return FALSE;
  if (previous) *previous = dc->position;
  dc->position = {x, y};
  return TRUE;
}

BOOL LineTo(HDC context, int x, int y) {
  auto dc = DrawingTarget(context);
  if (!dc) return FALSE;
  // The position is kept in the caller's coordinates and converted only now, so both ends go
  // through the same mapping.
  const POINT from = dc->ToSurface(dc->position.x, dc->position.y), to = dc->ToSurface(x, y);
  const bool isWide = dc->pen.object->isWide;
  if (isWide && from.x != to.x && from.y != to.y) return Fail(ERROR_NOT_SUPPORTED, FALSE);
  isWide ? DrawWideLine(*dc, from, to) : DrawLine(*dc, from, to);
  dc->position = {x, y};
  return TRUE;
}

BOOL Polygon(HDC context, const POINT* points, int count) {
  auto dc = DrawingTarget(context);
  if (!dc) return FALSE;
  if (!points || count < 2) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  std::vector<POINT> places;
  for (int i = 0; i < count; ++i) places.push_back(dc->ToSurface(points[i].x, points[i].y));
  FillPolygon(*dc, places);
  // The remainder joins the last point to the first. Each side leaves out its end, which the next
  // side then draws as its start. The rim follows the filling, so it stays on top.
  for (size_t i = 0; i < places.size(); ++i) DrawLine(*dc, places[i], places[(i + 1) % places.size()]);
  return TRUE;
}

int FillRect(HDC context, const RECT* area, HBRUSH brush) {
  auto dc = DrawingTarget(context);
  auto filling = FromHandle<Brush>(brush);
  if (!dc || !filling || !area) return FALSE;
  PaintBrush(*dc, dc->ToSurface(*area), *filling);
  return TRUE;
}

int FrameRect(HDC context, const RECT* area, HBRUSH brush) {
  auto dc = DrawingTarget(context);
  auto filling = FromHandle<Brush>(brush);
  if (!dc || !filling || !area) return FALSE;
  RECT frame = dc->ToSurface(*area);
  if (!IsEmpty(frame)) ForSides(frame, [&](const RECT& side) { PaintBrush(*dc, side, *filling); });
  return TRUE;
}

BOOL DrawEdge(HDC context, RECT* area, UINT edge, UINT sides) {
  auto dc = DrawingTarget(context);
  if (!dc || !area) return FALSE;
  if ((sides != BF_TOP && sides != BF_RECT) || !edge || (edge & ~EDGE_ETCHED))
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  RECT r = dc->ToSurface(*area);
  // The outer line comes first, since `r` shrinks after each one and the second must lie inside
  // it.
  for (UINT line : {BDR_SUNKENOUTER, BDR_RAISEDINNER}) {
    if (!(edge & line)) continue;
    COLORREF shadow = GetSysColor(COLOR_3DSHADOW), light = GetSysColor(COLOR_3DHIGHLIGHT);
    // The inner line has its light side at the top left, the reverse of the outer one, so both
    // together look like a groove.
    if (line == BDR_RAISEDINNER) std::swap(shadow, light);
    PaintColor(*dc, {r.left, r.top, r.right, r.top + 1}, shadow);
    if (sides == BF_RECT) {
      PaintColor(*dc, {r.left, r.top, r.left + 1, r.bottom}, shadow);
      PaintColor(*dc, {r.right - 1, r.top, r.right, r.bottom}, light);
      PaintColor(*dc, {r.left, r.bottom - 1, r.right, r.bottom}, light);
      r = {r.left + 1, r.top, r.right - 1, r.bottom - 1};
    }
    // Moves the top for both kinds of sides. With BF_TOP nothing else shrinks, and a second line
    // lies right below the first.
    ++r.top;
  }
  return TRUE;
}

BOOL DrawFocusRect(HDC context, const RECT* area) {
  auto dc = DrawingTarget(context);
  if (!dc || !area) return FALSE;
  RECT frame = dc->ToSurface(*area);
  if (IsEmpty(frame)) return TRUE;
  auto turn = [&](const RECT& part) {
    for (LONG y = part.top; y < part.bottom; ++y)
      for (LONG x = part.left; x < part.right; ++x) {
        // Every other pixel, counted from the frame's own corner, so the dots don't depend on
        // where the frame lies. Drawing the same frame again meets the same pixels.
        if ((x + y - frame.left - frame.top) & 1) continue;
        Argb pixel;
        ReadPixels(dc->surface, x, y, {&pixel, 1});
        pixel ^= 0xFFFFFF;
        WritePixels(dc->surface, x, y, {&pixel, 1});
      }
  };
  ForSides(frame, [&](const RECT& side) { ForVisible(*dc, side, turn); });
  return TRUE;
}
