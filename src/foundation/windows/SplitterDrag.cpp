#include "foundation/windows/SplitterDrag.h"

#include <algorithm>

#include "foundation/windows/SavedCursor.h"
#include "foundation/windows/WindowHelpers.h"
#include "platform/classlib/Rect.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

void DrawSplitterBar(HDC context, const RECT& area, POINT point, int thickness, BOOL isVertical) {
  CRect bar = area;
  if (isVertical) {
    bar.left = point.x - thickness / 2;
    bar.right = bar.left + thickness;
  } else {
    bar.top = point.y - thickness / 2;
    bar.bottom = bar.top + thickness;
  }
  PatBlt(context, bar.left, bar.top, bar.Width(), bar.Height(), DSTINVERT);
}

namespace {

class SplitterDrag {
 public:
  SplitterDrag(HWND parent, HWND splitter) : m_parent(parent) {
    GetWindowRect(splitter, &m_onScreen);
    m_splitter = m_onScreen;
    MapWindowPoints(nullptr, parent, reinterpret_cast<POINT*>(&m_splitter), 2);
    m_isVertical = m_splitter.Height() > m_splitter.Width();
    m_thickness = std::min(m_splitter.Height(), m_splitter.Width());
  }

  bool IsVertical() const { return m_isVertical; }
  int GetPosition() const { return m_isVertical ? m_point.x : m_point.y; }

  void Run(int minimum, int maximum) {
    POINT mouse = GetMouse();
    m_point = m_isVertical ? POINT{(m_splitter.left + m_splitter.right) / 2, mouse.y}
                           : POINT{mouse.x, (m_splitter.top + m_splitter.bottom) / 2};
    RECT limits = GetLimits(minimum, maximum);
    ClipCursor(&limits);
    SetCapture(m_parent);
    Draw();
    while (!HandleMessage()) {
    }
    Draw();
    if (GetCapture() == m_parent) ReleaseCapture();
    ClipCursor(nullptr);
  }

 private:
  // Where the mouse may go, on the screen.
  RECT GetLimits(int minimum, int maximum) const {
    RECT window, limits = m_onScreen;
    GetWindowRect(m_parent, &window);
    if (m_isVertical) {
      limits.left = window.left + minimum + m_thickness;
      limits.right = window.left + maximum;
    } else {
      int top = window.top + GetSystemMetrics(SM_CYBORDER) + GetSystemMetrics(SM_CYSIZE);
      limits.top = top + minimum + m_thickness;
      limits.bottom = top + maximum;
    }
    return limits;
  }

  POINT GetMouse() const {
    POINT mouse;
    GetCursorPos(&mouse);
    ScreenToClient(m_parent, &mouse);
    return mouse;
  }

  void Draw() const {
    HDC context = GetDC(m_parent);
    DrawSplitterBar(context, m_splitter, m_point, m_thickness, m_isVertical);
    ReleaseDC(m_parent, context);
  }
  void MoveTo(POINT point) {
    Draw();
    m_point = point;
    Draw();
  }

  // True when the drag is over: also when somebody else takes the mouse or the program has to end, because
  // then no button is released.
  bool HandleMessage() {
    MSG message;
    if (GetCapture() != m_parent || PeekMessageW(&message, nullptr, WM_QUIT, WM_QUIT, PM_NOREMOVE))
      return true;
    if (PeekMessageW(&message, nullptr, WM_KEYFIRST, WM_KEYLAST, PM_REMOVE))
      return message.message == WM_KEYDOWN && HandleKey(static_cast<int>(message.wParam));
    if (!PeekMessageW(&message, nullptr, WM_MOUSEFIRST, WM_MOUSELAST, PM_REMOVE)) {
      WaitMessage();
      return false;
    }
    if (message.message == WM_MOUSEMOVE || message.message == WM_LBUTTONUP)
      MoveTo({GET_X_LPARAM(message.lParam), GET_Y_LPARAM(message.lParam)});
    return message.message == WM_LBUTTONUP;
  }

  bool HandleKey(int key) {
    POINT point = m_point;
    switch (key) {
      case VK_RETURN: return true;
      case VK_LEFT: point.x -= m_thickness; break;
      case VK_RIGHT: point.x += m_thickness; break;
      case VK_UP: point.y -= m_thickness; break;
      case VK_DOWN: point.y += m_thickness; break;
      default: return false;
    }
    ClientToScreen(m_parent, &point);
    SetCursorPos(point.x, point.y);
    MoveTo(GetMouse());  // which stops at the limits
    return false;
  }

  HWND m_parent;
  RECT m_onScreen;
  CRect m_splitter;  // in the parent's client area
  bool m_isVertical;
  int m_thickness;
  POINT m_point = {0, 0};
};

}  // namespace

int TrackSplitterDrag(HWND parent, HWND splitter, int minimum, int maximum, HCURSOR verticalBars,
                      HCURSOR horizontalBars) {
  SplitterDrag drag(parent, splitter);
  CSavedCursor cursor(drag.IsVertical() ? verticalBars : horizontalBars);
  // The bar is drawn over the children, too.
  auto clipsChildren = static_cast<DWORD>(GetWindowLongPtrW(parent, GWL_STYLE)) & WS_CLIPCHILDREN;
  SetWindowStyleBits(parent, WS_CLIPCHILDREN, 0);
  drag.Run(minimum, maximum);
  SetWindowStyleBits(parent, WS_CLIPCHILDREN, clipsChildren);
  return drag.GetPosition();
}
