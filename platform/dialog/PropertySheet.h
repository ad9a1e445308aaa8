// Several pages of settings in one dialog, each under a tab of its own.
#pragma once

#include "platform/controls/Notify.h"
#include "platform/dialog/Dialogs.h"

inline constexpr DWORD PSP_DLGINDIRECT = 0x01;  // the template lies in memory, as it always does here
inline constexpr DWORD PSP_HASHELP = 0x20;

// The page is a dialog without a frame. WM_INITDIALOG brings it this record; its title is that of the
// template.
struct PROPSHEETPAGEW {
  DWORD dwSize, dwFlags;
  HINSTANCE hInstance;
  const DLGTEMPLATE* pResource;
  DLGPROC pfnDlgProc;
  LPARAM lParam;
};

inline constexpr DWORD PSH_PROPSHEETPAGE = 0x08;  // `ppsp` is an array, as it always is here
inline constexpr DWORD PSH_NOAPPLYNOW = 0x80;     // nor is there ever a button that applies and stays
inline constexpr DWORD PSH_HASHELP = 0x0200;
inline constexpr DWORD PSH_NOCONTEXTHELP = 0x02000000;

struct PROPSHEETHEADERW {
  DWORD dwSize, dwFlags;
  HWND hwndParent;
  HINSTANCE hInstance;
  const char16_t* pszCaption;
  UINT nPages, nStartPage;
  const PROPSHEETPAGEW* ppsp;
};

// What the pages are told with WM_NOTIFY.
inline constexpr UINT PSN_APPLY = static_cast<UINT>(-202);
inline constexpr UINT PSN_HELP = static_cast<UINT>(-205);
inline constexpr LONG_PTR PSNRET_NOERROR = 0;

// Waits for the user. 1 for OK, after each page that was shown has applied its settings; 0 for Cancel, -1
// when there was nothing to show. A page is made when the user first comes to it.
INT_PTR PropertySheetW(const PROPSHEETHEADERW* sheet);
