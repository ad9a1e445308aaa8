// Menus that the user chooses from, in windows of their own.
#pragma once

#include "platform/menu/Menus.h"

inline constexpr UINT WM_MENUCHAR = 0x0120;

inline constexpr UINT TPM_RIGHTBUTTON = 0x0002;  // all buttons choose anyway
inline constexpr UINT TPM_RIGHTALIGN = 0x0008;   // the menu's right side lies at x
inline constexpr UINT TPM_NONOTIFY = 0x0080;   // nobody is told when menus open or close, with or without it
inline constexpr UINT TPM_RETURNCMD = 0x0100;  // callers always ask for it
inline constexpr UINT TPM_HORPOSANIMATION = 0x0400;  // menus are there at once

// Shows the menu at that place, or beside it at the screen's edges, and answers the command that was chosen,
// 0 for none. The owner measures and draws the items that are its own (WM_MEASUREITEM, WM_DRAWITEM), and is
// asked about letters that no plain item has: WM_MENUCHAR with the menu, and MF_POPUP above the letter. It
// may answer the position of an item to choose, with MNC_EXECUTE above that.
int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int reserved, HWND owner, const RECT* unused);
inline constexpr int MNC_EXECUTE = 2;

namespace platform {

// The menu whose item an owner is being asked to measure: the request doesn't name it.
HMENU GetMeasuredMenu();

}  // namespace platform
