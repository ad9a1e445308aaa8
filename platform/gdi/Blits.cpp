#include "platform/gdi/Blits.h"

#include <algorithm>
#include <utility>

#include "platform/gdi/Objects.h"

using namespace platform;

namespace {

// The part of a run of `length` places from `start` on that lies in 0 to `limit`, counted from the run's
// start.
struct Run {
  int64_t first, end;
};

Run Clip(int64_t start, int64_t length, int64_t limit) {
  return {std::max<int64_t>(0, -start), std::min(length, limit - start)};
}

Run Common(Run a, Run b) { return {std::max(a.first, b.first), std::min(a.end, b.end)}; }

// The context to draw on, or null with the reason as the last error.
std::shared_ptr<DeviceContext> Target(HDC context) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc && dc->surface.top ? dc : Fail(ERROR_INVALID_HANDLE, nullptr);
}

}  // namespace

int SetDIBitsToDevice(HDC context, int x, int y, DWORD width, DWORD height, int xSource, int ySource,
                      UINT firstLine, UINT lines, const void* bits, const BITMAPINFO* info, UINT usage) {
  auto dc = Target(context);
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

  Run rows = Common(Clip(top, source.height, height), Clip(y + top, source.height, dc->surface.height));
  Run columns = Common(Clip(xSource, width, source.width), Clip(x, width, dc->surface.width));
  if (columns.first < columns.end) {
    std::vector<Argb> colors(static_cast<size_t>(columns.end - columns.first));
    for (int64_t row = rows.first; row < rows.end; ++row) {
      ReadPixels(source, xSource + columns.first, row, colors);
      WritePixels(dc->surface, x + columns.first, y + top + row, colors);
    }
  }
  return source.height;
}

int StretchDIBits(HDC context, int x, int y, int width, int height, int xSource, int ySource, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation) {
  auto dc = Target(context);
  if (!dc) return 0;
  auto shape = ReadBitmapInfo(info, usage, dc->palette.object->colors);
  if (!shape || !bits || operation != SRCCOPY || width <= 0 || height <= 0 || xSource < 0 || ySource < 0 ||
      sourceWidth <= 0 || sourceHeight <= 0 || sourceWidth > shape->width - xSource ||
      sourceHeight > shape->height - ySource)
    return Fail(ERROR_INVALID_PARAMETER, 0);

  Surface source = shape->SurfaceAt(const_cast<void*>(bits));
  int top = shape->topDown ? ySource : shape->height - ySource - sourceHeight;
  Run rows = Clip(y, height, dc->surface.height);
  Run columns = Clip(x, width, dc->surface.width);
  if (columns.first >= columns.end) return shape->height;

  // The source pixel under the middle of each place.
  auto pick = [](int64_t place, int64_t places, int pixels) {
    return (2 * place + 1) * pixels / (2 * places);
  };
  std::vector<Argb> from(static_cast<size_t>(sourceWidth));
  std::vector<Argb> colors(static_cast<size_t>(columns.end - columns.first));
  int64_t last = -1;
  for (int64_t row = rows.first; row < rows.end; ++row) {
    int64_t picked = top + pick(row, height, sourceHeight);
    if (picked != last) {
      ReadPixels(source, xSource, picked, from);
      for (int64_t i = columns.first; i < columns.end; ++i)
        colors[i - columns.first] = from[pick(i, width, sourceWidth)];
      last = picked;
    }
    WritePixels(dc->surface, x + columns.first, y + row, colors);
  }
  return shape->height;
}

int SetStretchBltMode(HDC context, int mode) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? std::exchange(dc->stretchMode, mode) : 0;
}
