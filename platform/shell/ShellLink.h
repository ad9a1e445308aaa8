// Shortcut files: links to files in the published binary form, and Internet shortcuts.
#pragma once

#include "platform/Com.h"

struct ITEMIDLIST;
struct WIN32_FIND_DATAW;

inline constexpr GUID CLSID_ShellLink{0x00021401, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr GUID CLSID_InternetShortcut{
    0xFBF23B40, 0xE3F0, 0x101B, {0x84, 0x88, 0x00, 0xAA, 0x00, 0x3E, 0x56, 0xF8}};

inline constexpr DWORD STGM_READ = 0;

struct IPersistFile : IUnknown {
  static constexpr GUID kIid{0x0000010B, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT Load(const char16_t* path, DWORD mode) = 0;
  virtual HRESULT Save(const char16_t* path, BOOL remember) = 0;
};
inline constexpr GUID IID_IPersistFile = IPersistFile::kIid;

struct IShellLinkW : IUnknown {
  static constexpr GUID kIid{0x000214F9, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  // S_FALSE and an empty text when the link leads to something that is no file.
  virtual HRESULT GetPath(char16_t* path, int capacity, WIN32_FIND_DATAW* data, DWORD flags) = 0;
  // A copy that the caller frees; S_FALSE and null when the link holds none.
  virtual HRESULT GetIDList(ITEMIDLIST** list) = 0;
  virtual HRESULT SetIDList(const ITEMIDLIST* list) = 0;
  virtual HRESULT SetDescription(const char16_t* text) = 0;
  // Links are taken as they are stored: nothing searches for a target that has moved.
  virtual HRESULT Resolve(HWND owner, DWORD flags) = 0;
};
inline constexpr GUID IID_IShellLinkW = IShellLinkW::kIid;

struct IUniformResourceLocatorW : IUnknown {
  static constexpr GUID kIid{0xCABB0DA0, 0xDA57, 0x11CF, {0x99, 0x74, 0x00, 0x20, 0xAF, 0xD7, 0x97, 0x62}};
  // The caller frees the address with the shell's allocator; S_FALSE and null when there is none.
  virtual HRESULT GetURL(char16_t** address) = 0;
};
inline constexpr GUID IID_IUniformResourceLocatorW = IUniformResourceLocatorW::kIid;

namespace platform {

// What CoCreateInstance makes for the two classes.
IUnknown* NewShellLink();
IUnknown* NewInternetShortcut();

}  // namespace platform
