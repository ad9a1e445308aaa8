/*
 * Keeps each menu as an object behind a handle; its items lie in a vector and name a menu below
 * them by handle. FindItem turns a position or a command identifier into a Place, the menu that
 * really holds the item and its index there, and the getters and removers work on that Place. A
 * Place is good only until the items of its menu change.
 */
#include "platform/window/Menus.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/Handles.h"
#include "platform/window/Windows.h"

using platform::Fail;

namespace {

struct Item {
  UINT type = 0, id = 0;
  HMENU below = nullptr;
  std::u16string text;
};

struct Menu : platform::Object {
  std::vector<Item> items;
};

struct Place {
  std::shared_ptr<Menu> menu;  // null when there is no such item
  size_t position = 0;
  Item& Get() const { return menu->items[position]; }
};

// Searches depth first: an item's own identifier is compared before the menu below it is entered,
// so the first match in reading order wins. A handle below that no longer leads to a menu gives an
// empty Place, and the search goes on with the next item.
Place FindCommand(HMENU handle, UINT id) {
  auto menu = platform::FromHandle<Menu>(handle);
  if (!menu) return {};
  for (size_t i = 0; i < menu->items.size(); ++i) {
    const Item& item = menu->items[i];
    if (item.id == id) return {menu, i};
    if (!item.below) continue;
    if (Place place = FindCommand(item.below, id); place.menu) return place;
  }
  return {};
}

Place FindItem(HMENU handle, UINT item, bool byPosition) {
  auto menu = platform::FromHandle<Menu>(handle);
  if (!menu) return {};
  Place place = byPosition ? Place{menu, item} : FindCommand(handle, item);
  // By position nothing has been checked before this. A position of -1 arrives as 4294967295 and
  // fails here like any other that is too large.
  if (place.menu && place.position < place.menu->items.size()) return place;
  return Fail(ERROR_MENU_ITEM_NOT_FOUND, Place{});
}

}  // namespace

HMENU CreatePopupMenu() { return platform::NewHandle<HMENU>(std::make_shared<Menu>()); }

BOOL AppendMenuW(HMENU handle, UINT flags, UINT_PTR id, const char16_t* text) {
  auto menu = platform::FromHandle<Menu>(handle);
  if (!menu) return FALSE;
  // Only the separator bit is kept. It has the same value as MFT_SEPARATOR, so GetMenuItemInfoW
  // can hand the type out as it is.
  Item item{flags & MF_SEPARATOR, static_cast<UINT>(id)};
  if (flags & MF_POPUP) item.below = reinterpret_cast<HMENU>(id);
  if (text) item.text = text;
  menu->items.push_back(std::move(item));
  return TRUE;
}

BOOL DestroyMenu(HMENU handle) {
  auto menu = platform::FromHandle<Menu>(handle);
  if (!menu) return FALSE;
  platform::TakeObject(handle);
  // The local pointer keeps the items alive for this loop, though the handle has been given up
  // already.
  for (const Item& item : menu->items)
    if (item.below) DestroyMenu(item.below);
  return TRUE;
}

BOOL SetMenu(HWND window, HMENU menu) { return !menu && IsWindow(window); }

int GetMenuItemCount(HMENU handle) {
  auto menu = platform::FromHandle<Menu>(handle);
  return menu ? static_cast<int>(menu->items.size()) : -1;
}

HMENU GetSubMenu(HMENU handle, int position) {
  Place place = FindItem(handle, position, true);
  return place.menu ? place.Get().below : nullptr;
}

UINT GetMenuItemID(HMENU handle, int position) {
  Place place = FindItem(handle, position, true);
  return place.menu && !place.Get().below ? place.Get().id : static_cast<UINT>(-1);
}

BOOL GetMenuItemInfoW(HMENU handle, UINT item, BOOL byPosition, MENUITEMINFOW* info) {
  Place place = FindItem(handle, item, byPosition);
  if (!place.menu) return FALSE;
  const Item& found = place.Get();
  if (info->fMask & MIIM_FTYPE) info->fType = found.type;
  if (info->fMask & MIIM_ID) info->wID = found.id;
  if (info->fMask & MIIM_SUBMENU) info->hSubMenu = found.below;
  if (info->fMask & MIIM_STRING) {
    // With cch 4, "Close" is copied as "Clo" and a 0. Afterwards cch is the full length, 5, so a
    // caller may ask with a null dwTypeData first and then bring room for 6.
    if (info->dwTypeData && info->cch > 0)
      info->dwTypeData[found.text.copy(info->dwTypeData, info->cch - 1)] = 0;
    info->cch = static_cast<UINT>(found.text.size());
  }
  return TRUE;
}

BOOL RemoveMenu(HMENU handle, UINT item, UINT flags) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  if (!place.menu) return FALSE;
  // When looked for by command, this may be a menu below the one that was passed in.
  place.menu->items.erase(place.menu->items.begin() + place.position);
  return TRUE;
}

BOOL DeleteMenu(HMENU handle, UINT item, UINT flags) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  if (!place.menu) return FALSE;
  // Read before RemoveMenu, which destroys the item and with it the only note of this handle here.
  HMENU below = place.Get().below;
  RemoveMenu(handle, item, flags);
  if (below) DestroyMenu(below);
  return TRUE;
}
