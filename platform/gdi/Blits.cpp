#include "platform/gdi/Blits.h"

#include <algorithm>
#include <utility>

#include "platform/gdi/Painting.h"
#include "platform/gdi/Text.h"

using namespace platform;

namespace {

struct Place {
  int64_t x, y;
};

// A part of the surface that can be drawn on: what reaches over its edges is cut off.
RECT CutToSurface(const DrawingState& dc, Place first, Place end) {
  auto cut = [](int64_t place, int size) { return static_cast<LONG>(std::clamp<int64_t>(place, 0, size)); };
  return {cut(first.x, dc.surface.width), cut(first.y, dc.surface.height), cut(end.x, dc.surface.width),
          cut(end.y, dc.surface.height)};
}

// Where the caller's (0, 0) lies.
Place Origin(const DrawingState& dc) {
  return {int64_t{dc.corner.x} - dc.windowOrigin.x, int64_t{dc.corner.y} - dc.windowOrigin.y};
}

// Draws the pixels that `read` gives for a run of places on the surface.
template <class Read>
void DrawPixels(const DrawingState& dc, const RECT& area, Read read) {
  ForVisible(dc, area, [&](const RECT& part) {
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left));
    for (int y = part.top; y < part.bottom; ++y) {
      read(part.left, y, row);
      WritePixels(dc.surface, part.left, y, row);
    }
  });
}

// One bit of the result for each way in which brush, source and target can meet.
Argb Combine(BYTE table, Argb brush, Argb source, Argb target) {
  Argb result = 0;
  for (int way = 0; way < 8; ++way)
    if (table >> way & 1)
      result |= (way & 4 ? brush : ~brush) & (way & 2 ? source : ~source) & (way & 1 ? target : ~target);
  return result & 0xFFFFFF;
}

constexpr bool UsesSource(BYTE table) { return ((table >> 2 ^ table) & 0x33) != 0; }

// A bitmap's part as the target takes it. Between colours and masks, the background colours decide.
void ReadSource(const DrawingState& source, const DrawingState& target, int x, int y,
                std::span<Argb> colors) {
  bool toMask = target.bitmap.object->IsMonochrome();
  if (!toMask) return ReadBitmap(target, *source.bitmap.object, x, y, colors);
  ReadPixels(source.surface, x, y, colors);
  if (source.bitmap.object->IsMonochrome()) return;
  Argb background = ToArgb(source.backColor);
  for (Argb& color : colors) color = (color & 0xFFFFFF) == background ? 0xFFFFFF : 0;
}

}  // namespace

BOOL BitBlt(HDC context, int x, int y, int width, int height, HDC sourceContext, int xSource, int ySource,
            DWORD operation) {
  auto dc = DrawingTarget(context);
  if (!dc) return FALSE;
  BYTE table = static_cast<BYTE>(operation >> 16);
  Place first = {Origin(*dc).x + x, Origin(*dc).y + y};
  if (!UsesSource(table)) {
    RECT area = CutToSurface(*dc, first, {first.x + width, first.y + height});
    std::vector<Argb> brush;
    DrawPixels(*dc, area, [&](int left, int row, std::span<Argb> colors) {
      brush.resize(colors.size());
      ReadBrush(*dc, *dc->brush.object, left, row, brush);
      ReadPixels(dc->surface, left, row, colors);
      for (size_t i = 0; i < colors.size(); ++i) colors[i] = Combine(table, brush[i], 0, colors[i]);
    });
    return TRUE;
  }

  auto source = DrawingTarget(sourceContext);
  if (!source) return FALSE;
  // From a place on the target's surface to the one on the source's.
  Place shift = {Origin(*source).x + xSource - first.x, Origin(*source).y + ySource - first.y};
  // What the source lacks isn't drawn.
  Place from = {std::max(first.x, -shift.x), std::max(first.y, -shift.y)};
  Place end = {std::min(first.x + width, source->surface.width - shift.x),
               std::min(first.y + height, source->surface.height - shift.y)};
  RECT area = CutToSurface(*dc, from, end);
  if (IsEmpty(area)) return TRUE;

  auto read = [&](int left, int row, std::span<Argb> colors) {
    ReadSource(*source, *dc, static_cast<int>(left + shift.x), static_cast<int>(row + shift.y), colors);
  };
  // A part that is moved within one picture is read before it is written over.
  std::vector<Argb> copy;
  auto columns = static_cast<size_t>(area.right - area.left);
  bool isSame = source->surface.top == dc->surface.top;
  for (int row = area.top; isSame && row < area.bottom; ++row) {
    copy.resize(copy.size() + columns);
    read(area.left, row, std::span(copy).last(columns));
  }
  auto readSource = [&](int left, int row, std::span<Argb> colors) {
    if (!isSame) return read(left, row, colors);
    auto at = copy.begin() + static_cast<ptrdiff_t>(columns) * (row - area.top) + (left - area.left);
    std::copy_n(at, colors.size(), colors.begin());
  };

  std::vector<Argb> brush, target;
  DrawPixels(*dc, area, [&](int left, int row, std::span<Argb> colors) {
    readSource(left, row, colors);
    if (operation == SRCCOPY) return;
    brush.resize(colors.size());
    target.resize(colors.size());
    ReadBrush(*dc, *dc->brush.object, left, row, brush);
    ReadPixels(dc->surface, left, row, target);
    for (size_t i = 0; i < colors.size(); ++i) colors[i] = Combine(table, brush[i], colors[i], target[i]);
  });
  return TRUE;
}

BOOL PatBlt(HDC context, int x, int y, int width, int height, DWORD operation) {
  return BitBlt(context, x, y, width, height, nullptr, 0, 0, operation);
}

// Whether the place can be drawn on, which it then holds as one on the surface.
static bool FindPixel(const DrawingState& dc, int& x, int& y) {
  POINT place = dc.ToSurface(x, y);
  x = place.x, y = place.y;
  return !IsEmpty(VisibleBounds(dc, {x, y, x + 1, y + 1}));
}

COLORREF GetPixel(HDC context, int x, int y) {
  auto dc = DrawingTarget(context);
  if (!dc || !FindPixel(*dc, x, y)) return CLR_INVALID;
  Argb color;
  ReadPixels(dc->surface, x, y, {&color, 1});
  return RGB(color >> 16, color >> 8, color);
}

COLORREF SetPixel(HDC context, int x, int y, COLORREF color) {
  auto dc = DrawingTarget(context);
  int column = x, row = y;
  if (!dc || !FindPixel(*dc, column, row)) return CLR_INVALID;
  PaintColor(*dc, {column, row, column + 1, row + 1}, color);
  return GetPixel(context, x, y);
}

int SetDIBitsToDevice(HDC context, int x, int y, DWORD width, DWORD height, int xSource, int ySource,
                      UINT firstLine, UINT lines, const void* bits, const BITMAPINFO* info, UINT usage) {
  auto dc = DrawingTarget(context);
  if (!dc) return 0;
  auto shape = ReadBitmapInfo(info, usage, dc->palette.object->colors);
  if (!shape || !bits || lines == 0 || firstLine >= static_cast<UINT>(shape->height))
    return Fail(ERROR_INVALID_PARAMETER, 0);

  // `bits` is a picture of its own, which lies `firstLine` rows inside the whole one.
  shape->height = static_cast<int>(std::min<UINT>(lines, shape->height - firstLine));
  Surface source = shape->SurfaceAt(const_cast<void*>(bits));
  // Where the uppermost row that is there belongs within the rectangle.
  int64_t top =
      shape->topDown ? int64_t{firstLine} - ySource : int64_t{height} + ySource - firstLine - shape->height;

  Place corner = {Origin(*dc).x + x, Origin(*dc).y + y};
  Place picture = {corner.x - xSource, corner.y + top};
  Place first = {std::max(corner.x, picture.x), std::max(corner.y, picture.y)};
  Place end = {std::min(corner.x + width, picture.x + source.width),
               std::min(corner.y + height, picture.y + source.height)};
  DrawPixels(*dc, CutToSurface(*dc, first, end), [&](int left, int row, std::span<Argb> colors) {
    ReadPixels(source, static_cast<int>(left - picture.x), static_cast<int>(row - picture.y), colors);
  });
  return source.height;
}

int StretchDIBits(HDC context, int x, int y, int width, int height, int xSource, int ySource, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation) {
  auto dc = DrawingTarget(context);
  if (!dc) return 0;
  auto shape = ReadBitmapInfo(info, usage, dc->palette.object->colors);
  if (!shape || !bits || operation != SRCCOPY || width <= 0 || height <= 0 || xSource < 0 || ySource < 0 ||
      sourceWidth <= 0 || sourceHeight <= 0 || sourceWidth > shape->width - xSource ||
      sourceHeight > shape->height - ySource)
    return Fail(ERROR_INVALID_PARAMETER, 0);

  Surface source = shape->SurfaceAt(const_cast<void*>(bits));
  int top = shape->topDown ? ySource : shape->height - ySource - sourceHeight;
  Place corner = {Origin(*dc).x + x, Origin(*dc).y + y};
  // The source pixel under the middle of each place.
  auto pick = [](int64_t place, int64_t places, int pixels) {
    return static_cast<int>((2 * place + 1) * pixels / (2 * places));
  };
  std::vector<Argb> from(static_cast<size_t>(sourceWidth));
  int last = -1;
  RECT area = CutToSurface(*dc, corner, {corner.x + width, corner.y + height});
  DrawPixels(*dc, area, [&](int left, int row, std::span<Argb> colors) {
    int picked = top + pick(row - corner.y, height, sourceHeight);
    if (picked != last) ReadPixels(source, xSource, picked, from);
    last = picked;
    for (Argb& color : colors) color = from[static_cast<size_t>(pick(left++ - corner.x, width, sourceWidth))];
  });
  return shape->height;
}

int SetStretchBltMode(HDC context, int mode) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? std::exchange(dc->stretchMode, mode) : 0;
}
