// Keyboard and mouse: who has them and what they are doing.
#pragma once

#include "platform/Types.h"

inline constexpr int VK_LBUTTON = 0x01, VK_RBUTTON = 0x02, VK_MBUTTON = 0x04;
inline constexpr int VK_BACK = 0x08, VK_TAB = 0x09, VK_RETURN = 0x0D, VK_SHIFT = 0x10, VK_CONTROL = 0x11;
inline constexpr int VK_MENU = 0x12, VK_ESCAPE = 0x1B, VK_SPACE = 0x20, VK_PRIOR = 0x21, VK_NEXT = 0x22;
inline constexpr int VK_END = 0x23, VK_HOME = 0x24, VK_LEFT = 0x25, VK_UP = 0x26, VK_RIGHT = 0x27;
inline constexpr int VK_DOWN = 0x28, VK_INSERT = 0x2D, VK_DELETE = 0x2E, VK_F1 = 0x70, VK_F4 = 0x73;
inline constexpr int VK_F5 = 0x74, VK_F10 = 0x79;

inline constexpr int MK_LBUTTON = 0x01, MK_RBUTTON = 0x02, MK_SHIFT = 0x04, MK_CONTROL = 0x08,
                     MK_MBUTTON = 0x10;

// Where a mouse is on a window, as WM_NCHITTEST answers it.
inline constexpr int HTTRANSPARENT = -1, HTNOWHERE = 0, HTCLIENT = 1, HTHSCROLL = 6, HTVSCROLL = 7,
                     HTBORDER = 18;
inline constexpr int MA_ACTIVATE = 1, MA_NOACTIVATE = 3;

HWND GetFocus();
// Answers the window that had the focus.
HWND SetFocus(HWND window);
HWND GetActiveWindow();
HWND SetActiveWindow(HWND window);

HWND GetCapture();
// All mouse messages go to this window until the button is released or somebody else takes them.
HWND SetCapture(HWND window);
BOOL ReleaseCapture();

// Negative while the key is down, as of the message that is being handled.
int16_t GetKeyState(int key);
BOOL GetCursorPos(POINT* point);
BOOL SetCursorPos(int x, int y);
// Windows hear only of places inside; null ends that.
BOOL ClipCursor(const RECT* limits);
// Answers the cursor that was shown before; null shows none.
HCURSOR SetCursor(HCURSOR cursor);

inline constexpr DWORD TME_LEAVE = 2;
struct TRACKMOUSEEVENT {
  DWORD cbSize, dwFlags;
  HWND hwndTrack;
  DWORD dwHoverTime;
};
// One WM_MOUSELEAVE when the mouse leaves the window's client area.
BOOL _TrackMouseEvent(TRACKMOUSEEVENT* request);
