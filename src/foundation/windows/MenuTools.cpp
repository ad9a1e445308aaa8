#include "foundation/windows/MenuTools.h"

#include "foundation/FeatureTable.h"
#include "platform/menu/Menus.h"

namespace {

MENUITEMINFOW ItemAt(HMENU menu, int position) {
  MENUITEMINFOW info{.cbSize = sizeof(info), .fMask = MIIM_ID | MIIM_SUBMENU | MIIM_FTYPE};
  GetMenuItemInfoW(menu, position, TRUE, &info);
  return info;
}

}  // namespace

void RemoveDisabledFeatureMenuItems(HMENU menu, const FeatureMenuRow* rows, int count) {
  for (int i = 0; i < count; ++i) {
    HMENU submenu = GetSubMenu(menu, rows[i].position);
    if (!IsFeatureEnabled(rows[i].feature)) RemoveMenu(submenu, rows[i].command, MF_BYCOMMAND);
  }
}

bool RemoveSubMenuHoldingCommand(HMENU menu, UINT command) {
  for (int i = 0; i < GetMenuItemCount(menu); ++i) {
    MENUITEMINFOW item = ItemAt(menu, i);
    if (item.hSubMenu && RemoveSubMenuHoldingCommand(item.hSubMenu, command)) {
      RemoveMenu(menu, i, MF_BYPOSITION);
      return false;
    }
    if (item.wID == command) return true;
  }
  return false;
}

HMENU FindSubMenuHoldingCommand(HMENU menu, UINT command, int* position) {
  if (position) *position = -1;
  for (int i = 0; i < GetMenuItemCount(menu); ++i) {
    MENUITEMINFOW item = ItemAt(menu, i);
    if (item.hSubMenu) {
      if (HMENU found = FindSubMenuHoldingCommand(item.hSubMenu, command)) {
        if (position) *position = i;
        return found;
      }
    }
    if (item.wID == command) return menu;
  }
  return nullptr;
}

void RemoveRedundantMenuSeparators(HMENU menu) {
  bool needless = true;  // a separator here would be the last item, or stand before another
  for (int i = GetMenuItemCount(menu) - 1; i >= 0; --i) {
    bool separator = ItemAt(menu, i).fType & MFT_SEPARATOR;
    if (separator && needless) RemoveMenu(menu, i, MF_BYPOSITION);
    needless = separator;
  }
  if (ItemAt(menu, 0).fType & MFT_SEPARATOR) RemoveMenu(menu, 0, MF_BYPOSITION);
}

void TidyMenuSeparatorsRecursive(HMENU menu) {
  for (int i = 0; i < GetMenuItemCount(menu); ++i)
    if (HMENU submenu = GetSubMenu(menu, i)) TidyMenuSeparatorsRecursive(submenu);
  RemoveRedundantMenuSeparators(menu);
}
