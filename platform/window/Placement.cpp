// Where windows are, and how they are told that it has changed.
#include <algorithm>

#include "platform/gdi/Objects.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/WindowObject.h"

using namespace platform;

namespace {

// Told in WM_WINDOWPOSCHANGED besides the caller's own flags.
constexpr UINT kSameClientSize = 0x0800, kSameClientPlace = 0x1000;

}  // namespace

bool platform::HasDesktopFrame(DWORD style) {
  return !(style & WS_CHILD) && (style & (WS_DLGFRAME | WS_THICKFRAME));
}

// Gives the widths from the outer edge to the client area. With a frame of 4 and a caption of 20,
// a window framed by the desktop gets 4, 24, 4, 4; others have the same width on all sides, such
// as 1 for the border and 2 for the edge, 3 together.
RECT platform::FrameWidths(DWORD style, DWORD exStyle) {
  if (HasDesktopFrame(style)) {
    bool isThick = style & WS_THICKFRAME;
    int x = GetSystemMetrics(isThick ? SM_CXFRAME : SM_CXDLGFRAME);
    int y = GetSystemMetrics(isThick ? SM_CYFRAME : SM_CYDLGFRAME);
    // WS_CAPTION consists of two bits, and both must be set: a border or a dialog frame alone
    // brings no caption.
    int caption = (style & WS_CAPTION) == WS_CAPTION ? GetSystemMetrics(SM_CYCAPTION) : 0;
    return {x, y + caption, x, y};
  }
  int width = (style & WS_BORDER ? GetSystemMetrics(SM_CXBORDER) : 0) +
              (exStyle & WS_EX_CLIENTEDGE ? GetSystemMetrics(SM_CXEDGE) : 0);
  return {width, width, width, width};
}

BOOL AdjustWindowRectEx(RECT* rect, DWORD style, BOOL, DWORD exStyle) {
  // Goes outwards from the client area: 0, 0, 100, 50 with the widths 4, 24, 4, 4 becomes -4, -24,
  // 104, 54.
  RECT widths = FrameWidths(style, exStyle);
  *rect = {rect->left - widths.left, rect->top - widths.top, rect->right + widths.right,
           rect->bottom + widths.bottom};
  return TRUE;
}

// The first rectangle goes in as the new frame and comes back from the window procedure as the
// client area. Without an old frame the new one stands in for it, and wParam is 0.
void platform::ComputeClient(Window& window, const RECT* oldFrame) {
  NCCALCSIZE_PARAMS sizes = {{window.frame, oldFrame ? *oldFrame : window.frame, window.client}, nullptr};
  Call(window, WM_NCCALCSIZE, oldFrame != nullptr, reinterpret_cast<LPARAM>(&sizes));
  RECT& client = sizes.rgrc[0];
  // A frame narrower than its borders would turn the area inside out: width 4 with borders of 3
  // gives left 3 and right 1, and right then becomes 3.
  client.right = std::max(client.left, client.right);
  client.bottom = std::max(client.top, client.bottom);
  window.client = client;
}

namespace {

// The picture has the window's size from now on; it is painted anew.
void ResizePicture(Window& window) {
  RECT place = window.PictureOnScreen();
  // An empty window still gets a picture of one pixel, so there is always a bitmap to draw into.
  int width = std::max(1, place.right - place.left), height = std::max(1, place.bottom - place.top);
  if (window.picture && window.picture->surface.width == width && window.picture->surface.height == height)
    return;
  window.picture = NewBitmap({width, height, true, PixelLayout::Rgb32, {}});
  window.changed = {0, 0, width, height};
}

}  // namespace

// A window that was never shown is kept from the desktop while hidden, unless evenHidden asks for
// it. One that is shown is told about even when it hides, as the desktop must take it away. False
// means that the desktop refused.
bool platform::ShowOnDesktop(Window& window, bool evenHidden) {
  bool isVisible = window.style & WS_VISIBLE;
  if (!isVisible && !window.isShown && !evenHidden) return true;
  ResizePicture(window);
  WindowLook look = {window.text,
                     window.PictureOnScreen(),
                     window.owner,
                     isVisible,
                     !(window.style & WS_DISABLED),
                     (window.style & WS_MINIMIZE) != 0,
                     window.isQuiet,
                     HasDesktopFrame(window.style),
                     (window.style & WS_THICKFRAME) != 0,
                     (window.style & WS_SYSMENU) != 0};
  // An unchanged look is not told again. After a refusal isShown is false, so the next call tries
  // once more.
  if (window.isShown && look == window.shownLook) return true;
  window.shownLook = look;
  window.isShown = GetDesktop()->Show(window.handle, look);
  return window.isShown;
}

namespace {

// The first child is the uppermost. Among A, B, C, putting C after A gives A, C, B. HWND_TOP, the
// two topmost values and an unknown sibling all lead to the front.
void Reorder(Window& window, HWND after) {
  auto& siblings = window.parent->children;
  auto self = std::ranges::find_if(siblings, [&](const auto& one) { return one.get() == &window; });
  // Holds on to the window while it is out of the list. Places are looked up only after the
  // erasing, which makes older iterators useless.
  auto kept = *self;
  siblings.erase(self);
  auto place = siblings.begin();
  if (after == HWND_BOTTOM) {
    place = siblings.end();
  } else if (after && after != HWND_TOPMOST && after != HWND_NOTOPMOST) {
    auto above = std::ranges::find_if(siblings, [&](const auto& one) { return one->handle == after; });
    if (above != siblings.end()) place = above + 1;
  }
  siblings.insert(place, kept);
}

bool IsSameSize(const RECT& a, const RECT& b) {
  return a.right - a.left == b.right - b.left && a.bottom - a.top == b.bottom - b.top;
}

// The focus and the mouse leave a window that can't be seen any more; its owner comes forward.
void LeaveHidden(Window& window) {
  // Both are read before ForgetInput, which may change which window is active.
  bool wasActive = window.handle == GetActiveWindow();
  HWND owner = window.owner;
  ForgetInput(window);
  if (wasActive && IsWindowVisible(owner) && IsWindowEnabled(owner)) SetActiveWindow(owner);
}

}  // namespace

// Works in a fixed order: the window may change the request, then frame, order and style are set,
// then desktop and painting follow, and the window hears of the result last. Procedures run in
// between and may end the window, hence the looks at isEnding. The screen itself has no parent and
// is refused.
BOOL SetWindowPos(HWND handle, HWND insertAfter, int x, int y, int width, int height, UINT flags) {
  auto window = FindWindowObject(handle);
  if (!window || !window->parent) return FALSE;
  const RECT oldFrame = window->frame, oldClient = window->client;
  WINDOWPOS pos = {handle, insertAfter, x, y, width, height, flags};
  // The procedure is to see real numbers even where the caller left them out. They are filled in
  // again after the call, as it may have changed the numbers or the flags.
  if (flags & SWP_NOMOVE) pos.x = oldFrame.left, pos.y = oldFrame.top;
  if (flags & SWP_NOSIZE) pos.cx = oldFrame.right - oldFrame.left, pos.cy = oldFrame.bottom - oldFrame.top;
  if (!(flags & SWP_NOSENDCHANGING)) Call(*window, WM_WINDOWPOSCHANGING, 0, reinterpret_cast<LPARAM>(&pos));
  // A window that is ending may still be hidden, but not moved or shown again.
  if (window->isEnding && !(pos.flags & SWP_HIDEWINDOW)) return FALSE;
  if (pos.flags & SWP_NOMOVE) pos.x = oldFrame.left, pos.y = oldFrame.top;
  if (pos.flags & SWP_NOSIZE)
    pos.cx = oldFrame.right - oldFrame.left, pos.cy = oldFrame.bottom - oldFrame.top;

  bool wasVisible = window->style & WS_VISIBLE, isTop = window->IsTop();
  bool shows = (pos.flags & SWP_SHOWWINDOW) && !wasVisible,
       hides = (pos.flags & SWP_HIDEWINDOW) && wasVisible;
  bool repaints = !(pos.flags & SWP_NOREDRAW);
  RECT newFrame = {pos.x, pos.y, pos.x + std::max(0, pos.cx), pos.y + std::max(0, pos.cy)};
  bool changesPlace = newFrame != oldFrame, changesFrame = pos.flags & SWP_FRAMECHANGED;

  // Must come before the frame changes, because the place that becomes free is the old one.
  if (wasVisible && repaints && !isTop && (hides || changesPlace)) InvalidateBehind(*window);
  if (!(pos.flags & SWP_NOZORDER)) Reorder(*window, pos.hwndInsertAfter);
  window->frame = newFrame;
  if (changesFrame || !IsSameSize(newFrame, oldFrame)) {
    ComputeClient(*window, &oldFrame);
  } else {
    // A mere move shifts the client area along and spares the window the WM_NCCALCSIZE.
    int dx = newFrame.left - oldFrame.left, dy = newFrame.top - oldFrame.top;
    window->client = {oldClient.left + dx, oldClient.top + dy, oldClient.right + dx, oldClient.bottom + dy};
  }
  if (shows) {
    // Both are set before ShowOnDesktop, which passes them on in the look.
    window->style |= WS_VISIBLE;
    window->isQuiet = pos.flags & SWP_NOACTIVATE;
  }
  if (hides) window->style &= ~WS_VISIBLE;
  if (isTop && !ShowOnDesktop(*window)) {
    // The window must not count as visible when the desktop would not show it.
    window->style &= ~WS_VISIBLE;
    return Fail(ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION, FALSE);
  }

  // A top window keeps its picture when it is moved, so only a new size calls for painting. A
  // child has to be painted at its new place.
  bool needsPaint = isTop ? !IsSameSize(newFrame, oldFrame) : changesPlace;
  if ((shows || needsPaint || changesFrame) && repaints) InvalidateAll(*window);
  if (hides) LeaveHidden(*window);

  // After a mere move only kSameClientSize is set, which tells the receiver that its contents need
  // no new layout.
  UINT same =
      (IsSameSize(window->client, oldClient) ? kSameClientSize : 0) |
      (window->client.left == oldClient.left && window->client.top == oldClient.top ? kSameClientPlace : 0);
  pos.flags |= same;
  // With SWP_NOMOVE, SWP_NOSIZE and SWP_NOZORDER and no other change there is nothing to tell.
  if (changesPlace || changesFrame || shows || hides || !(pos.flags & SWP_NOZORDER))
    Call(*window, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&pos));
  bool wantsActivation = isTop && !(pos.flags & (SWP_NOACTIVATE | SWP_HIDEWINDOW)) &&
                         !(window->exStyle & WS_EX_NOACTIVATE) && (window->style & WS_VISIBLE);
  // Activated last, when the window knows its new place, and not if it has begun to end while
  // being told.
  if (wantsActivation && !window->isEnding) SetActiveWindow(handle);
  return TRUE;
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint) {
  // SWP_NOZORDER keeps the null before it from being read as HWND_TOP, which would bring the
  // window to the front.
  return SetWindowPos(window, nullptr, x, y, width, height,
                      SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

BOOL GetClientRect(HWND handle, RECT* rect) {
  *rect = {};
  auto window = FindWindowObject(handle);
  if (window)
    *rect = {0, 0, window->client.right - window->client.left, window->client.bottom - window->client.top};
  return window != nullptr;
}

BOOL GetWindowRect(HWND handle, RECT* rect) {
  *rect = {};
  auto window = FindWindowObject(handle);
  if (window) *rect = window->FrameOnScreen();
  return window != nullptr;
}

namespace {

bool Shift(HWND handle, POINT* points, UINT count, int sign) {
  // Null stands for the screen, whose corner is 0, 0, so there is nothing to shift.
  if (!handle) return true;
  auto window = FindWindowObject(handle);
  if (!window) return false;
  POINT corner = window->ClientOnScreen();
  for (UINT i = 0; i < count; ++i) {
    points[i].x += sign * corner.x;
    points[i].y += sign * corner.y;
  }
  return true;
}

}  // namespace

// Unlike MapWindowPoints, these two refuse null, which Shift alone would accept.
BOOL ScreenToClient(HWND window, POINT* point) { return window && Shift(window, point, 1, -1); }
BOOL ClientToScreen(HWND window, POINT* point) { return window && Shift(window, point, 1, 1); }

int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
  if ((from && !IsWindow(from)) || (to && !IsWindow(to))) return Fail(ERROR_INVALID_WINDOW_HANDLE, 0);
  // A single point gathers the way from one corner to the other and then serves for all points.
  // From a corner at 100, 50 to one at 30, 20 it is 70, 30, so 5, 5 becomes 75, 35. The result
  // packs both numbers, x in the low half, and is also 0 when the corners coincide.
  POINT moved = {0, 0};
  Shift(from, &moved, 1, 1);
  Shift(to, &moved, 1, -1);
  for (UINT i = 0; i < count; ++i) points[i] = {points[i].x + moved.x, points[i].y + moved.y};
  return static_cast<int>(MAKELPARAM(moved.x, moved.y));
}
