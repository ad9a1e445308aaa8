#include "foundation/windows/WindowHelpers.h"

#include <algorithm>

#include "platform/gdi/Regions.h"
#include "platform/menu/Menus.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

namespace {

struct Message {
  UINT message;
  WPARAM wParam;
  LPARAM lParam;
  HWND owner = nullptr;  // whose windows get the message
};

BOOL SetBits(HWND window, int index, DWORD mask, DWORD values) {
  auto old = static_cast<DWORD>(GetWindowLongPtrW(window, index));
  return SetWindowLongPtrW(window, index, static_cast<LONG_PTR>((old & ~mask) | (mask & values))) != 0;
}

}  // namespace

void CenterWindowOnParent(HWND window, HWND parent) {
  if (!parent) parent = GetParent(window);
  if (!IsWindow(parent) || IsIconic(parent)) parent = GetDesktopWindow();
  RECT around, own;
  GetWindowRect(parent, &around);
  GetWindowRect(window, &own);
  int width = own.right - own.left + 1, height = own.bottom - own.top + 1;
  int x =
      std::min((around.left + around.right) / 2 - width / 2, GetSystemMetrics(SM_CXVIRTUALSCREEN) - width);
  int y =
      std::min((around.top + around.bottom) / 2 - height / 2, GetSystemMetrics(SM_CYVIRTUALSCREEN) - height);
  SetWindowPos(window, nullptr, std::max(x, 0), std::max(y, 0), 0, 0,
               SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

BOOL SetWindowStyleBits(HWND window, DWORD mask, DWORD values) {
  return SetBits(window, GWL_STYLE, mask, values);
}
BOOL SetWindowExStyleBits(HWND window, DWORD mask, DWORD values) {
  return SetBits(window, GWL_EXSTYLE, mask, values);
}

void MaximizeWithoutFrame(HWND window) {
  SetWindowStyleBits(window, WS_CAPTION | WS_SYSMENU | WS_THICKFRAME, 0);
  SetMenu(window, nullptr);
  ShowWindow(window, SW_SHOWMAXIMIZED);
}

void SendMessageToChildren(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  auto send = [](HWND child, LPARAM parameter) -> BOOL {
    auto& told = *reinterpret_cast<const Message*>(parameter);
    SendMessageW(child, told.message, told.wParam, told.lParam);
    return TRUE;
  };
  Message told = {message, wParam, lParam};
  if (window) EnumChildWindows(window, send, reinterpret_cast<LPARAM>(&told));
}

void SendMessageToOwnedWindows(HWND owner, UINT message, WPARAM wParam, LPARAM lParam) {
  auto send = [](HWND window, LPARAM parameter) -> BOOL {
    auto& told = *reinterpret_cast<const Message*>(parameter);
    if (GetWindow(window, GW_OWNER) == told.owner)
      SendMessageW(window, told.message, told.wParam, told.lParam);
    return TRUE;
  };
  Message told = {message, wParam, lParam, owner};
  if (owner) EnumChildWindows(nullptr, send, reinterpret_cast<LPARAM>(&told));
}

BOOL InvalidateEachWindow(HWND window, LPARAM) { return InvalidateRect(window, nullptr, TRUE); }

void ScrollWindowAndRepaint(HWND window, int dx, int dy, const RECT* part) {
  RECT client;
  GetClientRect(window, &client);
  RECT column = {dx > 0 ? 0 : client.right + dx, 0, dx > 0 ? dx : client.right, client.bottom};
  RECT row = {0, dy > 0 ? 0 : client.bottom + dy, client.right, dy > 0 ? dy : client.bottom};

  HRGN stale = CreateRectRgn(0, 0, 0, 0), more = CreateRectRgn(0, 0, 0, 0);
  HRGN columnRegion = CreateRectRgn(column.left, column.top, column.right, column.bottom);
  HRGN rowRegion = CreateRectRgn(row.left, row.top, row.right, row.bottom);
  ScrollWindowEx(window, dx, dy, part, part, stale, nullptr, 0);
  CombineRgn(more, stale, columnRegion, RGN_DIFF);
  bool hasMore = CombineRgn(more, more, rowRegion, RGN_DIFF) != NULLREGION;
  if (hasMore) {
    RedrawWindow(window, nullptr, stale, RDW_INVALIDATE);
  } else {
    // One after the other: together they would be painted as a rectangle around both.
    if (dx) RedrawWindow(window, &column, nullptr, RDW_INVALIDATE | RDW_UPDATENOW);
    if (dy) RedrawWindow(window, &row, nullptr, RDW_INVALIDATE);
  }
  if (hasMore || dy) UpdateWindow(window);
  for (HRGN region : {stale, more, columnRegion, rowRegion}) DeleteObject(region);
}
