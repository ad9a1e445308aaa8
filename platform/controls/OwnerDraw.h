// What a control tells its parent when the parent is to draw it.
#pragma once

#include "platform/Types.h"

// The item of a menu names that in place of a window.
inline constexpr UINT ODT_MENU = 1, ODT_BUTTON = 4, ODT_STATIC = 5;
inline constexpr UINT ODA_DRAWENTIRE = 1;
inline constexpr UINT ODS_SELECTED = 0x01, ODS_GRAYED = 0x02, ODS_DISABLED = 0x04, ODS_CHECKED = 0x08;
inline constexpr UINT ODS_FOCUS = 0x10;

// Goes with WM_DRAWITEM. The control's font is selected in the context.
struct DRAWITEMSTRUCT {
  UINT CtlType, CtlID, itemID, itemAction, itemState;
  HWND hwndItem;
  HDC hDC;
  RECT rcItem;
  UINT_PTR itemData;
};

// Goes with WM_MEASUREITEM, and takes the answer: width and height.
struct MEASUREITEMSTRUCT {
  UINT CtlType, CtlID, itemID, itemWidth, itemHeight;
  UINT_PTR itemData;
};
