#include "foundation/windows/ControlHelpers.h"

#include <algorithm>

#include "platform/classlib/Rect.h"
#include "platform/controls/ComboBox.h"
#include "platform/controls/ListBox.h"
#include "platform/controls/ListView.h"
#include "platform/controls/ToolBar.h"
#include "platform/modules/Resources.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"

namespace {

int Ask(HWND control, UINT message, int wParam = 0, void* lParam = nullptr) {
  return static_cast<int>(
      SendMessageW(control, message, static_cast<WPARAM>(wParam), reinterpret_cast<LPARAM>(lParam)));
}

}  // namespace

void AddListViewExtendedStyle(HWND list, DWORD bits) {
  SendMessageW(list, LVM_SETEXTENDEDLISTVIEWSTYLE, bits, bits);
}

void CentreFocusedListViewItem(HWND list) {
  int item = static_cast<int>(SendMessageW(list, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_FOCUSED));
  if (item < 0) return;
  if ((GetWindowLongPtrW(list, GWL_STYLE) & LVS_TYPEMASK) != LVS_ICON)
    item = std::min(item + Ask(list, LVM_GETCOUNTPERPAGE) / 2, Ask(list, LVM_GETITEMCOUNT) - 1);
  SendMessageW(list, LVM_ENSUREVISIBLE, static_cast<WPARAM>(item), FALSE);
}

int ListBoxItemFromCursor(HWND list) {
  int count = Ask(list, LB_GETCOUNT), top = Ask(list, LB_GETTOPINDEX);
  CRect item, client;
  if (count < 1 || Ask(list, LB_GETITEMRECT, top, &item) == LB_ERR) return -1;
  POINT mouse;
  GetCursorPos(&mouse);
  if (item.Width() <= 0 || item.Height() <= 0 || WindowFromPoint(mouse) != list) return -1;
  ScreenToClient(list, &mouse);
  GetClientRect(list, &client);
  int rows = (client.bottom + 1) / item.Height();
  int index = mouse.y / item.Height() + mouse.x / item.Width() * rows + top;
  return index < count ? index : -1;
}

void ListBoxSelectCaretItem(HWND list) {
  SendMessageW(list, LB_SETSEL, TRUE, SendMessageW(list, LB_GETCARETINDEX, 0, 0));
}

void InvalidateListBoxItem(HWND list, int index, BOOL erase) {
  RECT item;
  if (Ask(list, LB_GETITEMRECT, index, &item) != LB_ERR) InvalidateRect(list, &item, erase);
}

LPARAM GetTreeItemData(HWND tree, HTREEITEM item) {
  TVITEMW asked = {.mask = TVIF_HANDLE | TVIF_PARAM, .hItem = item};
  return Ask(tree, TVM_GETITEMW, 0, &asked) ? asked.lParam : 0;
}

namespace {

HTREEITEM GetTreeItem(HWND tree, WPARAM relation, HTREEITEM item) {
  return reinterpret_cast<HTREEITEM>(
      SendMessageW(tree, TVM_GETNEXTITEM, relation, reinterpret_cast<LPARAM>(item)));
}

}  // namespace

HTREEITEM GetNextTreeItemPreorder(HWND tree, HTREEITEM item) {
  if (HTREEITEM child = GetTreeItem(tree, TVGN_CHILD, item)) return child;
  for (; item; item = GetTreeItem(tree, TVGN_PARENT, item))
    if (HTREEITEM next = GetTreeItem(tree, TVGN_NEXT, item)) return next;
  return nullptr;
}

HTREEITEM GetTreeDropOrCaretItem(HWND tree) {
  HTREEITEM target = GetTreeItem(tree, TVGN_DROPHILITE, nullptr);
  return target ? target : GetTreeItem(tree, TVGN_CARET, nullptr);
}

void MoveCursorToToolbarButton(HWND toolbar, int command) {
  RECT button;
  if (!Ask(toolbar, TB_GETRECT, command, &button)) return;
  POINT centre = {(button.left + button.right) / 2, (button.top + button.bottom) / 2};
  ClientToScreen(toolbar, &centre);
  SetCursorPos(centre.x, centre.y);
}

BOOL IsCursorOverToolbarButton(HWND toolbar, int command) {
  CRect button;
  POINT mouse;
  GetCursorPos(&mouse);
  return Ask(toolbar, TB_GETRECT, command, &button) && ScreenToClient(toolbar, &mouse) &&
         button.PtInRect(mouse);
}

int AddResourceStringToCombo(HWND combo, HMODULE module, UINT id) {
  char16_t text[256];
  return LoadStringW(module, id, text, 256) && Ask(combo, CB_ADDSTRING, 0, text) >= 0;
}
