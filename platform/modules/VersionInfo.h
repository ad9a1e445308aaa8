// The version block of a module's file, which need not be loaded.
#pragma once

#include "platform/Types.h"

struct VS_FIXEDFILEINFO {
  DWORD dwSignature, dwStrucVersion;
  DWORD dwFileVersionMS, dwFileVersionLS;
  DWORD dwProductVersionMS, dwProductVersionLS;
  DWORD dwFileFlagsMask, dwFileFlags;
  DWORD dwFileOS, dwFileType, dwFileSubtype;
  DWORD dwFileDateMS, dwFileDateLS;
};
static_assert(sizeof(VS_FIXEDFILEINFO) == 52);

// 0 for a file without one. `handle` is always set to 0.
DWORD GetFileVersionInfoSizeW(const char16_t* path, DWORD* handle);
BOOL GetFileVersionInfoW(const char16_t* path, DWORD handle, DWORD size, void* block);

// Finds "\" (VS_FIXEDFILEINFO), "\VarFileInfo\Translation" (bytes) or "\StringFileInfo\040904b0\CompanyName"
// (characters, with the terminator) in a block of GetFileVersionInfoW's.
BOOL VerQueryValueW(const void* block, const char16_t* path, void** value, UINT* length);
