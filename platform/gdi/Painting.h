// What every kind of drawing ends in: colours on those pixels of a surface that the context may change.
// Places are counted on the surface; alpha becomes 0 wherever something is painted.
#pragma once

#include "platform/gdi/Objects.h"

namespace platform {

// Calls `paint` with each part of the rectangle that shows.
template <class Paint>
void ForVisible(const DrawingState& dc, const RECT& area, Paint paint) {
  for (const RECT& visible : dc.clip) {
    RECT part = Common(visible, area);
    if (IsEmpty(part)) continue;
    if (dc.drawn) *dc.drawn = Around(*dc.drawn, part);
    paint(part);
  }
}

// The bounds of all that shows of the rectangle.
RECT VisibleBounds(const DrawingState& dc, const RECT& area);

void PaintColor(const DrawingState& dc, const RECT& area, COLORREF color);
void PaintBrush(const DrawingState& dc, const RECT& area, const Brush& brush);

// Lays the colour on as densely as `coverage` says, whose rows begin at the upper left of `area`.
void PaintMask(const DrawingState& dc, const RECT& area, const BYTE* coverage, ptrdiff_t stride,
               COLORREF color);

// The brush's colours for a run of pixels. A pattern lies still, whatever part of it is asked for.
void ReadBrush(const DrawingState& dc, const Brush& brush, int x, int y, std::span<Argb> colors);

// The bitmap's pixels as the context sees them: one without colours of its own takes the text colour for 0
// and the background colour for 1.
void ReadBitmap(const DrawingState& dc, const Bitmap& bitmap, int x, int y, std::span<Argb> colors);

// Each channel of `below` moved towards `above`; an opacity of 255 gets there.
constexpr Argb Mix(Argb below, Argb above, int opacity) {
  Argb mixed = 0;
  for (int shift = 0; shift < 24; shift += 8) {
    int from = below >> shift & 0xFF, to = above >> shift & 0xFF;
    mixed |= static_cast<Argb>((from * (255 - opacity) + to * opacity + 127) / 255) << shift;
  }
  return mixed;
}

}  // namespace platform
