// Small things that are done to lists, trees, toolbars and combo boxes.
#pragma once

#include "platform/controls/TreeView.h"
#include "platform/window/Windows.h"

void AddListViewExtendedStyle(HWND list, DWORD bits);
// Scrolls the item with the focus to about the middle of the page.
void CentreFocusedListViewItem(HWND list);

// The item below the mouse in a list box of several columns; -1 when there is none.
int ListBoxItemFromCursor(HWND list);
void ListBoxSelectCaretItem(HWND list);
void InvalidateListBoxItem(HWND list, int index, BOOL erase);

// What the program keeps with the item, 0 when that can't be read.
LPARAM GetTreeItemData(HWND tree, HTREEITEM item);
// Each item before those below it; null after the last one.
HTREEITEM GetNextTreeItemPreorder(HWND tree, HTREEITEM item);
// Where something would be dropped, else what is selected.
HTREEITEM GetTreeDropOrCaretItem(HWND tree);

void MoveCursorToToolbarButton(HWND toolbar, int command);
BOOL IsCursorOverToolbarButton(HWND toolbar, int command);

// 0 when there is no such string, or no room for it.
int AddResourceStringToCombo(HWND combo, HMODULE module, UINT id);

// Strings of the combo box's own module, up to the number -1.
template <class... Ids>
void AddResourceStringsToCombo(HWND combo, Ids... ids) {
  auto module = reinterpret_cast<HMODULE>(GetWindowLongPtrW(combo, GWLP_HINSTANCE));
  for (int id : {ids...}) {
    if (id == -1) return;
    AddResourceStringToCombo(combo, module, static_cast<UINT>(id));
  }
}
