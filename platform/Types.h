// The plain types that every platform call speaks: fixed widths, whatever the machine's own long is.
#pragma once

#include <cstddef>
#include <cstdint>

using BOOL = int;
using BYTE = uint8_t;
using WORD = uint16_t;
using UINT = uint32_t;
using DWORD = uint32_t;
using ULONG = uint32_t;
using LONG = int32_t;
using HRESULT = int32_t;
using COLORREF = uint32_t;  // red in the low byte
using LANGID = uint16_t;
using LCID = uint32_t;

using WPARAM = uint64_t;
using LPARAM = int64_t;
using LRESULT = int64_t;
using INT_PTR = int64_t;
using LONG_PTR = int64_t;
using UINT_PTR = uint64_t;
using DWORD_PTR = uint64_t;

#ifndef TRUE
#define TRUE 1
#endif
#ifndef FALSE
#define FALSE 0
#endif

// Handles are typed, so that a window is never taken for a file. HANDLE stands for every kernel object.
using HANDLE = void*;
using HGLOBAL = void*;
using HMODULE = struct ModuleHandle*;
using HINSTANCE = HMODULE;
using HRSRC = struct ResourceHandle*;
using HKEY = struct KeyHandle*;
using HWND = struct WindowHandle*;
using HMENU = struct MenuHandle*;
using HDC = struct DeviceContextHandle*;
using HBITMAP = struct BitmapHandle*;
using HPALETTE = struct PaletteHandle*;
using HFONT = struct FontHandle*;
using HBRUSH = struct BrushHandle*;
using HPEN = struct PenHandle*;
using HRGN = struct RegionHandle*;
using HICON = struct IconHandle*;
using HCURSOR = HICON;
using HIMAGELIST = struct ImageListHandle*;
using HGDIOBJ = void*;  // whatever can be selected into a device context

inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(static_cast<intptr_t>(-1));

inline constexpr DWORD INFINITE = 0xFFFFFFFF;
inline constexpr int MAX_PATH = 260;

struct POINT {
  LONG x, y;
  bool operator==(const POINT&) const = default;
};
struct SIZE {
  LONG cx, cy;
  bool operator==(const SIZE&) const = default;
};
struct RECT {
  LONG left, top, right, bottom;
  bool operator==(const RECT&) const = default;
};
constexpr BOOL IsRectEmpty(const RECT* r) { return r->right <= r->left || r->bottom <= r->top; }

// 100 ns steps since 1601, UTC.
struct FILETIME {
  DWORD dwLowDateTime, dwHighDateTime;
};
struct SYSTEMTIME {
  WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};

struct LARGE_INTEGER {
  int64_t QuadPart;
};
struct ULARGE_INTEGER {
  uint64_t QuadPart;
};

// Callers only ever pass null for these two.
struct SECURITY_ATTRIBUTES;
struct OVERLAPPED;

struct GUID {
  uint32_t Data1;
  uint16_t Data2, Data3;
  uint8_t Data4[8];
  bool operator==(const GUID&) const = default;
};

// A resource or a class is named by a text or by a number below 65536.
inline const char16_t* MAKEINTRESOURCEW(int number) {
  return reinterpret_cast<const char16_t*>(static_cast<uintptr_t>(static_cast<WORD>(number)));
}
inline bool IS_INTRESOURCE(const void* name) { return reinterpret_cast<uintptr_t>(name) >> 16 == 0; }
