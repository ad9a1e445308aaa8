// Menus as data: items in their order, each with an identifier, a text or a menu below it.
#pragma once

#include "platform/Types.h"

inline const char16_t* const RT_MENU = MAKEINTRESOURCEW(4);

inline constexpr UINT MF_STRING = 0x000;
inline constexpr UINT MF_GRAYED = 0x001;
inline constexpr UINT MF_DISABLED = 0x002;
inline constexpr UINT MF_CHECKED = 0x008;
inline constexpr UINT MF_POPUP = 0x010;
inline constexpr UINT MF_OWNERDRAW = 0x100;  // the owner measures and draws it, and the text is its data
inline constexpr UINT MF_SEPARATOR = 0x800;
inline constexpr UINT MF_UNCHECKED = 0x000;
inline constexpr UINT MF_BYCOMMAND = 0x000;
inline constexpr UINT MF_BYPOSITION = 0x400;

inline constexpr UINT MFT_SEPARATOR = 0x800;

inline constexpr UINT MIIM_ID = 0x002;
inline constexpr UINT MIIM_SUBMENU = 0x004;
inline constexpr UINT MIIM_CHECKMARKS = 0x008;
inline constexpr UINT MIIM_DATA = 0x020;
inline constexpr UINT MIIM_STRING = 0x040;
inline constexpr UINT MIIM_FTYPE = 0x100;

// Only what fMask names is filled: the text into dwTypeData, which has room for cch characters.
struct MENUITEMINFOW {
  UINT cbSize, fMask, fType, fState, wID;
  HMENU hSubMenu;
  HBITMAP hbmpChecked, hbmpUnchecked;
  UINT_PTR dwItemData;
  char16_t* dwTypeData;
  UINT cch;
  HBITMAP hbmpItem;
};

// For the top of a tree.
HMENU CreateMenu();
HMENU CreatePopupMenu();
HMENU LoadMenuW(HMODULE module, const char16_t* name);
BOOL IsMenu(HMENU menu);
// With all menus below it.
BOOL DestroyMenu(HMENU menu);
// Windows have no menu bars, so that only taking one away succeeds.
BOOL SetMenu(HWND window, HMENU menu);

// With MF_POPUP the identifier is the handle of the menu below, which belongs to this one from then on.
BOOL AppendMenuW(HMENU menu, UINT flags, UINT_PTR id, const char16_t* text);
// In front of the item; behind the last one where there is none.
BOOL InsertMenuW(HMENU menu, UINT item, UINT flags, UINT_PTR id, const char16_t* text);
// Makes the item anew; only its check marks stay. A menu below it that isn't named again is destroyed.
BOOL ModifyMenuW(HMENU menu, UINT item, UINT flags, UINT_PTR id, const char16_t* text);
// What is drawn beside a plain item in place of the usual check mark, or of nothing; null for the usual.
BOOL SetMenuItemBitmaps(HMENU menu, UINT item, UINT flags, HBITMAP uncheckedMark, HBITMAP checkedMark);
// Answers whether it was checked before, -1 for a missing item.
DWORD CheckMenuItem(HMENU menu, UINT item, UINT check);

int GetMenuItemCount(HMENU menu);
HMENU GetSubMenu(HMENU menu, int position);
// -1 for an item with a menu below it, 0 for a separator.
UINT GetMenuItemID(HMENU menu, int position);
// The item's MF_ flags. With a menu below it only the low byte, and above that the number of items there. -1
// for a missing item.
UINT GetMenuState(HMENU menu, UINT item, UINT flags);
// The length of the text, which is empty for items that the owner draws.
int GetMenuStringW(HMENU menu, UINT item, char16_t* text, int size, UINT flags);
BOOL GetMenuItemInfoW(HMENU menu, UINT item, BOOL byPosition, MENUITEMINFOW* info);

// By command, an item is looked for in the menus below, too. RemoveMenu leaves the menu below the item alive,
// DeleteMenu ends it.
BOOL RemoveMenu(HMENU menu, UINT item, UINT flags);
BOOL DeleteMenu(HMENU menu, UINT item, UINT flags);
