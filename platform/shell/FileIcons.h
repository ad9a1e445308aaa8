// The icons that stand for files by their type: a folder, and for all others a sheet of paper.
#pragma once

#include "platform/Types.h"

struct SHFILEINFOW {
  HICON hIcon;
  int iIcon;  // in the list that is answered
  DWORD dwAttributes;
  char16_t szDisplayName[MAX_PATH], szTypeName[80];
};

inline constexpr UINT SHGFI_ICON = 0x0100;
inline constexpr UINT SHGFI_SYSICONINDEX = 0x4000;
inline constexpr UINT SHGFI_SMALLICON = 0x0001;
inline constexpr UINT SHGFI_USEFILEATTRIBUTES = 0x0010;

// The system's list of icons, which stays the system's. The caller destroys an icon that it asks for.
DWORD_PTR SHGetFileInfoW(const char16_t* path, DWORD attributes, SHFILEINFOW* info, UINT size, UINT flags);

// One icon of those that a module's file carries, by its place among them, at the system's large or small
// size. Answers 0 when there is none. The caller, who wants no more than one of each size, destroys them.
UINT ExtractIconExW(const char16_t* path, int index, HICON* large, HICON* small, UINT count);
