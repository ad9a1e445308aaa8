/*
 * Puts colours on a surface, or into a recording, wherever the clip lets a rectangle show. The
 * painters hand their work to ForVisible and build one row at a time for WritePixels. Rows come
 * from a plain colour, from ReadBrush or from a blend with what is already there.
 */
#include "platform/gdi/Painting.h"

#include <algorithm>

namespace platform {

RECT VisibleBounds(const DrawingState& dc, const RECT& area) {
  RECT bounds = {};
  // An empty rectangle counts for nothing in Around, so the first part replaces the zero start.
  ForVisible(dc, area, [&](const RECT& part) { bounds = Around(bounds, part); });
  return bounds;
}

void PaintColor(const DrawingState& dc, const RECT& area, COLORREF color) {
  ForVisible(dc, area, [&](const RECT& part) {
    // A recording keeps the clipped part and its colour, and no pixel is touched.
    if (dc.recording) return dc.recording->shapes.push_back({part, color});
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left), ToArgb(color));
    for (int y = part.top; y < part.bottom; ++y) WritePixels(dc.surface, part.left, y, row);
  });
}

void PaintBrush(const DrawingState& dc, const RECT& area, const Brush& brush) {
  if (brush.isHollow) return;
  if (!brush.pattern) return PaintColor(dc, area, brush.color);
  ForVisible(dc, area, [&](const RECT& part) {
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left));
    for (int y = part.top; y < part.bottom; ++y) {
      ReadBrush(dc, brush, part.left, y, row);
      WritePixels(dc.surface, part.left, y, row);
    }
  });
}

void PaintMask(const DrawingState& dc, const RECT& area, const BYTE* coverage, ptrdiff_t stride,
               COLORREF color) {
  Argb above = ToArgb(color);
  ForVisible(dc, area, [&](const RECT& part) {
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left));
    for (int y = part.top; y < part.bottom; ++y) {
      // The mask hangs on the corner of `area`, not of the part. With area at (10, 5), part.left
      // 13, y 7 and stride 20, reading starts at byte 2 * 20 + 3 = 43.
      const BYTE* opacity = coverage + stride * (y - area.top) + (part.left - area.left);
      ReadPixels(dc.surface, part.left, y, row);
      for (Argb& pixel : row) pixel = Mix(pixel, above, *opacity++);
      WritePixels(dc.surface, part.left, y, row);
    }
  });
}

void ReadBrush(const DrawingState& dc, const Brush& brush, int x, int y, std::span<Argb> colors) {
  if (!brush.pattern) {
    std::ranges::fill(colors, ToArgb(brush.color));
    return;
  }
  const Surface& tile = brush.pattern->surface;
  // % keeps the sign of the left side, so places before the corner need the second step: for size
  // 8, -3 gives -3, then 5.
  auto wrap = [](int place, int size) { return (place % size + size) % size; };
  std::vector<Argb> row(static_cast<size_t>(tile.width));
  int line = wrap(y - dc.corner.y, tile.height);
  // A hatch is only a mask: 0 takes the brush's colour, other values the background colour.
  if (brush.isHatched) {
    ReadPixels(tile, 0, line, row);
    for (Argb& color : row) color = ToArgb(color ? dc.backColor : brush.color);
  } else {
    ReadBitmap(dc, *brush.pattern, 0, line, row);
  }
  // The tile's row is read once and repeated; counting from dc.corner keeps neighbouring runs in
  // step.
  for (Argb& color : colors) color = row[static_cast<size_t>(wrap(x++ - dc.corner.x, tile.width))];
}

void ReadBitmap(const DrawingState& dc, const Bitmap& bitmap, int x, int y, std::span<Argb> colors) {
  ReadPixels(bitmap.surface, x, y, colors);
  if (!bitmap.IsMonochrome()) return;
  for (Argb& color : colors) color = ToArgb(color ? dc.backColor : dc.textColor);
}

}  // namespace platform
