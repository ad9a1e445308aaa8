// Shows and hides windows, and makes them as large as the screen or small again.
#include <algorithm>

#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/WindowObject.h"

using namespace platform;

namespace {

// With kSamePlace the coordinates given to SetWindowPos don't count; with kQuietly the window is
// neither activated nor moved in front of others.
constexpr UINT kSamePlace = SWP_NOMOVE | SWP_NOSIZE, kQuietly = SWP_NOACTIVATE | SWP_NOZORDER;

void PutAt(HWND window, const RECT& place, UINT flags) {
  SetWindowPos(window, nullptr, place.left, place.top, place.right - place.left, place.bottom - place.top,
               flags);
}

RECT WorkArea() {
  RECT area;
  SystemParametersInfoW(SPI_GETWORKAREA, 0, &area, 0);
  return area;
}

bool Minimizes(int how) { return how == SW_SHOWMINIMIZED || how == SW_MINIMIZE; }

// Notes what a window of its own is now, and answers where it lies then.
RECT Rearrange(Window& window, int how) {
  // The style changes here at once but the frame doesn't: the caller has to move the window to the
  // place answered.
  DWORD& style = window.style;
  if (Minimizes(how)) {
    // WS_MAXIMIZE stays set, which is how GetWindowPlacement can tell that the window was
    // maximised before.
    style |= WS_MINIMIZE;
  } else if (how == SW_SHOWMAXIMIZED) {
    // Only on the first time: once maximised, the frame is the large one and would overwrite the
    // place to go back to.
    if (!(style & WS_MAXIMIZE)) window.normalFrame = window.frame;
    style = (style & ~WS_MINIMIZE) | WS_MAXIMIZE;
    return WorkArea();
  } else if (how == SW_SHOWNORMAL || how == SW_SHOWNOACTIVATE) {
    bool wasMaximized = style & WS_MAXIMIZE;
    style &= ~(WS_MINIMIZE | WS_MAXIMIZE);
    if (wasMaximized) return window.normalFrame;
  }
  return window.frame;
}

}  // namespace

// Answers whether the window was visible before, not whether the call worked.
BOOL ShowWindow(HWND handle, int how) {
  auto window = FindWindowObject(handle);
  if (!window || !window->parent) return FALSE;
  bool wasVisible = window->style & WS_VISIBLE;
  if (how == SW_HIDE) {
    if (!wasVisible) return FALSE;
    Call(*window, WM_SHOWWINDOW, FALSE);
    SetWindowPos(handle, nullptr, 0, 0, 0, 0, kSamePlace | kQuietly | SWP_HIDEWINDOW);
    return TRUE;
  }
  if (!wasVisible) Call(*window, WM_SHOWWINDOW, TRUE);
  // Windows inside others are never activated or raised from here.
  bool isQuiet = how == SW_SHOWNA || how == SW_SHOWNOACTIVATE || Minimizes(how) || !window->IsTop();
  RECT place = window->IsTop() ? Rearrange(*window, how) : window->frame;
  PutAt(handle, place, SWP_SHOWWINDOW | (isQuiet ? kQuietly : 0) | (place == window->frame ? kSamePlace : 0));
  return wasVisible;
}

// Hiding happens at once, without the time asked for. Anything else fails and leaves the window as
// it is.
BOOL AnimateWindow(HWND window, DWORD, DWORD flags) {
  return flags & AW_HIDE ? ShowWindow(window, SW_HIDE) : Fail(ERROR_NOT_SUPPORTED, FALSE);
}

BOOL IsIconic(HWND handle) {
  auto window = FindWindowObject(handle);
  return window && (window->style & WS_MINIMIZE);
}

BOOL GetWindowPlacement(HWND handle, WINDOWPLACEMENT* placement) {
  auto window = FindWindowObject(handle);
  // The caller must have set the length beforehand.
  if (!window || placement->length != sizeof(*placement)) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  bool isMinimized = window->style & WS_MINIMIZE, isMaximized = window->style & WS_MAXIMIZE;
  placement->flags = isMinimized && isMaximized ? WPF_RESTORETOMAXIMIZED : 0;
  placement->showCmd = isMinimized ? SW_SHOWMINIMIZED : isMaximized ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
  placement->ptMinPosition = placement->ptMaxPosition = {-1, -1};
  placement->rcNormalPosition = isMaximized ? window->normalFrame : window->frame;
  return TRUE;
}

namespace {

// What was kept from another screen may lie outside this one.
RECT OntoScreen(const RECT& place) {
  RECT area = WorkArea();
  // Any overlap with the screen is enough for the place to stay as it is.
  if (!IsEmpty(Common(place, area))) return place;
  int width = place.right - place.left, height = place.bottom - place.top;
  // On a screen 1920 wide, a window 800 wide at 2500 goes to 1120. One wider than the screen
  // starts at the left edge, since the outer max wins.
  int x = std::max(area.left, std::min(place.left, area.right - width));
  int y = std::max(area.top, std::min(place.top, area.bottom - height));
  return {x, y, x + width, y + height};
}

}  // namespace

BOOL SetWindowPlacement(HWND handle, const WINDOWPLACEMENT* placement) {
  auto window = FindWindowObject(handle);
  if (!window || placement->length != sizeof(*placement)) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  // Back to a plain window at its normal place first, because Rearrange takes the frame it finds
  // for normalFrame when it maximises.
  window->normalFrame = OntoScreen(placement->rcNormalPosition);
  window->style &= ~(WS_MINIMIZE | WS_MAXIMIZE);
  PutAt(handle, window->normalFrame, kQuietly);
  auto how = static_cast<int>(placement->showCmd);
  // Sets WS_MAXIMIZE before ShowWindow adds WS_MINIMIZE, so that both are noted.
  if (Minimizes(how) && (placement->flags & WPF_RESTORETOMAXIMIZED))
    PutAt(handle, Rearrange(*window, SW_SHOWMAXIMIZED), kQuietly);
  ShowWindow(handle, how);
  return TRUE;
}
