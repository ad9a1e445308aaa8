// Paths travel in drive form: "C:\home\ann" is "/home/ann". Calls take plain paths as well and answer in
// drive form.
#pragma once

#include <string>
#include <string_view>

#include "platform/Types.h"

namespace platform {

// The absolute local path (UTF-8) of a path in either form. A component that isn't there is looked for once
// more without regard to case. Empty, with the last error set, for what has no local form: share paths, other
// drives.
std::string LocalPath(std::u16string_view path);
std::string LocalPath(const char16_t* path);

// The drive form of a local path or name. LocalPath leads back from it, whatever bytes it is made of.
std::u16string DrivePath(std::string_view local);

// The absolute drive form of a path, without "." and ".." and without a look at the disk. Share paths stay.
std::u16string FullPath(std::u16string_view path);

}  // namespace platform

DWORD GetFullPathNameW(const char16_t* path, DWORD size, char16_t* buffer, char16_t** filePart);
DWORD GetTempPathW(DWORD size, char16_t* buffer);
// Creates the empty file when `unique` is 0. The buffer holds MAX_PATH characters.
UINT GetTempFileNameW(const char16_t* folder, const char16_t* prefix, UINT unique, char16_t* buffer);
// No file system here keeps short names, so the answer is the path itself, as long as it exists.
DWORD GetShortPathNameW(const char16_t* path, char16_t* buffer, DWORD size);

// These change a buffer of MAX_PATH characters. What would not fit leaves it as it was, and the call fails.
BOOL PathAppendW(char16_t* path, const char16_t* more);
BOOL PathRemoveFileSpecW(char16_t* path);
BOOL PathStripToRootW(char16_t* path);
char16_t* PathAddBackslashW(char16_t* path);
