/*
 * Paints linear gradients in two ways, both on what DrawingTarget finds for the context.
 * GradientFill paints opaque rows of one colour each. Graphics::FillRectangle asks a
 * LinearGradientBrush for the colour of each visible pixel and mixes it with what is there by its
 * alpha. The brush holds a start and a step per pixel in each direction, so one formula serves for
 * every angle.
 */
#include "platform/gdi/Gradients.h"

#include <cmath>

#include "platform/gdi/Painting.h"

using namespace platform;

BOOL GradientFill(HDC context, const TRIVERTEX* corners, ULONG count, const void* rectangles,
                  ULONG rectangleCount, ULONG kind) {
  auto dc = DrawingTarget(context);
  if (!dc) return FALSE;
  if (kind != GRADIENT_FILL_RECT_V) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  std::span shapes(static_cast<const GRADIENT_RECT*>(rectangles), rectangleCount);
  for (const auto& [first, last] : shapes) {
    // Checked before the corners are read. Rectangles earlier in the list are painted already when
    // this fails.
    if (first >= count || last >= count) return Fail(ERROR_INVALID_PARAMETER, FALSE);
    const TRIVERTEX &from = corners[first], &to = corners[last];
    RECT area = dc->ToSurface({from.x, from.y, to.x, to.y});
    int64_t height = int64_t{area.bottom} - area.top;
    RECT visible = VisibleBounds(*dc, area);
    for (LONG y = visible.top; y < visible.bottom; ++y) {
      // Weights come from the whole area, not the visible part, so clipping does not shift the
      // colours. The shift keeps the high byte: over 4 rows from 0xFF00 to 0, the rows get 255,
      // 191, 127 and 63.
      auto mix = [&](int a, int b) {
        return static_cast<BYTE>((a * (area.bottom - y) + b * (y - area.top)) / height >> 8);
      };
      PaintColor(*dc, {area.left, y, area.right, y + 1},
                 RGB(mix(from.Red, to.Red), mix(from.Green, to.Green), mix(from.Blue, to.Blue)));
    }
  }
  return TRUE;
}

namespace Gdiplus {

LinearGradientBrush::LinearGradientBrush(const RectF& area, const Color& first, const Color& second,
                                         LinearGradientMode mode)
    : m_x(area.X),
      m_y(area.Y),
      m_across(0),
      m_down(0),
      m_first(first.GetValue()),
      m_second(second.GetValue()) {
  // A side of no length leaves both steps at 0, which IsUsable reports.
  if (mode == LinearGradientModeHorizontal && area.Width > 0) m_across = 1.0 / area.Width;
  if (mode == LinearGradientModeVertical && area.Height > 0) m_down = 1.0 / area.Height;
}

LinearGradientBrush::LinearGradientBrush(const Point& from, const Point& to, const Color& first,
                                         const Color& second)
    : m_x(from.X),
      m_y(from.Y),
      m_across(0),
      m_down(0),
      m_first(first.GetValue()),
      m_second(second.GetValue()) {
  double width = double{1} * to.X - from.X, height = double{1} * to.Y - from.Y;
  double square = width * width + height * height;
  // From (0, 0) to (30, 40) the steps are 0.012 and 0.016, so the end point gives 0.36 + 0.64 = 1.
  // Points at right angles to the line share a colour.
  if (square > 0) m_across = width / square, m_down = height / square;
}

ARGB LinearGradientBrush::At(int x, int y) const {
  double place = (x - m_x) * m_across + (y - m_y) * m_down;
  // Keeps the fraction only: 1.25 becomes 0.25, and -0.25 becomes 0.75.
  place -= std::floor(place);
  ARGB color = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    int from = m_first >> shift & 0xFF, to = m_second >> shift & 0xFF;
    color |= static_cast<ARGB>(std::lround(from + (to - from) * place)) << shift;
  }
  return color;
}

Status Graphics::FillRectangle(const LinearGradientBrush* brush, const RectF& area) {
  auto dc = DrawingTarget(m_context);
  if (!dc || !brush || !brush->IsUsable()) return InvalidParameter;
  // The clamp keeps the cast within LONG. Halves go up: 2.5 becomes 3, -2.5 becomes -2.
  auto edge = [](REAL place) { return static_cast<LONG>(std::floor(std::clamp(place, -1e6f, 1e6f) + 0.5f)); };
  RECT pixels = {edge(area.X), edge(area.Y), edge(area.X + area.Width), edge(area.Y + area.Height)};
  // The brush counts in the caller's coordinates, so the place of their zero point is taken off
  // each surface position.
  POINT origin = dc->ToSurface(0, 0);
  ForVisible(*dc, dc->ToSurface(pixels), [&](const RECT& part) {
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left));
    for (int y = part.top; y < part.bottom; ++y) {
      ReadPixels(dc->surface, part.left, y, row);
      int x = part.left - origin.x;
      for (Argb& pixel : row) {
        ARGB above = brush->At(x++, y - origin.y);
        pixel = Mix(pixel, above, above >> 24);
      }
      WritePixels(dc->surface, part.left, y, row);
    }
  });
  return Ok;
}

}  // namespace Gdiplus
