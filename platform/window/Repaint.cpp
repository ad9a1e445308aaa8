/*
 * Keeps note of which parts of each window are out of date and makes the contexts that paint them.
 * Invalidate gathers rectangles in a window's outdated list, in client coordinates; BeginPaint
 * takes that list over and clips a context to it. Drawing lands in the picture of the top window,
 * which the windows inside it share. Giving a context back adds its bounds to that top window's
 * changed rectangle, and PresentChanges hands this to the desktop and clears it. So what is drawn
 * is only reported once its context has been given back.
 */
#include "platform/window/Repaint.h"

#include <algorithm>
#include <utility>

#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Objects.h"
#include "platform/window/Messages.h"
#include "platform/window/WindowContext.h"
#include "platform/window/WindowObject.h"

using namespace platform;

namespace {

// An area in more pieces than this is taken as one rectangle.
constexpr size_t kMostPieces = 16;

RECT Moved(const RECT& r, int x, int y) { return {r.left + x, r.top + y, r.right + x, r.bottom + y}; }
RECT ClientArea(const Window& w) {
  return {0, 0, w.client.right - w.client.left, w.client.bottom - w.client.top};
}

RECT AroundAll(const RectList& area) {
  RECT all = {};
  for (const RECT& r : area) all = Around(all, r);
  return all;
}

// Stricter than Window::IsVisible: redraw switched off in the window, or in one it lies in, counts
// as hidden too. The screen ends the walk and isn't tested itself.
bool ShowsItself(const Window& window) {
  for (const Window* w = &window; w->parent; w = w->parent)
    if (!(w->style & WS_VISIBLE) || w->isRedrawOff) return false;
  return true;
}

// What can be seen of the window, on the screen: what covers it is left out where the styles ask for it.
RectList VisibleArea(const Window& window, bool wholeFrame) {
  if (!ShowsItself(window)) return {};
  POINT corner = window.ClientOnScreen();
  RectList area = {wholeFrame ? window.FrameOnScreen() : Moved(ClientArea(window), corner.x, corner.y)};
  if (!wholeFrame && (window.style & WS_CLIPCHILDREN)) {
    for (const auto& child : window.children)
      if (child->style & WS_VISIBLE) area = Without(area, child->FrameOnScreen());
  }
  // Each level cuts the area to the parent's client area. The walk ends at the top window, which
  // has a picture of its own and so isn't cut by other top windows.
  for (const Window* w = &window; w->parent && !w->IsTop(); w = w->parent) {
    POINT place = w->parent->ClientOnScreen();
    area = Within(area, Moved(ClientArea(*w->parent), place.x, place.y));
    if (!(w->style & WS_CLIPSIBLINGS)) continue;
    for (const auto& sibling : w->parent->children) {
      // Children are kept with the topmost first, so those from here on lie beneath and cover
      // nothing.
      if (sibling.get() == w) break;
      if (sibling->style & WS_VISIBLE) area = Without(area, sibling->FrameOnScreen());
    }
  }
  return area;
}

// The context of a window's own picture. The desktop sees what was drawn once the context is given back.
struct WindowContext : DeviceContext {
  HWND top = nullptr;
  RECT drawn = {};
};

// The limits in "only" are in client coordinates; null sets no limit, while an empty list lets
// nothing through. Without a picture a handle still comes back, with no drawing target set.
HDC NewContext(Window& window, bool wholeFrame, const RectList* only) {
  auto context = std::make_shared<WindowContext>();
  Window& top = window.Top();
  if (top.picture) {
    RECT picture = top.PictureOnScreen(), frame = window.FrameOnScreen();
    POINT client = window.ClientOnScreen(), corner = wholeFrame ? POINT{frame.left, frame.top} : client;
    context->DrawOn(top.picture, nullptr);
    RectList visible;
    for (const RECT& r : VisibleArea(window, wholeFrame)) {
      if (!only) visible.push_back(r);
      for (const RECT& limit : only ? *only : RectList())
        if (RECT part = Common(r, Moved(limit, client.x, client.y)); !IsEmpty(part)) visible.push_back(part);
    }
    // From the screen to the picture: with the picture at (100, 50) and the client area at (108,
    // 80), the corner becomes (8, 30), and the visible parts move by (-100, -50) to match.
    for (RECT& r : visible) r = Moved(r, -picture.left, -picture.top);
    context->clip = Within(visible, context->clip.front());
    context->corner = {corner.x - picture.left, corner.y - picture.top};
    context->top = top.handle;
    // All of the clip counts as drawn, whatever the caller really draws.
    context->drawn = AroundAll(context->clip);
  }
  return NewHandle<HDC>(std::move(context));
}

}  // namespace

HDC platform::GetWindowContext(HWND handle) {
  auto window = FindWindowObject(handle);
  return window ? NewContext(*window, false, nullptr) : nullptr;
}

void platform::GiveBackContext(HDC handle) {
  // A context of another kind, or one whose top window is gone, leaves nothing to note.
  auto context = std::dynamic_pointer_cast<WindowContext>(FindObject(handle));
  if (auto top = context ? FindWindowObject(context->top) : nullptr)
    top->changed = Around(top->changed, context->drawn);
}

HDC GetWindowDC(HWND handle) {
  auto window = FindWindowObject(handle);
  return window ? NewContext(*window, true, nullptr) : nullptr;
}

void platform::Invalidate(Window& window, RECT area, bool erase, bool frame) {
  if (!ShowsItself(window)) return;
  // Set before the area is tested, so that a frame can be marked even when no client area is.
  window.isFrameOutdated |= frame;
  area = Common(area, ClientArea(window));
  if (IsEmpty(area)) return;
  // Taking the area out before adding it keeps the pieces from overlapping.
  window.outdated = Without(window.outdated, area);
  window.outdated.push_back(area);
  if (window.outdated.size() > kMostPieces) window.outdated = {AroundAll(window.outdated)};
  window.mustErase |= erase;
  if (window.style & WS_CLIPCHILDREN) return;
  // The window paints over its children.
  for (const auto& child : window.children) {
    // A child at frame (20, 20, 60, 60) whose client area starts at (22, 22) gets (-2, -2, 38, 38)
    // when it is wholly covered; the inner call cuts that to its client area.
    RECT covered = Common(area, child->frame);
    if (!IsEmpty(covered))
      Invalidate(*child, Moved(covered, -child->client.left, -child->client.top), true, true);
  }
}

void platform::InvalidateAll(Window& window) {
  // Invalidate stops at children that the style clips out, so the loop goes to each of them as
  // well.
  Invalidate(window, ClientArea(window), true, true);
  for (const auto& child : window.children) InvalidateAll(*child);
}

void platform::InvalidateBehind(Window& window) {
  if (window.parent && !window.IsTop()) Invalidate(*window.parent, window.frame, true);
}

// Goes from the lowest child up, and looks at a child before what lies in it. A hidden child is
// passed over with all its contents, and "from" itself isn't looked at.
std::shared_ptr<Window> platform::FindOutdated(Window& from) {
  for (auto child = from.children.rbegin(); child != from.children.rend(); ++child) {
    if (!((*child)->style & WS_VISIBLE) || (*child)->isRedrawOff) continue;
    if (!(*child)->outdated.empty() || (*child)->isFrameOutdated) return *child;
    if (auto found = FindOutdated(**child)) return found;
  }
  return nullptr;
}

void platform::PresentChanges() {
  // Runs over a copy, so the loop holds even if the list of windows changes meanwhile.
  for (const auto& top : std::vector(Screen().children)) {
    if (!top->isShown || IsEmpty(top->changed)) continue;
    GetDesktop()->Present(top->handle, top->picture, top->changed);
    top->changed = {};
  }
}

namespace {

void Validate(Window& window, const RECT& area) {
  // A window that has shrunk may have more to paint than there is.
  window.outdated = Within(Without(window.outdated, area), ClientArea(window));
  // The flags belong to the whole window, so they stay while any piece is left to paint.
  if (!window.outdated.empty()) return;
  window.mustErase = window.isFrameOutdated = false;
}

}  // namespace

HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
  *paint = {};
  auto window = FindWindowObject(handle);
  if (!window) return nullptr;
  // The flag is cleared before the message, so a handler that marks the frame again isn't
  // overruled. The 1 stands for the whole frame.
  if (std::exchange(window->isFrameOutdated, false)) Call(*window, WM_NCPAINT, 1);
  // Taken after WM_NCPAINT, so this round includes what that handler invalidates. What is
  // invalidated while the background is erased stays in the window for the next round.
  RectList outdated = std::exchange(window->outdated, {});
  bool mustErase = std::exchange(window->mustErase, false);
  paint->rcPaint = AroundAll(outdated);
  paint->hdc = NewContext(*window, false, &outdated);
  if (mustErase) paint->fErase = !Call(*window, WM_ERASEBKGND, reinterpret_cast<WPARAM>(paint->hdc));
  return paint->hdc;
}

BOOL EndPaint(HWND window, const PAINTSTRUCT* paint) { return ReleaseDC(window, paint->hdc); }

BOOL InvalidateRect(HWND window, const RECT* rect, BOOL erase) {
  return RedrawWindow(window, rect, nullptr, RDW_INVALIDATE | (erase ? RDW_ERASE : 0));
}

BOOL ValidateRect(HWND window, const RECT* rect) { return RedrawWindow(window, rect, nullptr, RDW_VALIDATE); }

namespace {

void PaintNow(Window& window) {
  if (window.isEnding || !ShowsItself(window)) return;
  if (!window.outdated.empty() || window.isFrameOutdated) Call(window, WM_PAINT);
  // A copy, as a WM_PAINT handler may add or end children.
  auto children = window.children;
  for (auto child = children.rbegin(); child != children.rend(); ++child) PaintNow(**child);
}

}  // namespace

BOOL UpdateWindow(HWND handle) {
  auto window = FindWindowObject(handle);
  if (!window) return FALSE;
  PaintNow(*window);
  PresentChanges();
  // Changes of controls are seen with the loop's next turn.
  if (window->IsTop() && window->isShown) GetDesktop()->Finish(handle);
  return TRUE;
}

BOOL RedrawWindow(HWND handle, const RECT* rect, HRGN regionHandle, UINT flags) {
  auto window = FindWindowObject(handle);
  if (!window) return FALSE;
  auto region = regionHandle ? FromHandle<Region>(regionHandle) : nullptr;
  for (const RECT& area : region ? region->area : RectList{rect ? *rect : ClientArea(*window)}) {
    if (flags & RDW_INVALIDATE) {
      Invalidate(*window, area, flags & RDW_ERASE, flags & RDW_FRAME);
      // A child that the area touches is invalidated whole, with its frame and everything in it,
      // not just where they meet.
      if (flags & RDW_ALLCHILDREN) {
        for (const auto& child : window->children)
          if (!IsEmpty(Common(area, child->frame))) InvalidateAll(*child);
      }
    }
    if (flags & RDW_VALIDATE) Validate(*window, area);
  }
  return flags & RDW_UPDATENOW ? UpdateWindow(handle) : TRUE;
}
