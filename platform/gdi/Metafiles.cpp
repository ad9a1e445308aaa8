/*
 * Records filled rectangles with their colours, and paints them again at another size. A recording
 * context carries a shared list of shapes; closing it ends the context and puts the same list
 * behind a new handle. No frame is stored: the header and the playing both work it out from the
 * shapes.
 */
#include "platform/gdi/Metafiles.h"

#include <algorithm>

#include "platform/gdi/Painting.h"

using namespace platform;

HDC CreateEnhMetaFileW(HDC, const char16_t* file, const RECT* frame, const char16_t*) {
  constexpr int kSide = 1 << 14;
  if (file || frame) return Fail(ERROR_NOT_SUPPORTED, nullptr);
  auto row = NewBitmap({kSide, 1, true, PixelLayout::Rgb32, {}});
  if (!row) return Fail(ERROR_NOT_ENOUGH_MEMORY, nullptr);
  auto dc = std::make_shared<DeviceContext>();
  dc->DrawOn(std::move(row), nullptr);
  // One row of pixels takes whatever is drawn, so that all drawing has a place to go.
  dc->surface.height = kSide;
  // Without a stride all 16384 rows share one row's memory. This must come after DrawOn, which
  // sets the surface from the picture.
  dc->surface.stride = 0;
  dc->clip = {{0, 0, kSide, kSide}};
  dc->recording = std::make_shared<Metafile>();
  return NewHandle<HDC>(std::move(dc));
}

HENHMETAFILE CloseEnhMetaFile(HDC context) {
  auto dc = FromHandle<DeviceContext>(context);
  // A context that doesn't record is refused before its handle is taken, and stays usable.
  if (!dc || !dc->recording) return Fail(ERROR_INVALID_HANDLE, nullptr);
  TakeObject(context);
  // `dc` still holds the context here, though its handle is gone.
  return NewHandle<HENHMETAFILE>(dc->recording);
}

BOOL DeleteEnhMetaFile(HENHMETAFILE metafile) {
  if (!FromHandle<Metafile>(metafile)) return FALSE;
  TakeObject(metafile);
  return TRUE;
}

namespace {

RECT FrameOf(const Metafile& metafile) {
  if (metafile.shapes.empty()) return {};
  // Starts from the first shape, since starting from zeros would pull the point (0, 0) into every
  // frame.
  RECT frame = metafile.shapes[0].area;
  for (auto& [shape, color] : metafile.shapes) {
    frame = {std::min(frame.left, shape.left), std::min(frame.top, shape.top),
             std::max(frame.right, shape.right), std::max(frame.bottom, shape.bottom)};
  }
  return frame;
}

}  // namespace

UINT GetEnhMetaFileHeader(HENHMETAFILE metafile, UINT size, ENHMETAHEADER* header) {
  auto found = FromHandle<Metafile>(metafile);
  if (!found) return 0;
  if (!header || size < sizeof(*header)) return Fail(ERROR_INVALID_PARAMETER, 0u);
  *header = {};
  header->nSize = sizeof(*header);
  header->rclBounds = FrameOf(*found);
  return header->nSize;
}

BOOL PlayEnhMetaFile(HDC context, HENHMETAFILE metafile, const RECT* area) {
  auto dc = DrawingTarget(context);
  auto played = FromHandle<Metafile>(metafile);
  if (!dc || !played || !area) return FALSE;
  const RECT frame = FrameOf(*played);
  // Shapes that touch have an edge in common at every size.
  auto place = [](LONG at, LONG first, LONG end, LONG to, LONG toEnd) {
    // Multiplies before dividing, in 64 bits, so little is lost: with a frame from 0 to 10 shown
    // from 0 to 25, an edge at 4 lands on 4 * 25 / 10 = 10.
    return static_cast<LONG>(to + (int64_t{at} - first) * (int64_t{toEnd} - to) / (int64_t{end} - first));
  };
  // The order of recording is kept, so later shapes cover earlier ones as they did at first.
  for (auto& [shape, color] : played->shapes) {
    auto across = [&](LONG x) { return place(x, frame.left, frame.right, area->left, area->right); };
    auto down = [&](LONG y) { return place(y, frame.top, frame.bottom, area->top, area->bottom); };
    PaintColor(*dc,
               dc->ToSurface({across(shape.left), down(shape.top), across(shape.right), down(shape.bottom)}),
               color);
  }
  return TRUE;
}
