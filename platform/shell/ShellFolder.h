// The shell's folders: one desktop, below it the computer, its drive and the files, each named by a list of
// items.
#pragma once

#include "platform/Com.h"

// An item starts with its size, which counts itself; an item of size 0 ends the list.
struct __attribute__((packed)) SHITEMID {
  WORD cb;
  BYTE abID[1];
};
struct __attribute__((packed)) ITEMIDLIST {
  SHITEMID mkid;
};

struct STRRET {
  UINT uType;
  union {
    char16_t* pOleStr;  // STRRET_WSTR: freed by the caller with CoTaskMemFree
    UINT uOffset;       // STRRET_OFFSET: into the item that was asked about
    char cStr[MAX_PATH];
  };
};
inline constexpr UINT STRRET_WSTR = 0;
inline constexpr UINT STRRET_OFFSET = 1;
inline constexpr UINT STRRET_CSTR = 2;

inline constexpr DWORD SHGDN_NORMAL = 0;
inline constexpr DWORD SHGDN_INFOLDER = 1;
inline constexpr DWORD SHGDN_FORPARSING = 0x8000;

inline constexpr ULONG SFGAO_READONLY = 0x00040000;
inline constexpr ULONG SFGAO_FOLDER = 0x20000000;
inline constexpr ULONG SFGAO_FILESYSTEM = 0x40000000;

inline constexpr int CSIDL_DESKTOP = 0;

struct IShellFolder : IUnknown {
  static constexpr GUID kIid{0x000214E6, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT ParseDisplayName(HWND owner, IUnknown* bindContext, const char16_t* name, ULONG* eaten,
                                   ITEMIDLIST** list, ULONG* attributes) = 0;
  virtual HRESULT BindToObject(const ITEMIDLIST* list, IUnknown* bindContext, const GUID& iid,
                               void** object) = 0;
  // The code part of the result is negative, 0 or positive as the first comes before, at or after the second.
  virtual HRESULT CompareIDs(LPARAM column, const ITEMIDLIST* first, const ITEMIDLIST* second) = 0;
  virtual HRESULT GetAttributesOf(UINT count, const ITEMIDLIST** items, ULONG* attributes) = 0;
  virtual HRESULT GetDisplayNameOf(const ITEMIDLIST* item, DWORD flags, STRRET* name) = 0;
};
inline constexpr GUID IID_IShellFolder = IShellFolder::kIid;

HRESULT SHGetDesktopFolder(IShellFolder** folder);
// Only the desktop has a list here: the empty one.
HRESULT SHGetSpecialFolderLocation(HWND owner, int folder, ITEMIDLIST** list);
