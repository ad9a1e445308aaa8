// Menus as data: items in their order, each with an identifier, a text or a menu below it.
#pragma once

#include "platform/Types.h"

inline constexpr UINT MF_STRING = 0x000;
inline constexpr UINT MF_POPUP = 0x010;
inline constexpr UINT MF_SEPARATOR = 0x800;
inline constexpr UINT MF_BYCOMMAND = 0x000;
inline constexpr UINT MF_BYPOSITION = 0x400;

inline constexpr UINT MFT_SEPARATOR = 0x800;

inline constexpr UINT MIIM_ID = 0x002;
inline constexpr UINT MIIM_SUBMENU = 0x004;
inline constexpr UINT MIIM_STRING = 0x040;
inline constexpr UINT MIIM_FTYPE = 0x100;

// Only what fMask names is filled: the text into dwTypeData, which has room for cch characters.
struct MENUITEMINFOW {
  UINT cbSize, fMask, fType, fState, wID;
  HMENU hSubMenu;
  void *hbmpChecked, *hbmpUnchecked;
  UINT_PTR dwItemData;
  char16_t* dwTypeData;
  UINT cch;
  void* hbmpItem;
};

HMENU CreatePopupMenu();
// With MF_POPUP the identifier is the handle of the menu below, which belongs to this one from then on.
BOOL AppendMenuW(HMENU menu, UINT flags, UINT_PTR id, const char16_t* text);
// With all menus below it.
BOOL DestroyMenu(HMENU menu);
// Windows have no menu bars, so that only taking one away succeeds.
BOOL SetMenu(HWND window, HMENU menu);

int GetMenuItemCount(HMENU menu);
HMENU GetSubMenu(HMENU menu, int position);
// -1 for an item with a menu below it, 0 for a separator.
UINT GetMenuItemID(HMENU menu, int position);
BOOL GetMenuItemInfoW(HMENU menu, UINT item, BOOL byPosition, MENUITEMINFOW* info);

// By command, an item is looked for in the menus below, too. RemoveMenu leaves the menu below the item alive,
// DeleteMenu ends it.
BOOL RemoveMenu(HMENU menu, UINT item, UINT flags);
BOOL DeleteMenu(HMENU menu, UINT item, UINT flags);
