// Windows: their classes, making and ending them, and what each one keeps. All windows belong to one thread,
// the first that makes one.
#pragma once

#include <string>

#include "platform/Types.h"

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

inline constexpr DWORD WS_OVERLAPPED = 0;
inline constexpr DWORD WS_TABSTOP = 0x00010000;
inline constexpr DWORD WS_GROUP = 0x00020000;
inline constexpr DWORD WS_THICKFRAME = 0x00040000;
inline constexpr DWORD WS_SYSMENU = 0x00080000;
inline constexpr DWORD WS_HSCROLL = 0x00100000;
inline constexpr DWORD WS_VSCROLL = 0x00200000;
inline constexpr DWORD WS_DLGFRAME = 0x00400000;
inline constexpr DWORD WS_BORDER = 0x00800000;
inline constexpr DWORD WS_CAPTION = 0x00C00000;
inline constexpr DWORD WS_MAXIMIZE = 0x01000000;
inline constexpr DWORD WS_CLIPCHILDREN = 0x02000000;
inline constexpr DWORD WS_CLIPSIBLINGS = 0x04000000;
inline constexpr DWORD WS_DISABLED = 0x08000000;
inline constexpr DWORD WS_VISIBLE = 0x10000000;
inline constexpr DWORD WS_MINIMIZE = 0x20000000;
inline constexpr DWORD WS_CHILD = 0x40000000;
inline constexpr DWORD WS_POPUP = 0x80000000;

inline constexpr DWORD WS_EX_DLGMODALFRAME = 0x00000001;
inline constexpr DWORD WS_EX_TOPMOST = 0x00000008;
inline constexpr DWORD WS_EX_TOOLWINDOW = 0x00000080;
inline constexpr DWORD WS_EX_CLIENTEDGE = 0x00000200;
inline constexpr DWORD WS_EX_CONTROLPARENT = 0x00010000;
inline constexpr DWORD WS_EX_STATICEDGE = 0x00020000;
inline constexpr DWORD WS_EX_NOACTIVATE = 0x08000000;

inline constexpr UINT CS_VREDRAW = 0x0001;
inline constexpr UINT CS_HREDRAW = 0x0002;
inline constexpr UINT CS_DBLCLKS = 0x0008;
inline constexpr UINT CS_OWNDC = 0x0020;
inline constexpr UINT CS_SAVEBITS = 0x0800;

struct WNDCLASSEXW {
  UINT cbSize, style;
  WNDPROC lpfnWndProc;
  int cbClsExtra, cbWndExtra;
  HINSTANCE hInstance;
  HICON hIcon;
  HCURSOR hCursor;
  HBRUSH hbrBackground;  // a brush, or the number of a system colour plus 1
  const char16_t *lpszMenuName, *lpszClassName;
  HICON hIconSm;
};

// Classes are found by name and module, then among those that were registered without a module. A second one
// of the same pair is refused.
WORD RegisterClassExW(const WNDCLASSEXW* description);
BOOL GetClassInfoExW(HINSTANCE module, const char16_t* name, WNDCLASSEXW* description);
int GetClassNameW(HWND window, char16_t* name, int size);

struct CREATESTRUCTW {
  void* lpCreateParams;
  HINSTANCE hInstance;
  HMENU hMenu;
  HWND hwndParent;
  int cy, cx, y, x;
  LONG style;
  const char16_t *lpszName, *lpszClass;
  DWORD dwExStyle;
};

inline constexpr int CW_USEDEFAULT = INT32_MIN;

// The menu of a child window is its identifier.
HWND CreateWindowExW(DWORD exStyle, const char16_t* className, const char16_t* text, DWORD style, int x,
                     int y, int width, int height, HWND parent, HMENU menu, HINSTANCE module,
                     void* parameter);
BOOL DestroyWindow(HWND window);
BOOL IsWindow(HWND window);

inline constexpr int GWLP_WNDPROC = -4;
inline constexpr int GWLP_HINSTANCE = -6;
inline constexpr int GWLP_HWNDPARENT = -8;
inline constexpr int GWLP_ID = -12;
inline constexpr int GWL_STYLE = -16;
inline constexpr int GWL_EXSTYLE = -20;
inline constexpr int GWLP_USERDATA = -21;

// Indexes from 0 up are offsets into the bytes that the class keeps for each window. Answers the old value.
LONG_PTR GetWindowLongPtrW(HWND window, int index);
LONG_PTR SetWindowLongPtrW(HWND window, int index, LONG_PTR value);

HANDLE GetPropW(HWND window, const char16_t* name);
BOOL SetPropW(HWND window, const char16_t* name, HANDLE value);
HANDLE RemovePropW(HWND window, const char16_t* name);

BOOL SetWindowTextW(HWND window, const char16_t* text);
int GetWindowTextW(HWND window, char16_t* text, int size);
int GetWindowTextLengthW(HWND window);

inline constexpr UINT GW_HWNDFIRST = 0;
inline constexpr UINT GW_HWNDNEXT = 2;
inline constexpr UINT GW_HWNDPREV = 3;
inline constexpr UINT GW_OWNER = 4;
inline constexpr UINT GW_CHILD = 5;

HWND GetDesktopWindow();
// The window that a child lies in, or the owner of a window of its own.
HWND GetParent(HWND window);
HWND GetWindow(HWND window, UINT relation);
BOOL IsChild(HWND parent, HWND window);
// All windows that lie in the parent, at any depth; the windows of their own for null. FALSE from the
// function ends the round.
using WNDENUMPROC = BOOL (*)(HWND window, LPARAM parameter);
BOOL EnumChildWindows(HWND parent, WNDENUMPROC function, LPARAM parameter);
// The top window of a window's family.
inline constexpr UINT GA_ROOT = 2;
HWND GetAncestor(HWND window, UINT kind);
HWND GetDlgItem(HWND parent, int id);
int GetDlgCtrlID(HWND window);

BOOL IsWindowVisible(HWND window);
BOOL IsWindowEnabled(HWND window);
// Answers whether the window was disabled before.
BOOL EnableWindow(HWND window, BOOL enable);

inline constexpr int SW_HIDE = 0;
inline constexpr int SW_SHOWNORMAL = 1;
inline constexpr int SW_SHOWMINIMIZED = 2;
inline constexpr int SW_SHOWMAXIMIZED = 3;
inline constexpr int SW_SHOWNOACTIVATE = 4;
inline constexpr int SW_SHOW = 5;
inline constexpr int SW_MINIMIZE = 6;
inline constexpr int SW_SHOWNA = 8;
inline constexpr int SW_SHOWDEFAULT = 10;

// Answers whether the window was visible before.
BOOL ShowWindow(HWND window, int how);
inline constexpr DWORD AW_HIDE = 0x10000, AW_BLEND = 0x80000;
// Hides the window, at once; showing fails.
BOOL AnimateWindow(HWND window, DWORD milliseconds, DWORD flags);
BOOL IsIconic(HWND window);

inline constexpr UINT WPF_RESTORETOMAXIMIZED = 2;  // will be maximised again when it is no longer minimised

struct WINDOWPLACEMENT {
  UINT length, flags, showCmd;
  POINT ptMinPosition, ptMaxPosition;  // up to the desktop
  RECT rcNormalPosition;               // in coordinates of the work area
};
static_assert(sizeof(WINDOWPLACEMENT) == 44);

// Both want the length filled in. A window that would lie outside the screen is brought back to it.
BOOL GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement);
BOOL SetWindowPlacement(HWND window, const WINDOWPLACEMENT* placement);

inline constexpr UINT SWP_NOSIZE = 0x0001;
inline constexpr UINT SWP_NOMOVE = 0x0002;
inline constexpr UINT SWP_NOZORDER = 0x0004;
inline constexpr UINT SWP_NOREDRAW = 0x0008;
inline constexpr UINT SWP_NOACTIVATE = 0x0010;
inline constexpr UINT SWP_FRAMECHANGED = 0x0020;
inline constexpr UINT SWP_SHOWWINDOW = 0x0040;
inline constexpr UINT SWP_HIDEWINDOW = 0x0080;
inline constexpr UINT SWP_NOCOPYBITS = 0x0100;
inline constexpr UINT SWP_NOOWNERZORDER = 0x0200;
inline constexpr UINT SWP_NOSENDCHANGING = 0x0400;
inline constexpr UINT SWP_DEFERERASE = 0x2000;
inline constexpr UINT SWP_ASYNCWINDOWPOS = 0x4000;

inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(intptr_t{1});
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(intptr_t{-1});
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(intptr_t{-2});

struct WINDOWPOS {
  HWND hwnd, hwndInsertAfter;
  int x, y, cx, cy;
  UINT flags;
};
struct NCCALCSIZE_PARAMS {
  RECT rgrc[3];
  WINDOWPOS* lppos;
};

BOOL SetWindowPos(HWND window, HWND insertAfter, int x, int y, int width, int height, UINT flags);
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);

BOOL GetClientRect(HWND window, RECT* rect);
BOOL GetWindowRect(HWND window, RECT* rect);
BOOL ScreenToClient(HWND window, POINT* point);
BOOL ClientToScreen(HWND window, POINT* point);
// A null window is the screen.
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);
// Grows a client area to the window that has it.
BOOL AdjustWindowRectEx(RECT* rect, DWORD style, BOOL menu, DWORD exStyle);
// The deepest visible and enabled window there.
HWND WindowFromPoint(POINT screen);

LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

namespace platform {

// All of the window's text.
std::u16string TextOf(HWND window);

}  // namespace platform
