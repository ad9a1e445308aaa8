// Moves what a window shows.
#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Objects.h"
#include "platform/window/Repaint.h"
#include "platform/window/WindowObject.h"

using namespace platform;

namespace {

RECT Moved(const RECT& r, int x, int y) { return {r.left + x, r.top + y, r.right + x, r.bottom + y}; }

}  // namespace

int ScrollWindowEx(HWND handle, int dx, int dy, const RECT* part, const RECT* limits, HRGN stale, RECT*,
                   UINT) {
  auto window = FindWindowObject(handle);
  if (!window) return 0;
  RECT client;
  GetClientRect(handle, &client);
  if (limits) client = Common(client, *limits);
  RECT from = part ? Common(*part, client) : client, to = Common(Moved(from, dx, dy), client);

  HDC context = GetDC(handle);
  RectList visible;
  if (auto dc = DrawingTarget(context))
    for (const RECT& r : dc->clip) visible.push_back(Moved(r, -dc->corner.x, -dc->corner.y));
  if (!IsEmpty(to))
    BitBlt(context, to.left, to.top, to.right - to.left, to.bottom - to.top, context, to.left - dx,
           to.top - dy, SRCCOPY);
  ReleaseDC(handle, context);

  // What could be seen before, and was up to date, is right at its new place. All else that was moved or
  // moved away from isn't.
  RectList good = Within(visible, from);
  for (const RECT& r : window->outdated) good = Without(good, r);
  RectList rest = Without(Within(visible, from), to);
  for (const RECT& r : Within(visible, to)) rest.push_back(r);
  for (const RECT& r : good) rest = Without(rest, Common(Moved(r, dx, dy), to));
  int kind = KindOf(rest);
  if (auto region = FromHandle<Region>(stale)) region->area = std::move(rest);
  return kind;
}
