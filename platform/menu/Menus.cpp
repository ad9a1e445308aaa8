/*
 * Keeps each menu as an object behind a handle, holding a list of items, and offers the calls that
 * build, search, change and end such menus. Calls about a single item go through FindItem, which
 * turns a position or an identifier into a Place, and then work on the item there. An item refers
 * to the menu below it only by handle, so that menu has to be ended by DestroyMenu, DeleteMenu or
 * ModifyMenuW. ReadMenuTemplate builds whole trees from resource bytes with the same AppendMenuW.
 */
#include "platform/menu/Menus.h"

#include <algorithm>
#include <utility>

#include "platform/ByteReader.h"
#include "platform/menu/MenuObject.h"
#include "platform/modules/Resources.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

// The shared pointer keeps the menu alive while one works on it; the position holds only until its
// items change.
struct Place {
  std::shared_ptr<Menu> menu;  // null when there is no such item
  size_t position = 0;
  MenuItem& Get() const { return menu->items[position]; }
};

Place FindCommand(HMENU handle, UINT id) {
  auto menu = FromHandle<Menu>(handle);
  if (!menu) return {};
  // Depth first: an item comes before those below it, and those before its next neighbour. With a
  // duplicate identifier the first one wins.
  for (size_t i = 0; i < menu->items.size(); ++i) {
    const MenuItem& item = menu->items[i];
    if (item.id == id) return {menu, i};
    if (!item.below) continue;
    if (Place place = FindCommand(item.below, id); place.menu) return place;
  }
  return {};
}

Place FindItem(HMENU handle, UINT item, bool byPosition) {
  auto menu = FromHandle<Menu>(handle);
  if (!menu) return {};
  Place place = byPosition ? Place{menu, item} : FindCommand(handle, item);
  // A position is checked only here. A negative one has become a huge UINT by now and fails as
  // well.
  if (place.menu && place.position < place.menu->items.size()) return place;
  return Fail(ERROR_MENU_ITEM_NOT_FOUND, Place{});
}

MenuItem MakeItem(UINT flags, UINT_PTR id, const char16_t* text) {
  MenuItem item;
  item.flags = flags & ~MF_BYPOSITION;
  item.id = static_cast<UINT>(id);
  if (flags & MF_POPUP) item.below = reinterpret_cast<HMENU>(id);
  // The pointer is kept as a number and not read here, so an owner may pass any value. Otherwise
  // the text is copied.
  if (flags & MF_OWNERDRAW)
    item.data = reinterpret_cast<UINT_PTR>(text);
  else if (text)
    item.text = text;
  return item;
}

int CopyText(const std::u16string& text, char16_t* buffer, int size) {
  if (!buffer || size <= 0) return static_cast<int>(text.size());
  // One place is kept for the closing null: "Open" with a size of 3 gives "Op" and the answer 2.
  size_t length = text.copy(buffer, static_cast<size_t>(size) - 1);
  buffer[length] = 0;
  return static_cast<int>(length);
}

}  // namespace

HMENU CreateMenu() { return NewHandle<HMENU>(std::make_shared<Menu>()); }
HMENU CreatePopupMenu() { return CreateMenu(); }
BOOL IsMenu(HMENU menu) { return std::dynamic_pointer_cast<Menu>(FindObject(menu)) != nullptr; }

namespace {

// Reads items up to the last one of their level. False for one that reaches over the end.
bool ReadItems(const ByteReader& reader, size_t& at, HMENU menu) {
  constexpr UINT kLast = 0x80;
  for (UINT flags = 0; !(flags & kLast);) {
    auto read = reader.U16(at);
    if (!read) return false;
    flags = *read;
    at += 2;
    UINT_PTR id = 0;
    if (flags & MF_POPUP) {
      id = reinterpret_cast<UINT_PTR>(CreatePopupMenu());
    } else {
      auto command = reader.U16(at);
      if (!command) return false;
      id = *command;
      at += 2;
    }
    auto text = reader.Text<char16_t>(at);
    // From here on the menu below goes with this one.
    bool isLine = !(flags & MF_POPUP) && id == 0 && (!text || text->empty());
    // Appended even when the text is missing: so a new menu below already hangs in the tree, and
    // DestroyMenu on the top finds it.
    AppendMenuW(menu, (flags & ~kLast) | (isLine ? MF_SEPARATOR : 0), id, text ? text->c_str() : nullptr);
    if (!text) return false;
    // Two bytes for each character and the closing null: "Cut" takes 8.
    at += 2 * (text->size() + 1);
    // The items below follow at once. `at` is shared, so this level goes on behind them, unless
    // its own flags, which still hold kLast, said that this was the last.
    if ((flags & MF_POPUP) && !ReadItems(reader, at, reinterpret_cast<HMENU>(id))) return false;
  }
  return true;
}

}  // namespace

HMENU platform::ReadMenuTemplate(std::span<const BYTE> bytes) {
  constexpr size_t kHeader = 4;  // the version, and how far behind these the items begin
  ByteReader reader(bytes);
  size_t at = kHeader + reader.U16(2).value_or(0);
  HMENU menu = CreateMenu();
  if (reader.U16(0) == uint16_t{0} && ReadItems(reader, at, menu)) return menu;
  DestroyMenu(menu);
  return Fail(ERROR_INVALID_DATA, nullptr);
}

HMENU LoadMenuW(HMODULE module, const char16_t* name) {
  HRSRC resource = FindResourceW(module, name, RT_MENU);
  if (!resource) return nullptr;
  return ReadMenuTemplate({static_cast<const BYTE*>(LockResource(LoadResource(module, resource))),
                           SizeofResource(module, resource)});
}

BOOL DestroyMenu(HMENU handle) {
  auto menu = FromHandle<Menu>(handle);
  if (!menu) return FALSE;
  TakeObject(handle);
  for (const MenuItem& item : menu->items)
    if (item.below) DestroyMenu(item.below);
  return TRUE;
}

BOOL SetMenu(HWND window, HMENU menu) { return !menu && IsWindow(window); }

BOOL AppendMenuW(HMENU handle, UINT flags, UINT_PTR id, const char16_t* text) {
  auto menu = FromHandle<Menu>(handle);
  if (!menu) return FALSE;
  menu->items.push_back(MakeItem(flags, id, text));
  return TRUE;
}

BOOL InsertMenuW(HMENU handle, UINT item, UINT flags, UINT_PTR id, const char16_t* text) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  // By command the new item lands in the menu that holds the found one, perhaps further down.
  // Without a find it goes to the end of `handle` itself.
  if (!place.menu) return AppendMenuW(handle, flags, id, text);
  auto& items = place.menu->items;
  items.insert(items.begin() + static_cast<ptrdiff_t>(place.position), MakeItem(flags, id, text));
  return TRUE;
}

BOOL ModifyMenuW(HMENU handle, UINT item, UINT flags, UINT_PTR id, const char16_t* text) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  if (!place.menu) return FALSE;
  MenuItem made = MakeItem(flags, id, text);
  made.uncheckedMark = place.Get().uncheckedMark;
  made.checkedMark = place.Get().checkedMark;
  // Noted before the item is overwritten, since naming the same menu again must keep it alive.
  HMENU below = place.Get().below;
  bool isKept = below == made.below;
  place.Get() = std::move(made);
  if (!isKept) DestroyMenu(below);
  return TRUE;
}

BOOL SetMenuItemBitmaps(HMENU handle, UINT item, UINT flags, HBITMAP uncheckedMark, HBITMAP checkedMark) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  if (!place.menu) return FALSE;
  place.Get().uncheckedMark = uncheckedMark;
  place.Get().checkedMark = checkedMark;
  return TRUE;
}

DWORD CheckMenuItem(HMENU handle, UINT item, UINT check) {
  Place place = FindItem(handle, item, check & MF_BYPOSITION);
  if (!place.menu) return static_cast<DWORD>(-1);
  UINT& flags = place.Get().flags;
  // Gives back the old state: checking an unchecked item twice answers 0, then MF_CHECKED.
  return std::exchange(flags, (flags & ~MF_CHECKED) | (check & MF_CHECKED)) & MF_CHECKED;
}

int GetMenuItemCount(HMENU handle) {
  auto menu = FromHandle<Menu>(handle);
  return menu ? static_cast<int>(menu->items.size()) : -1;
}

HMENU GetSubMenu(HMENU handle, int position) {
  Place place = FindItem(handle, static_cast<UINT>(position), true);
  return place.menu ? place.Get().below : nullptr;
}

UINT GetMenuItemID(HMENU handle, int position) {
  Place place = FindItem(handle, static_cast<UINT>(position), true);
  return place.menu && !place.Get().below ? place.Get().id : static_cast<UINT>(-1);
}

UINT GetMenuState(HMENU handle, UINT item, UINT flags) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  if (!place.menu) return static_cast<UINT>(-1);
  const MenuItem& found = place.Get();
  if (!found.below) return found.flags;
  // An item with MF_POPUP and 3 items below gives 0x310. The count is held to one byte, and a menu
  // below that is gone counts as 0. MF_OWNERDRAW would fall into the count and is cut off.
  return (found.flags & 0xFF) | static_cast<UINT>(std::clamp(GetMenuItemCount(found.below), 0, 0xFF)) << 8;
}

int GetMenuStringW(HMENU handle, UINT item, char16_t* text, int size, UINT flags) {
  if (text && size > 0) *text = 0;
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  return place.menu ? CopyText(place.Get().text, text, size) : 0;
}

BOOL GetMenuItemInfoW(HMENU handle, UINT item, BOOL byPosition, MENUITEMINFOW* info) {
  Place place = FindItem(handle, item, byPosition);
  if (!place.menu) return FALSE;
  const MenuItem& found = place.Get();
  if (info->fMask & MIIM_FTYPE) info->fType = found.flags & (MF_SEPARATOR | MF_OWNERDRAW);
  if (info->fMask & MIIM_ID) info->wID = found.id;
  if (info->fMask & MIIM_SUBMENU) info->hSubMenu = found.below;
  if (info->fMask & MIIM_DATA) info->dwItemData = found.data;
  if (info->fMask & MIIM_CHECKMARKS)
    info->hbmpChecked = found.checkedMark, info->hbmpUnchecked = found.uncheckedMark;
  if (info->fMask & MIIM_STRING) {
    CopyText(found.text, info->dwTypeData, static_cast<int>(info->cch));
    // cch comes in as the room and goes out as the full length, also when the text was cut: 5
    // characters with room for 4 copy 3 and answer 5. A null dwTypeData only asks for the length.
    info->cch = static_cast<UINT>(found.text.size());
  }
  return TRUE;
}

BOOL RemoveMenu(HMENU handle, UINT item, UINT flags) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  if (!place.menu) return FALSE;
  place.menu->items.erase(place.menu->items.begin() + static_cast<ptrdiff_t>(place.position));
  return TRUE;
}

BOOL DeleteMenu(HMENU handle, UINT item, UINT flags) {
  Place place = FindItem(handle, item, flags & MF_BYPOSITION);
  if (!place.menu) return FALSE;
  // Read first, for after RemoveMenu nothing here leads to that menu any more.
  HMENU below = place.Get().below;
  RemoveMenu(handle, item, flags);
  if (below) DestroyMenu(below);
  return TRUE;
}
