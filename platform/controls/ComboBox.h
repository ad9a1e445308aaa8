// A field with a list that drops down: windows of the class "ComboBox". The field is as high as its text
// needs, and the list as its entries, up to 30, whatever height the window is given.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD CBS_DROPDOWN = 0x0002;      // with an edit field
inline constexpr DWORD CBS_DROPDOWNLIST = 0x0003;  // only choosing
inline constexpr DWORD CBS_AUTOHSCROLL = 0x0040;
inline constexpr DWORD CBS_SORT = 0x0100;

inline constexpr UINT CB_ADDSTRING = 0x0143;
inline constexpr UINT CB_DELETESTRING = 0x0144;
inline constexpr UINT CB_GETCOUNT = 0x0146;
inline constexpr UINT CB_GETCURSEL = 0x0147;
inline constexpr UINT CB_GETLBTEXT = 0x0148;
inline constexpr UINT CB_GETLBTEXTLEN = 0x0149;
inline constexpr UINT CB_INSERTSTRING = 0x014A;  // never sorts
inline constexpr UINT CB_RESETCONTENT = 0x014B;
inline constexpr UINT CB_SETCURSEL = 0x014E;
inline constexpr UINT CB_SHOWDROPDOWN = 0x014F;
inline constexpr UINT CB_GETDROPPEDSTATE = 0x0157;
inline constexpr UINT CB_FINDSTRINGEXACT = 0x0158;  // in any case of letters
inline constexpr UINT CB_SETDROPPEDWIDTH = 0x0160;
inline constexpr UINT CB_SETCUEBANNER = 0x1703;  // what stands there in grey while nothing is chosen

inline constexpr int CB_ERR = -1;
inline constexpr int CBN_SELCHANGE = 1, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4, CBN_DROPDOWN = 7;

struct COMBOBOXINFO {
  DWORD cbSize;
  RECT rcItem, rcButton;
  DWORD stateButton;
  HWND hwndCombo, hwndItem, hwndList;  // the item is the edit field, where there is one
};
static_assert(sizeof(COMBOBOXINFO) == 64);

// The item ends where the button begins; both lie two pixels inside the window.
BOOL GetComboBoxInfo(HWND combo, COMBOBOXINFO* info);
