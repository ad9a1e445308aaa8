// The system's dialog for choosing a folder.
#pragma once

#include "platform/shell/ShellFolder.h"

// The dialog is no shorter without the first two: it shows nothing but folders on the disk.
inline constexpr UINT BIF_RETURNONLYFSDIRS = 0x0001;
inline constexpr UINT BIF_NEWDIALOGSTYLE = 0x0040;
inline constexpr UINT BIF_NONEWFOLDERBUTTON = 0x0200;

// What the callback is told, and what it may send to the dialog.
inline constexpr UINT BFFM_INITIALIZED = 1;
inline constexpr UINT BFFM_SELCHANGED = 2;           // the parameter is the folder's item list
inline constexpr UINT BFFM_ENABLEOK = 0x0400 + 101;  // lParam: whether it can be chosen
inline constexpr UINT BFFM_SETSELECTIONW =
    0x0400 + 103;  // lParam is a path with wParam TRUE, else an item list

using BFFCALLBACK = int (*)(HWND dialog, UINT message, LPARAM parameter, LPARAM data);

struct BROWSEINFOW {
  HWND hwndOwner;
  const ITEMIDLIST* pidlRoot;  // callers limit nothing: null
  char16_t* pszDisplayName;    // nor do they ask for the name
  const char16_t* lpszTitle;   // stands above the folders
  UINT ulFlags;
  BFFCALLBACK lpfn;
  LPARAM lParam;
  int iImage;
};
static_assert(sizeof(BROWSEINFOW) == 64);

// The folder's item list, which the caller frees; null when none was chosen.
ITEMIDLIST* SHBrowseForFolderW(BROWSEINFOW* request);

// FALSE for what is no file or folder, and for a path that needs more than MAX_PATH characters.
BOOL SHGetPathFromIDListW(const ITEMIDLIST* list, char16_t* path);
